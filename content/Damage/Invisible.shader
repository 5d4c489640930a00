// Draws nothing: for things that only need a shape to be hit.
//! tag queue 2000
//! pass channels=none write=off
#ifdef VERTEX
void main() { gl_Position = vec4(2.0, 2.0, 2.0, 1.0); }
#else
void main() { discard; }
#endif
