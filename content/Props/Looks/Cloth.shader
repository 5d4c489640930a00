// A flag, held along the left edge of its picture.
//! texture _MainTex white "Picture"
//! colour _TintColor 1 1 1 1 "Tint"
//! int _Rotation 0 "1: the picture lies on its side"
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec2 uv;
out float fold;
void main() {
    uv = _Rotation == 1 ? vec2(aUv.y, 1.0 - aUv.x) : aUv;
    float phase = aUv.x * 7.0 + aUv.y * 2.0 - time * 5.0 + instanceX.w;
    fold = 0.62 + 0.16 * cos(phase);
    float blown = min(0.35 * length(_WindDirection.xyz), 1.0);
    Place(aPoint + vec3(0.0, -0.2 * aUv.x * (1.0 - blown), (0.3 + 0.25 * blown) * sin(phase)) * aUv.x, vec3(0.0, 1.0, 0.0));
}
#else
in vec2 uv;
in float fold;
void main() {
    if (Opens()) discard;
    outColour = Lit(vec4(texture(_MainTex, uv).rgb * _TintColor.rgb * fold, 1.0), worldNormal, 0.0);
}
#endif
