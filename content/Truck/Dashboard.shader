// What only the driver sees: it vanishes unless the camera is at its origin. So it need not fit into any cab.
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! tag SeenFrom Origin
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = CornerColour();
    Place(distance(ToWorld(vec3(0.0)), cameraPoint) < 0.6 ? aPoint : vec3(0.0), aNormal);
}
#else
in vec4 colour;
void main() { outColour = Lit(vec4(colour.rgb, 1.0), worldNormal, colour.a); }
#endif
