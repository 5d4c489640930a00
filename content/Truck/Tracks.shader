// A belt of steel links. One unit of u is 40 m of belt, v runs across it; the picture's offset moves it along.
//! texture _MainTex white "Picture"
//! tag RenderType Opaque queue 2000
//! pass
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = vec2((aUv.x + fract(_MainTex_ST.z)) * 120.0, aUv.y);
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    float aside = abs(uv.y - 0.5) * 2.0, along = fract(uv.x + aside * 0.22);
    float cleat = smoothstep(0.30, 0.38, along) * smoothstep(0.72, 0.64, along);
    float joint = smoothstep(0.14, 0.04, min(along, 1.0 - along));
    vec3 steel = mix(vec3(0.03, 0.024, 0.018), vec3(0.11, 0.105, 0.10), cleat) * (1.0 - 0.9 * joint);
    outColour = Lit(vec4(steel * texture(_MainTex, uv).rgb, 1.0), worldNormal, 0.2 + 0.5 * cleat);
}
#endif
