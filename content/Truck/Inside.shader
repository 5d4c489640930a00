// The dark side of bodywork: drawn over a body, it shows only where one looks at the back of it.
//! colour _Color 0.36 0.37 0.42 1 "Colour"
//! texture _ScrapeMaskRT black "Holes, in green"
//! tag RenderType Opaque queue 2001
//! tag Corners Shape
//! pass cull=front
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, -aNormal);
}
#else
in vec2 uv;
void main() {
    if (texture(_ScrapeMaskRT, uv).g > 0.5) discard;
#if SHADING == 0
    outColour = Lit(_Color, worldNormal, 0.1);
#else  // without the sun: its map is too coarse for a cab, and light would climb the walls in steps
    vec3 normal = normalize(worldNormal);
    outColour = vec4(Tone(Fog(_Color.rgb * (Shade(normal) + LampLight(worldPoint, normal)), worldPoint)), 1.0);
#endif
}
#endif
