// Water that trucks drive through: its waves come from a picture of heights, seen from above.
//! colour _Color 0.20 0.33 0.36 0.86 "Colour"
//! texture _HeightMap grey
//! texture _WorldNormal bump
//! matrix _OrthCamViewProj
//! float _MaxDepth 0.5
//! texture _Noise noise
//! tag RenderType Transparent queue 2900
//! pass blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = (_OrthCamViewProj * vec4(aPoint, 1.0)).xy * 0.5 + 0.5;
    vec3 p = ToWorld(aPoint);
    if (all(lessThan(abs(uv - 0.5), vec2(0.5)))) p.y += (textureLod(_HeightMap, uv, 0.0).r - 0.5) * _MaxDepth;
    PlaceInWorld(p, NormalToWorld(aNormal));
}
#else
in vec2 uv;
void main() {
    vec3 normal = vec3(0.0, 1.0, 0.0);
#if SHADING > 0
    vec2 wave = texture(_WorldNormal, uv).xy - 0.5;
    vec2 at = worldPoint.xz * 0.12;
    vec2 ripple = vec2(texture(_Noise, at + time * 0.02).r, texture(_Noise, at.yx - time * 0.017).r) - 0.5;
    normal = normalize(vec3(wave.x * 2.0 + ripple.x * 0.16, 1.0, wave.y * 2.0 + ripple.y * 0.16));
#endif
    float across = 1.0 - max(dot(normal, normalize(cameraPoint - worldPoint)), 0.0);
    outColour = Lit(vec4(_Color.rgb, mix(_Color.a, 1.0, across * across * across)), normal, 0.97);
}
#endif
