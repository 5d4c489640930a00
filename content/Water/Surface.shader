// Water that trucks drive through: its waves come from a picture of heights, seen from above.
//! colour _Color 0.10 0.15 0.12 0.8 "Colour"
//! texture _HeightMap black
//! texture _WorldNormal bump
//! matrix _OrthCamViewProj
//! float _MaxDepth 0.5
//! texture _Noise noise
//! tag RenderType Transparent queue 2900
//! pass blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec4 axes;  // where the two sides of that picture point in the world, x and z each
void main() {
    uv = (_OrthCamViewProj * vec4(aPoint, 1.0)).xy * 0.5 + 0.5;
    mat3 back = transpose(mat3(_OrthCamViewProj));
    axes = vec4(normalize(TurnToWorld(back[0]) + 1e-6).xz, normalize(TurnToWorld(back[1]) + 1e-6).xz);
    vec3 p = ToWorld(aPoint);
    p.y += dot(textureLod(_HeightMap, uv, 0.0).rg, vec2(1, -1)) * _MaxDepth;
    PlaceInWorld(p, NormalToWorld(aNormal));
}
#else
in vec2 uv;
in vec4 axes;
void main() {
    vec2 wave = texture(_WorldNormal, uv).xy * 2.0 - 1.0;
    vec2 at = worldPoint.xz * 0.12;
    vec2 ripple = vec2(texture(_Noise, at + time * 0.02).r, texture(_Noise, at.yx - time * 0.017).r) - 0.5;
    vec2 small = vec2(texture(_Noise, at * 4.3 - time * 0.05).r, texture(_Noise, at.yx * 4.3 + time * 0.06).r) - 0.5;
    vec2 slope = axes.xy * wave.x + axes.zw * wave.y + ripple * 0.3 + small * 0.25;
#if SHADING == 2
    slope /= 1.0 + 2.5 * length(slope);  // steep waves would mirror the haze below the horizon, with hard edges
#endif
    vec3 normal = normalize(vec3(slope.x, 1.0, slope.y));
    float across = 1.0 - max(dot(normal, normalize(cameraPoint - worldPoint)), 0.0);
    float mirror = across * across * across * across;
    Surface s = Plain(vec4(_Color.rgb, mix(_Color.a, 1.0, mirror)), normal, 0.97);
#if SHADING < 2
    s.glow = skyShade * mirror * 1.2;  // in place of reflections: without them waves can't be seen
#endif
    outColour = Lit(s);
}
#endif
