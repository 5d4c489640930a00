// The dark side of bodywork: drawn over a body, it shows only where one looks at the back of it.
//! colour _Color 0.36 0.37 0.42 1 "Colour"
//! texture _ScrapeMaskRT black "Holes, in green"
//! tag RenderType Opaque queue 2001
//! tag Corners Shape
//! pass cull=front
#ifdef VERTEX
out vec2 uv;
#if SHADING == 0
out vec3 shown;
#endif
void main() {
    uv = aUv;
    Place(aPoint, -aNormal);
#if SHADING == 0
    // Without the sun and lamps, which would shine through the roof
    shown = LitCorner(vec3(0.0), _Color.rgb * Shade(worldNormal) * (1.0 - FogAt(length(worldPoint - cameraPoint))));
#endif
}
#else
in vec2 uv;
#if SHADING == 0
in vec3 shown;
#endif
void main() {
    if (texture(_ScrapeMaskRT, uv).g > 0.5) discard;
#if SHADING == 0
    outColour = vec4(shown, 1.0);
#else  // without the sun: its map is too coarse for a cab, and light would climb the walls in steps
    vec3 normal = normalize(worldNormal);
    outColour = vec4(Tone(Fog(_Color.rgb * (Shade(normal) + LampLight(worldPoint, normal)), worldPoint)), 1.0);
#endif
    MakeWay();
}
#endif
