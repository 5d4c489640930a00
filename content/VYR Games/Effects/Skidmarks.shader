// Marks that tyres leave. The picture holds the print of the tread in red and worn rubber in green; the second texture
// coordinate says how smudged and how dark a mark is, the colour of the corners its hue and opacity.
//! texture _TreadBurnMap white "Print and rubber"
//! texture _Noise noise
//! tag RenderType Transparent queue 2501
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec2 kind;
out vec4 colour;
void main() {
    uv = aUv * _TreadBurnMap_ST.xy + _TreadBurnMap_ST.zw;
    kind = aUv2;
    colour = CornerColour();
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in vec2 kind;
in vec4 colour;
void main() {
    vec4 map = texture(_TreadBurnMap, uv);
    float mark = mix(map.r, map.g, kind.x);
    vec4 lit = Lit(vec4(colour.rgb * (1.0 - 0.85 * kind.y), 1.0), worldNormal, 0.1);
    outColour = vec4(lit.rgb, colour.a * mark * mix(0.55, 0.95, kind.y));
}
#endif
