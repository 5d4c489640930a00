// A picture on a screen whose alpha means something else than cover, as that of a ground.
//! texture _MainTex white
//! tag queue 3000
//! pass cull=off test=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
out float cover;
void main() {
    uv = aUv;
    cover = aColour.a;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 uv;
in float cover;
void main() { outColour = vec4(texture(_MainTex, uv).rgb, 1) * cover; }
#endif
