// Shapes for a projected shadow: where something is, the light does not get through.
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
void main() { gl_Position = ToPicture(ToWorld(aPoint)); }
#else
void main() { outColour = vec4(1.0); }
#endif
