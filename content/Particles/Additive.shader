// Particles and bands that shine: sparks, flames, light.
//! texture _MainTex white "Picture"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Strength 1.5 range 0 8 "Strength"
//! tag RenderType Transparent queue 3000
//! pass cull=off blend=add write=off
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    colour = CornerColour() * _Color;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
in vec4 colour;
void main() {
    vec4 c = texture(_MainTex, uv) * colour;
    outColour = vec4(min(c.rgb * _Strength, 1.0), c.a * (1.0 - FogAt(distance(worldPoint, cameraPoint))));
}
#endif
