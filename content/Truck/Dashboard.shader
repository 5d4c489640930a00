// What only the driver sees: it vanishes unless the camera is at its origin. So it need not fit into any cab.
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! tag SeenFrom Origin
#ifdef VERTEX
out vec4 colour;
out vec3 at;
void main() {
    colour = CornerColour();
    at = aPoint;
    Place(distance(ToWorld(vec3(0.0)), cameraPoint) < 0.6 ? aPoint : vec3(0.0), aNormal);
}
#else
in vec4 colour;
in vec3 at;

// Dust from the arena lies on what looks up, and in spots elsewhere.
void main() {
    float spots = texture(_Noise, at.xz * 0.9 + at.y * 0.7).r * 0.6 + texture(_Noise, at.xy * 3.7 + at.z).r * 0.4;
    float dust = smoothstep(0.3, 0.8, spots) * (0.03 + 0.22 * max(normalize(worldNormal).y, 0.0));
    outColour = Lit(vec4(mix(colour.rgb, vec3(0.27, 0.19, 0.12), dust), 1.0), worldNormal, colour.a * (1.0 - dust));
}
#endif
