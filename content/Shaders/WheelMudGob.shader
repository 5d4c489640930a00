// Lumps of mud in the air, on squares that face the camera.
//! vector _DustColor 0.25 0.17 0.11 1 instance
//! float _CloudAlpha 1 instance
//! float _SpawnTime 0 instance
//! float _Life 1 instance
//! texture _GobTex white
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out float age, near;
void main() {
    uv = aUv;
    age = clamp((_WheelDustTime - _SpawnTime) / max(_Life, 0.01), 0.0, 1.0);
    Place(aPoint, vec3(0.0, 0.0, -1.0));
    near = smoothstep(1.0, 3.0, gl_Position.w);  // before the lens, one would hide half the truck
}
#else
in vec2 uv;
in float age, near;
void main() {
    vec4 gob = texture(_GobTex, uv);
    vec2 bulge = uv * 2.0 - 1.0;
    vec3 normal = normalize(normalize(worldNormal) + vec3(0.0, bulge.y, 0.0));
    vec4 c = Lit(vec4(gob.rgb * Decode(_DustColor.rgb), 1.0), normal, 0.5);
    outColour = vec4(c.rgb, gob.a * _CloudAlpha * near * (1.0 - smoothstep(0.7, 1.0, age)));
}
#endif
