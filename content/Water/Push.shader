// What dips into water, seen from above by the camera that draws the waves.
//! float _Low 0 instance
//! float _High 1 instance
//! pass cull=off test=off write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    float deep = clamp((worldPoint.y - _Low) / max(_High - _Low, 0.001), 0.0, 1.0);
    outColour = vec4(vec3(0.5 - 0.35 * (1.0 - deep)), 1.0);
}
#endif
