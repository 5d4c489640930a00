// The number of each object as a colour, to find the one under the pointer.
//! vector _Selection_UID_As_Color 0 0 0 0 instance
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = _Selection_UID_As_Color; }
#endif
