// Walls of light that mark a way: bright below, gone above.
//! colour _Color 0.2 0.8 1 0.7 instance "Colour"
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=add write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    float stripes = 0.8 + 0.2 * sin((uv.y * 12.0 - time * 1.5) * 6.2832);
    outColour = vec4(_Color.rgb * stripes, _Color.a * (1.0 - uv.y) * (1.0 - uv.y));
}
#endif
