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
//! float _Glossiness 0.5 range 0 1
//! float _TyreRadius 0.84
//! float _Styled 0 "Not 0: one of the next three pictures has something to show"
//! texture _MainTex black "What lies over the tread: round it, and across"
//! texture _BumpMap black "Cuts in the tread, likewise"
//! texture _TextTex black "What stands on the outer wall. It reaches half way round"
//! colour _TextColor 1 1 1 0.5
//! float _TextScale 1
//! float _TextOffsetY -0.2 "Lower ones move it towards the tread"
//! float _MirrorText 0 "Not 0: once more on the other half"
//! texture _AiTex black "A generated picture: the inner wall in its left half, the outer one in its right"
//! vector _AiParams 1 1 0 0 "Not 0: the inner, and the outer one is shown"
//! texture _PaintMask black "What is chosen on it"
//! texture _PaintMaskTex black "What is laid over that"
//! colour _PaintMaskColor 0.1 0.8 1 0.5
//! texture _Noise noise
//! keyword _AITYRE _PAINTMASK _PAINTMASK_OVERLAY
//! keyword _STYLED above 0 _Styled
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! pass cull=_Cull blend=_SrcBlend,_DstBlend write=_ZWrite
#if SHADING == 0 && !defined(_STYLED) && !defined(_AITYRE) && !defined(_PAINTMASK) && !defined(_PAINTMASK_OVERLAY)
#define PLAIN
#endif
#ifdef VERTEX
out vec4 colour;
out vec3 point;
void main() {
    // Rubber is too dark to be tinted by taking light away: the more colourful the tint, the more it is the colour itself.
    float vivid = max(_Color.r, max(_Color.g, _Color.b)) - min(_Color.r, min(_Color.g, _Color.b));
    colour = CornerColour() * vec4(_Color.rgb * (1.0 + 14.0 * vivid), 1.0);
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
#ifdef PLAIN
    colour = vec4(LitCorner(mix(colour.rgb, _Dust.rgb, _Dusty * 0.25)), _GhostAlpha);
#endif
}
#else
in vec4 colour;
in vec3 point;

#ifdef _STYLED
vec3 Styled(vec3 rubber, inout vec3 normal) {
    float turn = atan(point.z, point.x) / 6.28319, out01 = length(point.xz) / _TyreRadius;
    vec2 onTread = vec2(turn * 4.0, point.y / (1.3 * _TyreRadius) + 0.5);
    float tread = smoothstep(0.78, 0.84, out01), cut = textureLod(_BumpMap, onTread, 0.0).a * tread;
    vec4 over = textureLod(_MainTex, onTread, 0.0);
    rubber = mix(rubber, over.rgb, over.a * tread) * (1.0 - 0.85 * cut);
    normal = Bump(normalize(normal), -0.012 * cut);

    float along = _MirrorText > 0.0 ? fract(turn * 2.0 + 0.5) - 0.5 : turn * 2.0;
    vec2 onWall = vec2(-along, (out01 - 0.68) / 0.24 + _TextOffsetY + 0.2) / vec2(max(_TextScale, 0.01));
    if (point.y < 0.0 || max(abs(onWall.x), abs(onWall.y)) > 0.5) return rubber;
    vec4 text = textureLod(_TextTex, onWall + 0.5, 0.0);
    return mix(rubber, text.rgb * _TextColor.rgb, text.a * sqrt(_TextColor.a));
}
#endif

#if defined(_AITYRE) || defined(_PAINTMASK) || defined(_PAINTMASK_OVERLAY)
// As AITyreData::PlaceOnPicture has it.
vec2 PlaceOnPicture() {
    float out01 = min(length(point.xz) / _TyreRadius, 1.0), tread = clamp(1.0 - abs(point.y) / (0.62 * _TyreRadius), 0.0, 1.0);
    float far = 0.84 * out01 + 0.16 * tread * step(0.8, out01), side = point.y < 0.0 ? -1.0 : 1.0;
    vec2 way = normalize(point.xz + vec2(1e-5, 0.0));
    return vec2(0.5 + 0.25 * side - side * way.y * far * 0.25, 0.5 + way.x * far * 0.5);
}
#endif

#ifdef PLAIN
void main() {
    outColour = colour;
    MakeWay();
}
#else
void main() {
    float dust = _Dusty * 0.25;
#if SHADING > 0
    // Round the tyre, whichever way it stands: the sum of two sides has no seam.
    dust = _Dusty * smoothstep(0.25, 0.8, texture(_Noise, point.xy * 0.9).r * 0.5 + texture(_Noise, point.zy * 0.9).r * 0.5);
#endif
    vec3 normal = gl_FrontFacing ? worldNormal : -worldNormal;
    vec3 rubber = colour.rgb;
#ifdef _STYLED
    rubber = Styled(rubber, normal);
#endif
#ifdef _AITYRE
    vec4 drawn = textureLod(_AiTex, PlaceOnPicture(), 0.0);
    float shown = drawn.a * (point.y < 0.0 ? _AiParams.x : _AiParams.y);
    rubber = mix(rubber, drawn.rgb * (0.75 + 2.0 * min(dot(rubber, vec3(1.0)), 0.12)), 0.92 * shown);
    dust *= 1.0 - 0.6 * shown;
#endif
#ifdef _PAINTMASK
    rubber = mix(rubber, _PaintMaskColor.rgb, texture(_PaintMask, PlaceOnPicture()).r * _PaintMaskColor.a);
#endif
#ifdef _PAINTMASK_OVERLAY
    vec4 laid = texture(_PaintMaskTex, PlaceOnPicture());
    rubber = mix(rubber, laid.rgb, laid.a * texture(_PaintMask, PlaceOnPicture()).r);
#endif
    float gloss = colour.a * _Smoothness * 4.0 * _Glossiness * _Glossiness;
    outColour = Lit(vec4(mix(rubber, _Dust.rgb, dust), _GhostAlpha), normal, gloss * (1.0 - dust));
    MakeWay();
}
#endif
#endif
