// Particles and bands that hide what is behind them: smoke, dust, confetti. They end softly where they meet something.
//! texture _MainTex white "Picture"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Lit 0.7 range 0 1 "How much the light counts"
//! float _Near 0 range 0 20 "Metres before the lens at which it begins to fade"
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    colour = CornerColour() * _Color;
    vec3 light = mix(vec3(1.6), sideShade + skyShade * 0.5 + sunColour * 0.3, _Lit);
    Place(aPoint, aNormal);
    colour.rgb *= light;
    if (_Near > 0.0) colour.a *= smoothstep(0.3 * _Near, _Near, gl_Position.w);
#if SHADING == 0  // fog at the corners too, and no soft ends, whose depths a processor reads in any case
    colour.rgb *= 1.0 - FogAt(distance(worldPoint, cameraPoint));
#endif
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    vec4 c = texture(_MainTex, uv) * colour;
#if SHADING == 0
    outColour = vec4(Tone(c.rgb + cornerFog), c.a);
#else
    outColour = vec4(Tone(Fog(c.rgb, worldPoint)), c.a * SoftEdge(0.4));
#endif
}
#endif
