// Dark panes: one sees through them, less at flat angles, and not at all from inside.
//! colour _Color 0.05 0.065 0.075 1 "Colour"
//! float _Alpha 0.72 range 0 1 "Opacity"
//! tag RenderType Transparent queue 3000
//! pass blend=5,10 write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    float across = 1.0 - abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    outColour = Lit(vec4(_Color.rgb, mix(_Alpha, 1.0, across * across * across)), worldNormal, 1.0);
}
#endif
