// For testers: which way faces look. Right is red, up is green, ahead is blue.
//! tag RenderType Opaque queue 2000
//! pass cull=off screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(normalize(worldNormal) * 0.5 + 0.5, 1.0); }
#endif
