// A cone of light in dusty air. It fades towards its outline and its end.
//! colour _Color 1 1 1 1 "Colour"
//! float _Height 9 "Metres above the floor at which it begins; at the floor it has faded"
//! tag RenderType Transparent queue 3000
//! pass blend=add write=off
#ifdef VERTEX
out float left;
void main() {
    left = clamp(ToWorld(aPoint).y / _Height, 0.0, 1.0);
    Place(aPoint, aNormal);
}
#else
in float left;
void main() {
    float facing = abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    outColour = vec4(_Color.rgb, _Color.a * left * left * facing * facing * facing);
}
#endif
