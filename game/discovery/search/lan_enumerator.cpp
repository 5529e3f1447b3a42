/*
 * Keeps a plain pointer to the caller's list, without owning it.
 */
#include "game/discovery/search/lan_enumerator.h"

namespace ServerEnumeration {

KrenLanEnumerator::KrenLanEnumerator(ServerList* found) : list(found) {}
KrenLanEnumerator::~KrenLanEnumerator() = default;

}  // namespace ServerEnumeration
