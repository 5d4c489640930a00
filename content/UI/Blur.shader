// Softens a picture that lies behind a panel.
//! texture _MainTex white
//! colour _Color 1 1 1 1
//! float _Radius 0 range 0 40 "Pixels"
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
    vec2 step = _Radius / vec2(textureSize(_MainTex, 0));
    vec4 c = texture(_MainTex, uv);
    if (_Radius > 0.0)
        for (int i = 0; i < 16; i++) {  // a spiral, evenly spread
            float angle = float(i) * 2.39996, out_ = sqrt((float(i) + 0.5) / 16.0);
            c += texture(_MainTex, uv + vec2(cos(angle), sin(angle)) * out_ * step);
        }
    c *= colour / (_Radius > 0.0 ? 17.0 : 1.0);
    outColour = vec4(c.rgb * c.a, c.a);
}
#endif
