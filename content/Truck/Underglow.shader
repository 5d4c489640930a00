// A pool of coloured light. Grounds have too few corners to show that of a lamp so near to them.
//! colour _TintColor 1 1 1 1
//! float _Strength 1
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=add write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv * 2.0 - 1.0;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    float near = smoothstep(1.0, 0.1, length(uv));
    outColour = vec4(_TintColor.rgb, near * near * _Strength);
}
#endif
