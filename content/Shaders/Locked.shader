// The picture of an arena that is not open yet: dark, and nearly without colour.
//! texture _MainTex white
//! pass cull=off test=off write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    vec3 colour = texture(_MainTex, uv).rgb;
    outColour = vec4(mix(vec3(dot(colour, vec3(0.3, 0.6, 0.1))), colour, 0.08) * 0.4, 1.0);
}
#endif
