// The shorter way between two angles on a disc. Radians, clockwise from the top.
//! colour _Color 1 0.77 0.24 0.45
//! float _AngleStart 0
//! float _AngleEnd 0
//! float _ShowAngles 0
//! tag queue 4000
//! pass cull=off test=always write=off blend=alpha
#ifdef VERTEX
out vec2 spot;
void main() {
    spot = aPoint.xy * 2.0;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 spot;
float FromStart(float angle) { return mod(angle - _AngleStart + 3.14159, 6.28318) - 3.14159; }
void main() {
    float here = FromStart(atan(spot.x, spot.y)), swept = FromStart(_AngleEnd);
    if (_ShowAngles < 0.5 || length(spot) > 1.0 || here * swept < 0.0 || abs(here) > abs(swept)) discard;
    outColour = _Color;
}
#endif
