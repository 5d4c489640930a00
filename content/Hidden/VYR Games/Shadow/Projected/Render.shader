// Shapes for a projected shadow: where something is, the light does not get through. Both sides of everything would shade a
// third more pixels and take a processor 0.65 ms longer. Tyres need both: coarse ones have gaps in the side towards the light.
//! tag RenderType Opaque queue 2000
//! pass cull=own
#ifdef VERTEX
void main() { gl_Position = ToPicture(ToWorld(aPoint)); }
#else
void main() { outColour = vec4(1.0); }
#endif
