// A piece of bodywork that was torn off: painted outside, primer inside, and frayed where it tore. The second texture
// coordinate is the distance to the tear: 0 lies on it.
//! texture _MainTex white "Paint"
//! texture _PrimerTex grey "Primer"
//! texture _ScrapeMaskRT black "What is scraped off"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _EdgeRagged 0.5 range 0 1 "How ragged the tear is"
//! float _FrayWidth 0.2 range 0 1 "How wide it frays"
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec2 uv;
out float fromTear;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    fromTear = aUv2.x;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in float fromTear;
void main() {
    float ragged = texture(_Noise, uv * 9.0).r;
    vec4 paint = texture(_MainTex, uv);
    vec3 primer = texture(_PrimerTex, uv).rgb;
    if (fromTear < _FrayWidth * _EdgeRagged * (ragged - 0.25) * 0.5) discard;
    float bare = max(texture(_ScrapeMaskRT, uv).r, smoothstep(_FrayWidth, 0.0, fromTear + (ragged - 0.5) * _FrayWidth));
    vec3 c = gl_FrontFacing ? mix(paint.rgb * _Color.rgb, primer, bare) : primer * 0.45;
    outColour = Lit(vec4(c, 1.0), gl_FrontFacing ? worldNormal : -worldNormal, gl_FrontFacing ? paint.a * (1.0 - bare) : 0.1);
    MakeWay();
}
#endif
