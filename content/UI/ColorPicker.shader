// A ring of hues round a square of saturation and value, with a mark on each. One unit is the height of the picture.
//! texture _MainTex white
//! vector _HSV 0 1 1 0
//! float _AspectRatio 1
//! float _HueCircleInner 0.4
//! float _SVSquareSize 0.26
//! tag queue 3000
//! pass cull=off test=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 uv;
vec3 Colour(vec3 hsv) {
    vec3 rgb = clamp(abs(mod(hsv.x * 6.0 + vec3(0.0, 4.0, 2.0), 6.0) - 3.0) - 1.0, 0.0, 1.0);
    return hsv.z * mix(vec3(1.0), rgb, hsv.y);
}
void main() {
    vec2 p = (uv - 0.5) * vec2(_AspectRatio, 1.0);
    float r = length(p), pixel = fwidth(r), d = _SVSquareSize;
    float ring = clamp((r - _HueCircleInner) / pixel, 0.0, 1.0) * clamp((0.5 - r) / pixel, 0.0, 1.0);
    float square = clamp((d - max(abs(p.x), abs(p.y))) / pixel + 0.5, 0.0, 1.0);
    vec3 c = ring > 0.0 ? Colour(vec3(atan(p.y, p.x) / 6.28318 + 1.0, 1.0, 1.0)) : Colour(vec3(_HSV.x, (p + d) / (2.0 * d)));

    float turn = _HSV.x * 6.28318;
    vec2 onRing = vec2(cos(turn), sin(turn)) * (0.5 + _HueCircleInner) * 0.5, inSquare = (_HSV.yz * 2.0 - 1.0) * d;
    float mark = min(abs(length(p - onRing) - 0.028), abs(length(p - inSquare) - 0.02));
    c = mix(vec3(1.0), c, clamp(mark / pixel - 1.0, 0.0, 1.0));
    float there = max(max(ring, square), 1.0 - clamp(mark / pixel - 1.0, 0.0, 1.0));
    outColour = vec4(c * there, there);
}
#endif
