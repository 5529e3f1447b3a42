// What a thrown grenade carries with it.
struct s_Thrown {
  unsigned long owner;
  float fuse;  // seconds left
  unsigned long peril;  // by which soldiers know of it
};
