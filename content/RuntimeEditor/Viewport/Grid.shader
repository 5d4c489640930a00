// Lines on the ground. They fade with distance; those whose texture place is 1 are stronger, and seen from further away.
//! colour _Color 1 1 1 0.3
//! tag RenderType Transparent queue 2900
//! pass cull=off write=off blend=alpha
#ifdef VERTEX
out vec3 point;
out float major;
void main() {
    point = ToWorld(aPoint);
    major = aUv.x;
    gl_Position = ToPicture(point);
}
#else
in vec3 point;
in float major;
void main() {
    vec3 away = point - cameraPoint;
    away.y = min(abs(away.y), 60.0);  // a flat view stands very high
    float near = 1.0 - clamp(length(away) / mix(110.0, 190.0, major), 0.0, 1.0);
    outColour = vec4(_Color.rgb, _Color.a * mix(0.45, 1.3, major) * near);
}
#endif
