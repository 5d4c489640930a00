// Rims, as the chassis.
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! tag RenderType Opaque queue 2000
//! pass cull=_Cull blend=_SrcBlend,_DstBlend write=_ZWrite
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = CornerColour() * vec4(_Color.rgb, 1.0);
    Place(aPoint, aNormal);
}
#else
in vec4 colour;
void main() { outColour = Lit(vec4(colour.rgb, _GhostAlpha), gl_FrontFacing ? worldNormal : -worldNormal, colour.a * _Smoothness); }
#endif
