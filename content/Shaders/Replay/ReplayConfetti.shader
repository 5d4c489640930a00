// Scraps of foil: seen from both sides, and bright whenever they face the camera.
//! colour _Color 1 1 1 1 instance "Colour"
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec3 colour;
void main() {
    Place(aPoint, aNormal);
    float facing = abs(dot(worldNormal, cameraForward));
    colour = CornerColour().rgb * _Color.rgb * (0.7 + 1.1 * facing * facing);
}
#else
in vec3 colour;
void main() { outColour = vec4(Tone(Fog(colour, worldPoint)), 1.0); }
#endif
