// For testers: the brighter, the more often a pixel was painted.
//! tag queue 3000
//! pass cull=off test=always write=off blend=add screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(0.1, 0.04, 0.02, 1.0); }
#endif
