// What shines by itself: neon tubes, the lamps of a patrol bar.
//! colour _TintColor 1 1 1 1
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    float faces = abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    Surface glass = Plain(vec4(_TintColor.rgb * 0.3, 1.0), worldNormal, 0.9);
    glass.glow = _TintColor.rgb * (0.7 + 1.5 * faces) + 0.12 * pow(faces, 6.0);
    outColour = Lit(glass);
    MakeWay();
}
#endif
