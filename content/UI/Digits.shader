// One of sixteen signs, which lie in four rows from the upper left.
//! texture _MainTex white
//! colour _Color 1 1 1 1 instance
//! float _Number 0 instance
//! tag queue 3000
//! pass cull=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    float column = mod(floor(_Number + 0.5), 4.0), row = floor((_Number + 0.5) / 4.0);
    uv = (aUv + vec2(column, 3.0 - row)) * 0.25;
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
