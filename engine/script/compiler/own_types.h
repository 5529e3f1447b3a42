// What every script knows without an #include.
#pragma once

constexpr const char* SCR_OWN_TYPES = R"(
typedef struct c_Vector3 { float x, y, z; } c_Vector3;  // metres: east, north, up
struct s_sphere { c_Vector3 center; float radius; };
// The three axes have the length 1 and are at right angles; from the middle to a side it is half_x along axis_x.
struct c_BoxOriented { c_Vector3 center, axis_x, axis_y, axis_z; float half_x, half_y, half_z; };
#define NULL 0
#define TRUE 1
#define FALSE 0
)";
