// A space that does something: a faint skin with bands that rise, and edges that shine. A corner's gloss is its strength.
//! colour _Color 1 1 1 0.4 instance "Colour"
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec4 colour;
out float strength;
void main() {
    colour = _Color;
    strength = aColour.a;
    Place(aPoint, aNormal);
}
#else
in vec4 colour;
in float strength;
void main() {
    float band = smoothstep(0.8, 0.95, abs(fract(worldPoint.y * 0.6 - time * 0.35) * 2.0 - 1.0)) * step(abs(worldNormal.y), 0.9);
    float near = smoothstep(1.0, 7.0, distance(worldPoint, cameraPoint));  // or it would blind whoever drives through
    outColour = vec4(colour.rgb, min(colour.a * near * (strength > 0.9 ? 2.4 : 0.42 + 0.4 * band), 1.0));
}
#endif
