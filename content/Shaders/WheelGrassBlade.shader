// Grass and soil that wheels tear out.
//! vector _DustColor 0.35 0.45 0.2 1 instance
//! float _CloudAlpha 1 instance
//! float _SpawnTime 0 instance
//! float _Life 1 instance
//! tag RenderType TransparentCutout queue 2450
//! pass cull=off
#ifdef VERTEX
out vec3 colour;
out float age;
void main() {
    age = clamp((_WheelDustTime - _SpawnTime) / max(_Life, 0.01), 0.0, 1.0);
    // The clod at its root has no texture coordinates.
    colour = aUv == vec2(0.0) ? vec3(0.06, 0.04, 0.025) : Decode(_DustColor.rgb) * mix(0.45, 1.1, aUv.y);
    Place(aPoint * (1.0 - smoothstep(0.8, 1.0, age)), aNormal);
}
#else
in vec3 colour;
in float age;
void main() { outColour = Lit(vec4(colour, 1.0), gl_FrontFacing ? worldNormal : -worldNormal, 0.1); }
#endif
