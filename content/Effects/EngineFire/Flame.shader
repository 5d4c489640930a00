// Flames: they shine, but also hide what is behind them, so they stay orange before a bright sky.
//! texture _MainTex white "Picture"
//! tag RenderType Transparent queue 3001
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv;
    colour = CornerColour();
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    // A dying flame is eaten from its edge; its thick middle is the hottest.
    float heat = texture(_MainTex, uv).a * colour.a;
    vec3 glow = min(colour.rgb + vec3(0.5, 0.42, 0.12) * smoothstep(0.35, 0.95, heat), 1.0);
    outColour = vec4(glow, 0.85 * smoothstep(0.06, 0.45, heat));
}
#endif
