// The dark side of bodywork: drawn over a body, it shows only where one looks at the back of it.
//! colour _Color 0.36 0.37 0.42 1 "Colour"
//! tag RenderType Opaque queue 2001
//! pass cull=front
#ifdef VERTEX
void main() { Place(aPoint, -aNormal); }
#else
void main() { outColour = Lit(_Color, worldNormal, 0.1); }
#endif
