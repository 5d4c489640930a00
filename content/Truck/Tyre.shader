// Tyres: rubber, and the dust of the ground on it. They stand flat where they touch the ground, and sink when they lose air.
//! colour _Color 1 1 1 1 instance "Colour"
//! colour _Dust 0.50 0.41 0.32 1 "Dust"
//! float _Dusty 0.24 range 0 1 "Share of the dust"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! float _SoftAmount 0 "How far it is squashed"
//! vector _SoftContactOS 0 0 0 0 "Where it touches"
//! vector _SoftNormalOS 0 1 0 0 "Up from there, and how far at most"
//! vector _SoftAxleOS 1 0 0 0 "Axle"
//! float _FlatAmount 0 "Lost air"
//! vector _ContactOS 0 0 0 0
//! vector _NormalOS 0 1 0 0
//! vector _AxleOS 1 0 0 0
//! vector _DeformParams 0.6 0.35 6 0 "Sag, bulge, and how near to the ground"
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass cull=_Cull blend=_SrcBlend,_DstBlend write=_ZWrite
#ifdef VERTEX
out vec4 colour;
out vec3 point;
void main() {
    colour = CornerColour() * vec4(_Color.rgb, 1.0);
    point = aPoint;
    vec3 p = aPoint;
    if (_SoftAmount > 0.0) {  // the tread lies flat on the ground instead of sinking into it, and the walls bulge beside that
        float above = dot(p - _SoftContactOS.xyz, _SoftNormalOS.xyz), most = _SoftNormalOS.w;
        p += _SoftNormalOS.xyz * (_SoftAmount * clamp(-above, 0.0, most));
        p += _SoftAxleOS.xyz * (dot(p, _SoftAxleOS.xyz) * _SoftAmount * 0.14 * smoothstep(most * 2.0, most * 0.4, above));
    }
    if (_FlatAmount > 0.0)
        p = SquashTyre(p, _ContactOS.xyz, _NormalOS.xyz, _AxleOS.xyz, _FlatAmount, _DeformParams.x * 2.0 / _DeformParams.z,
                       _DeformParams.y * 4.0);
    Place(p, aNormal);
}
#else
in vec4 colour;
in vec3 point;
void main() {
    float dust = _Dusty * 0.25;
#if SHADING > 0
    // Round the tyre, whichever way it stands: the sum of two sides has no seam.
    dust = _Dusty * smoothstep(0.25, 0.8, texture(_Noise, point.xy * 0.9).r * 0.5 + texture(_Noise, point.zy * 0.9).r * 0.5);
#endif
    vec3 normal = gl_FrontFacing ? worldNormal : -worldNormal;
    outColour = Lit(vec4(mix(colour.rgb, _Dust.rgb, dust), _GhostAlpha), normal, colour.a * _Smoothness * (1.0 - dust));
}
#endif
