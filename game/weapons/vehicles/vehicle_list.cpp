#include "game/weapons/vehicles/vehicle.h"

c_GM_vehicle_list GM_vehicles;
