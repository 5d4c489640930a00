// The fuel of overtime: fire behind the place of its object, from a fixed left edge on.
//! texture _Noise noise
//! colour _Color 0.86 0.16 0.04 1
//! colour _Core 1 0.85 0.35 1
//! colour _Tint 1 1 1 1 instance
//! float _Left -0.45
//! float _Height 0.078
//! tag queue 3000
//! pass cull=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 from;   // the object's place
out float left;  // world, as if the display had its full size
void main() {
    vec3 world = ToWorld(aPoint);
    from = aPoint.xy;
    left = world.x / (ToWorld(vec3(1.0, 0.0, 0.0)).x - ToWorld(vec3(0.0)).x);
    gl_Position = ToPicture(world);
}
#else
in vec2 from;
in float left;
void main() {
    if (from.x > 0.0 || left < _Left) discard;
    float up = from.y / _Height + 0.5;
    vec2 at = vec2(left * 2.2, from.y * 3.0);
    float lick = texture(_Noise, at - vec2(time * 0.11, time * 0.5)).r + texture(_Noise, at * 2.3 - vec2(0.0, time * 0.9)).r - 1.0;
    float heat = 1.05 - up * 1.1 + lick * 0.8;
    heat *= smoothstep(0.0, 0.05, -from.x) * smoothstep(0.0, 0.02, left - _Left);
    float alpha = smoothstep(0.1, 0.4, heat) * _Tint.a;
    outColour = vec4(mix(_Color.rgb, _Core.rgb, smoothstep(0.35, 0.95, heat)) * alpha, alpha);
}
#endif
