// For testers: the edges of what can be hit.
//! colour _TintColor 0 1 0 1 instance
//! tag queue 3900
//! pass cull=off write=off screen
#ifdef VERTEX
void main() { gl_Position = ToPicture(ToWorld(aPoint)); }
#else
void main() { outColour = _TintColor; }
#endif
