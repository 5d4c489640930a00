// Shows nothing. Picking draws with a shader of its own, and so still finds what has this one.
//! tag RenderType Transparent queue 3000
//! pass blend=alpha write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(0.0); }
#endif
