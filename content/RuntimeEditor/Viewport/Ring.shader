// A band around the middle of a picture.
//! texture _MainTex white
//! float _InnerRadius 0.9
//! tag queue 3000
//! pass cull=off test=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv;
    colour = aColour;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    float r = length(uv * 2.0 - 1.0), pixel = fwidth(r);
    outColour = colour * clamp((r - _InnerRadius) / pixel, 0.0, 1.0) * clamp((1.0 - r) / pixel, 0.0, 1.0);
}
#endif
