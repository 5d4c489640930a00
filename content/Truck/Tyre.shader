// Tyres: rubber, and the dust of the ground on it, most where the tread is worn smooth.
//! colour _Color 1 1 1 1 instance "Colour"
//! colour _Dust 0.50 0.41 0.32 1 "Dust"
//! float _Dusty 0.45 range 0 1 "Share of the dust"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass blend=_SrcBlend,_DstBlend write=_ZWrite
#ifdef VERTEX
out vec4 colour;
out vec3 point;
void main() {
    colour = CornerColour() * vec4(_Color.rgb, 1.0);
    point = aPoint;
    Place(aPoint, aNormal);
}
#else
in vec4 colour;
in vec3 point;
void main() {
    float dust = _Dusty * 0.5;
#if SHADING > 0
    // Round the tyre, whichever way it stands: the sum of two sides has no seam.
    dust = _Dusty * smoothstep(0.25, 0.8, texture(_Noise, point.xy * 0.9).r * 0.5 + texture(_Noise, point.zy * 0.9).r * 0.5);
#endif
    outColour = Lit(vec4(mix(colour.rgb, _Dust.rgb, dust), _GhostAlpha), worldNormal, colour.a * _Smoothness * (1.0 - dust));
}
#endif
