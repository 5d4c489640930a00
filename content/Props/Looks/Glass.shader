// A pane that is seen from both sides. It mirrors more at flat angles, and its dirt hides what is behind.
//! texture _MainTex black "Dirt"
//! colour _Color 0.55 0.66 0.7 0.4 "Tint"
//! float _Glossiness 0.9 range 0 1
//! float _Metallic 0.4 range 0 1 "Reflection"
//! float _Dirt 0.25 range 0 1
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    vec3 point = ToWorld(aPoint), normal = NormalToWorld(aNormal);
    PlaceInWorld(point, dot(normal, cameraPoint - point) < 0.0 ? -normal : normal);
}
#else
in vec2 uv;
void main() {
    vec4 dirt = texture(_MainTex, uv);
    float across = 1.0 - abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    float streak = smoothstep(0.7, 0.9, sin((uv.x + uv.y * 0.6 + across) * 11.0));
    float mirror = _Metallic * (across * across + 0.35 * streak * _Glossiness), dirty = min(dirt.a * _Dirt * 1.2, 1.0);
    Surface s = Plain(vec4(mix(_Color.rgb, dirt.rgb, dirty), min(_Color.a * _Color.a + mirror + dirty, 1.0)), worldNormal, _Glossiness);
    s.glow = skyShade * mirror * 2.0;
    outColour = Lit(s);
}
#endif
