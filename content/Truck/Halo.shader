// The light around a lamp, on a ball: brightest where one looks through its middle.
//! colour _Color 1 1 1 0.5
//! tag RenderType Transparent queue 3000
//! pass blend=add write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    float faces = abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    outColour = vec4(_Color.rgb * 2.0, _Color.a * pow(faces, 5.0));
    MakeWay();
}
#endif
