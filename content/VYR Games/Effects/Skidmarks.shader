// Marks that tyres leave. The picture holds the print of the tread in red and worn rubber in green; the second texture
// coordinate says how smudged and how dark a mark is, the colour of the corners its hue and opacity.
//! texture _TreadBurnMap white "Print and rubber"
//! tag RenderType Transparent queue 2501
// Twice what lies there, times the mark: so it can also lighten, and shadows go on over it.
//! pass cull=off blend=target,source write=off channels=rgb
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
    float cover = colour.a * mix(map.r, map.g, kind.x) * (1.0 - FogAt(distance(worldPoint, cameraPoint)));
    vec3 mark = mix(vec3(1.0), colour.rgb, 0.4) * exp2(-3.2 * kind.y);
    outColour = vec4(mix(vec3(0.5), mark * 0.5, min(cover * 1.3, 1.0)), 1.0);
}
#endif
