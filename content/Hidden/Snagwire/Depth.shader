// For testers: the further away, the darker. Half as bright at 20 metres.
//! tag RenderType Opaque queue 2000
//! pass cull=off screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(vec3(20.0 / (20.0 + DepthOf(worldPoint))), 1.0); }
#endif
