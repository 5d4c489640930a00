// One see-through colour, for helpers that don't belong to the scene.
//! colour _Color 1 1 1 0.5
//! tag RenderType Transparent queue 3000
//! pass blend=5,10 write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(_Color.rgb * (0.8 + 0.2 * normalize(worldNormal).y), _Color.a); }
#endif
