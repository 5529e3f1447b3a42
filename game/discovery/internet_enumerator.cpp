#include "game/discovery/internet_enumerator.h"

namespace ServerEnumeration {

GridseekInetEnumerator::GridseekInetEnumerator(ServerList* found) : list(found) {}
GridseekInetEnumerator::~GridseekInetEnumerator() = default;

}  // namespace ServerEnumeration
