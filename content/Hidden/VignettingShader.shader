// Darker towards the corners of the picture, and softer, if a blurred one is given.
//! texture _MainTex white
//! texture _VignetteTex black
//! float _Intensity 0.3
//! float _Blur 0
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
    vec2 away = (uv - 0.5) * 2.0;
    float out_ = dot(away, away);
    vec4 c = texture(_MainTex, uv);
    c.rgb = mix(c.rgb, texture(_VignetteTex, uv).rgb, clamp(out_ * _Blur, 0.0, 1.0));
    outColour = vec4(c.rgb * max(1.0 - out_ * _Intensity * 0.1, 0.0), c.a);
}
#endif
