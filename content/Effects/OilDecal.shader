// Oil on the ground: the picture gives its outline, and it shines wet.
//! texture _MainTex white "Outline"
//! colour _Color 0.03 0.02 0.01 1 instance "Colour"
//! tag RenderType Transparent queue 2600
//! pass blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv;
    colour = _Color;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    float cover = smoothstep(0.08, 0.3, texture(_MainTex, uv).a);
    outColour = Lit(vec4(colour.rgb, colour.a * cover), worldNormal, 0.6);
}
#endif
