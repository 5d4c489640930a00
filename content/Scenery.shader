// What stands in and around an arena, painted by the colours of its corners. A corner's first texture place says how far the
// wind moves it, in metres. With _WINDOWS, upright faces are the storeys of a house.
//! float _Outside 0 range 0 1 "Beyond the floodlights"
//! float _Glow 0 range 0 8 "Light of its own"
//! float _AfterDark 0 range 0 1 "By day its light is off"
//! keyword _WINDOWS _OPENS
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
#if SHADING == 0 && !defined(_WINDOWS)
#define BY_CORNERS
#endif
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = CornerColour();
    colour.rgb = mix(vec3(dot(colour.rgb, vec3(0.2126, 0.7152, 0.0722))), colour.rgb, 0.78);  // no paint is that pure outdoors
    colour.rgb *= mix(1.0, Daylight(), _Outside);
    vec3 point = ToWorld(aPoint);
    if (aUv.x > 0.0) point += vec3(-0.22, 0.1, 0.3) * aUv.x * sin(time * 6.0 - 1.6 * (point.x + point.z));
    PlaceInWorld(point, NormalToWorld(aNormal));
#ifdef BY_CORNERS
    float on = 1.0 - _AfterDark * Daylight();
    colour.rgb = Film(mix(vec3(0.10, 0.11, 0.13), colour.rgb, on) * cornerLight + cornerFog + colour.rgb * _Glow * on);
#endif
    // No treetop fills the picture: what stands beyond the edge of a level is cut away, by the near plane, round the camera.
    if (_Outside > 0.5 && distance(point, cameraPoint) < 9.0) gl_Position.z = -2.0 * gl_Position.w;
}
#else
in vec4 colour;

// What weather leaves: rain runs down walls, and roofs and hills have lighter and darker places. Outside, leaves and stone have
// a grain of about a metre, too. 1 is clean.
float Weathered() {
#if SHADING == 0
    return 1.0;
#else
    bool wall = abs(worldNormal.y) < 0.6;
    vec2 fine = wall ? vec2(worldPoint.x + worldPoint.z, 0.12 * worldPoint.y) * 0.09 : worldPoint.xz * 0.03;
    float spots = texture(_Noise, fine).r - 0.5;
    float wide = texture(_Noise, vec2(worldPoint.x - 0.6 * worldPoint.y, worldPoint.z + 0.8 * worldPoint.y) * 0.0041).r - 0.5;
    float grain = texture(_Noise, vec2(worldPoint.x + 0.6 * worldPoint.z, worldPoint.y - 0.8 * worldPoint.z) * 0.09).r - 0.5;
    return 1.0 + (wall ? 0.45 : 0.6) * spots + (0.7 * wide + 0.9 * grain) * _Outside;
#endif
}

void main() {
#ifdef BY_CORNERS
    outColour = vec4(colour.rgb * Vignette(), 1.0);
#else
    Surface s = Plain(vec4(colour.rgb * Weathered(), 1.0), worldNormal, 0.7 * colour.a);
    float on = 1.0 - _AfterDark * Daylight();
    s.colour = mix(vec3(0.10, 0.11, 0.13), s.colour, on);  // grey glass
    s.glow = colour.rgb * _Glow * on;
#ifdef _WINDOWS
    vec2 room = vec2(abs(worldNormal.x) > 0.7 ? worldPoint.z : worldPoint.x, worldPoint.y) / vec2(3.6, 4.0);
    vec2 within = abs(fract(room) - 0.5), blur = fwidth(room);
    vec2 panes = smoothstep(vec2(0.36, 0.27) + blur, vec2(0.36, 0.27) - blur, within);
    float pane = panes.x * panes.y * step(abs(worldNormal.y), 0.5);
    float chance = fract(sin(dot(floor(room), vec2(12.99, 78.23))) * 437.585);
    s.colour = mix(s.colour, vec3(0.04, 0.07, 0.12) * (0.6 + chance) * Daylight(), pane);
    s.glow = vec3(1.0, 0.62, 0.25) * pane * step(0.55, chance) * chance * (1.0 - Daylight());
#endif
    outColour = Lit(s);
#endif
#ifdef _OPENS
    if (Opens()) discard;
#endif
}
#endif
