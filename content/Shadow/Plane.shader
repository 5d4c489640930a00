// A copy of a thing, pressed flat onto a plane along the light.
//! vector _planeNormal 0 1 0 0
//! colour _Color 0 0 0 0.5 "Colour"
//! tag RenderType Transparent queue 2450
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
void main() {
    vec4 flat_ = _projectionMatrix * vec4(ToWorld(aPoint), 1.0);
    gl_Position = ToPicture(flat_.xyz / flat_.w + _planeNormal.xyz * 0.01);
}
#else
void main() { outColour = _Color; }
#endif
