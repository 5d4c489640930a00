// A film on a canvas, without what is near one colour.
//! texture _MainTex white
//! colour _Color 1 1 1 1
//! colour _KeyColor 0 1 0 1
//! float _Threshold 0.3
//! float _Smoothness 0.1
//! tag queue 3000
//! pass cull=off test=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    colour = aColour * _Color;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    vec4 film = texture(_MainTex, uv);
    vec4 c = film * colour;
    c.a *= smoothstep(_Threshold, _Threshold + max(_Smoothness, 0.001), distance(film.rgb, _KeyColor.rgb));
    outColour = vec4(c.rgb * c.a, c.a);
}
#endif
