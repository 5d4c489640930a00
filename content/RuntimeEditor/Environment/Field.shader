// The ground of a player's level. Its picture lies in the world. The brighter the tint, the more the ground takes its colour.
//! texture _MainTex grey "Ground"
//! colour _TintColor 0 0 0 1 "Tint"
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    vec2 at = worldPoint.xz;
    vec3 c = texture(_MainTex, at / 7.0).rgb;
#if SHADING > 0
    c *= 0.72 + 0.56 * (texture(_Noise, at * 0.004).r * 0.6 + texture(_Noise, at * 0.027).r * 0.4);
#endif
    float share = sqrt(max(_TintColor.r, max(_TintColor.g, _TintColor.b)));
    c = mix(c, _TintColor.rgb * (0.08 + dot(c, vec3(0.4))), share);
    outColour = Lit(vec4(c, 1.0), worldNormal, 0.0);
}
#endif
