// A spark, white in its middle. It covers what is behind it, or nobody would see fireworks by day.
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv;
    colour = CornerColour();
    Place(aPoint, aNormal);
    colour.a *= smoothstep(2.0, 6.0, gl_Position.w);  // before the lens, one spark would hide what it is fired for
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    float near = clamp(1.0 - 2.0 * distance(uv, vec2(0.5)), 0.0, 1.0);
    outColour = vec4(mix(colour.rgb, vec3(1.0), 0.8 * smoothstep(0.55, 0.95, near)), colour.a * smoothstep(0.0, 0.6, near));
}
#endif
