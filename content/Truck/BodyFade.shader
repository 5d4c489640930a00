// Painted bodywork that comes and goes: one sees through it as through a grid.
//! texture _MainTex white "Paint"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _FadeAmount 1 range 0 1 "Share that is there"
//! float _Smoothness 1 range 0 1 "Gloss"
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    // Sixteen steps in a square of four pixels a side, each as far from the last one as it can be.
    ivec2 p = ivec2(gl_FragCoord.xy) & 3;
    int x = p.x ^ p.y;
    float step = (float((x & 1) * 8 + (p.y & 1) * 4 + (x >> 1) * 2 + (p.y >> 1)) + 0.5) / 16.0;
    vec4 paint = texture(_MainTex, uv);  // before the next line: what is discarded no longer tells its neighbours how sharp
    if (_FadeAmount < step) discard;
    outColour = Lit(vec4(paint.rgb * _Color.rgb, 1.0), worldNormal, paint.a * _Smoothness);
    MakeWay();
}
#endif
