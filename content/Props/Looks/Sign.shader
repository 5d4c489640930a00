// A board beside the track, lit from below so that its picture can be read against the sun.
//! texture _MainTex white "Picture"
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    vec3 picture = texture(_MainTex, uv).rgb;
    Surface s = Plain(vec4(picture, 1.0), worldNormal, 0.2);
    s.glow = picture * 0.45;
    outColour = Lit(s);
}
#endif
