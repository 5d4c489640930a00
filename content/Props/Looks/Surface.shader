// A picture laid onto a solid from the side that each face looks to. It keeps its size however the solid is stretched.
//! texture _MainTex white "Picture"
//! colour _TintColor 1 1 1 1 instance "Tint"
//! colour _Color 1 1 1 1 "Given by a script, in place of the tint"
//! float _Metres 6 "That the picture covers"
//! float _Alpha 1 range 0 1
//! float _Stochastic 0 range 0 1 "Hides that it repeats"
//! float _ZFightOffset 0 range 0 3
//! int _Rotation 0 "Quarter turns"
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass blend=_SrcBlend,_DstBlend write=_ZWrite
#ifdef VERTEX
out vec3 own;
out vec3 facing;
out vec3 tint;
void main() {
    vec3 stretch = sqrt(instanceX.xyz * instanceX.xyz + instanceY.xyz * instanceY.xyz + instanceZ.xyz * instanceZ.xyz);
    own = aPoint * stretch / _Metres;
    facing = aNormal / stretch;
    tint = _Color.rgb == vec3(1.0) ? _TintColor.rgb : _Color.rgb;
    Place(aPoint, aNormal);
    gl_Position.z -= _ZFightOffset * 1e-5 * gl_Position.w;
}
#else
in vec3 own;
in vec3 facing;
in vec3 tint;
void main() {
    vec3 side = abs(facing);
    vec2 at = side.y >= max(side.x, side.z) * 0.9 ? own.xz : side.x > side.z ? own.zy : own.xy;
    at = _Rotation == 1 ? vec2(at.y, -at.x) : _Rotation == 2 ? -at : _Rotation == 3 ? vec2(-at.y, at.x) : at;
    at = at * _MainTex_ST.xy + _MainTex_ST.zw;
    vec3 c = texture(_MainTex, at).rgb;
    if (_Stochastic > 0.5)
        c = mix(c, texture(_MainTex, at * 0.83 + 0.37).rgb, smoothstep(0.42, 0.58, texture(_Noise, at * 0.11).r));
    outColour = Lit(vec4(c * tint, _Alpha), worldNormal, 0.25);
}
#endif
