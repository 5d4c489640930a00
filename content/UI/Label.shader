// Letters of older menus: a picture with a brightness.
//! texture _MainTex white
//! colour _Color 1 1 1 1 instance
//! float _Brightness 1 instance
//! tag queue 3000
//! pass cull=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    colour = aColour * _Color * vec4(vec3(_Brightness), 1.0);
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
