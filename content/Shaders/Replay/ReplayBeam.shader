// The light of a show. On a cone: a beam in dusty air, which fades towards its outline and its end. On a square: a flare.
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Radial 0 range 0 1 "A flare"
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=add write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv;
    colour = _Color;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    float facing = abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    float beam = facing * facing * (1.0 - uv.y) * (1.0 - uv.y);
    float near = clamp(1.0 - 2.0 * distance(uv, vec2(0.5)), 0.0, 1.0);
    float core = smoothstep(0.6, 0.9, near) * _Radial;
    outColour = vec4(mix(colour.rgb, vec3(colour.a), core), mix(beam, max(near * near, core), _Radial));
}
#endif
