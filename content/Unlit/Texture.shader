// A picture as it is, without light.
//! texture _MainTex white "Picture"
//! colour _Color 1 1 1 1 instance "Colour"
//! tag RenderType Opaque queue 2000
//! pass cull=_Cull
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() { outColour = texture(_MainTex, uv) * _Color; }
#endif
