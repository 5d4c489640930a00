// A pale copy of a prop.
//! colour _Color 0.55 0.8 1 0.3
//! tag RenderType Transparent queue 3000
//! pass write=off blend=alpha
#ifdef VERTEX
void main() { gl_Position = ToPicture(ToWorld(aPoint)); }
#else
void main() { outColour = _Color; }
#endif
