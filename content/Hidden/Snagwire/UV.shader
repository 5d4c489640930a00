// For testers: where textures lie. Each whole one runs from black over red and green to yellow.
//! tag RenderType Opaque queue 2000
//! pass cull=off screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() { outColour = vec4(fract(uv), 0.0, 1.0); }
#endif
