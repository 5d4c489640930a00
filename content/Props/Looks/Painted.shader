// Props, painted by the colours of their corners and a little weathered. A corner's second texture place says which tint it
// takes; the first how far the wind moves it, in metres.
//! colour _TintColor 1 1 1 1 instance "First tint"
//! colour _TintColor2 1 1 1 1 instance "Second tint"
//! colour _Color 1 1 1 1 "Given by a script, in place of the first tint"
//! float _Wear 0.3 range 0 1 "Stains"
//! keyword _OPENS _MAKES_WAY
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass cull=_Cull
#ifdef VERTEX
out vec4 colour;
out vec2 stain;
void main() {
    colour = CornerColour();
    vec3 tint = _Color.rgb == vec3(1.0) ? _TintColor.rgb : _Color.rgb;
    colour.rgb *= mix(_Color.rgb, tint, aUv2.x) * mix(vec3(1.0), _TintColor2.rgb, aUv2.y);
    vec3 point = ToWorld(aPoint);
    point += vec3(-0.5, 0.0, 0.7) * max(aUv.x, 0.0) * sin(time * 2.3 - 0.6 * (point.x + point.z));
    stain = (aPoint.xz + aPoint.zx * vec2(0.7, -0.7) + aPoint.y * vec2(0.4, 0.9)) * 0.09;
    PlaceInWorld(point, NormalToWorld(aNormal));
}
#else
in vec4 colour;
in vec2 stain;
void main() {
#ifdef _OPENS
    if (Opens()) discard;
#endif
    float worn = _Wear * smoothstep(0.35, 0.75, texture(_Noise, stain).r);
    outColour = Lit(Plain(vec4(colour.rgb * (0.8 - worn), 1.0), worldNormal, (0.7 - worn) * colour.a));
#ifdef _MAKES_WAY
    MakeWay();
#endif
}
#endif
