// Arrows that run along a ribbon. They are faint on the way back to the line, and fade at both ends.
//! colour _Color 1 0.71 0.15 0.8
//! float _Alpha 1 range 0 1
//! float _Length 0 "Metres, as the next two"
//! float _GuideLength 0
//! float _FadeLookAhead 0
//! tag queue 3000
//! pass cull=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec3 place;
void main() {
    place = vec3(aUv, aUv2.x);
    Place(aPoint, aNormal);
}
#else
in vec3 place;
void main() {
    float arrow = smoothstep(0.22, 0.2, abs(fract(place.y + abs(place.x - 0.5) - time) - 0.5));
    float ends = clamp(min(place.z, _Length - place.z) / max(_FadeLookAhead, 0.01), 0.0, 1.0);
    outColour = vec4(_Color.rgb, 1.0) * _Color.a * _Alpha * arrow * ends * (place.z < _GuideLength ? 0.5 : 1.0);
}
#endif
