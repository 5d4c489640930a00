// A picture on a screen or a panel, in the colours of the screen.
//! texture _MainTex white
//! colour _Color 1 1 1 1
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
    vec4 c = texture(_MainTex, uv) * colour;
    outColour = vec4(c.rgb * c.a, c.a);
}
#endif
