// Rims, as the chassis.
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! colour _Bead 0 0 0 0 "Zone 1"
//! colour _Outer 0 0 0 0 "Zone 2"
//! colour _Inner 0 0 0 0 "Zone 3"
//! colour _Rear 0 0 0 0 "Zone 4"
//! float _Glossiness 0.5 range 0 1
//! colour _Specular 0.2 0.2 0.2 1
//! texture _DetailTex black "What lies over the paint, as seen along the axle"
//! float _TyreRadius 0.84
//! float _Styled 0 "Not 0: that picture has something to show, or it is polished"
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! keyword _STYLED above 0 _Styled
//! keyword _CLOSE_UP
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! pass cull=_Cull blend=_SrcBlend,_DstBlend write=_ZWrite
#if SHADING == 0 && !defined(_STYLED) && !defined(_CLOSE_UP)
#define PLAIN
#endif
#ifdef VERTEX
out vec4 colour;
out vec3 detail;  // where on its picture; z: it shows there
void main() {
    detail = vec3(aPoint.xz / (1.14 * _TyreRadius) + 0.5, aUv2.y > 0.0 && aPoint.y > 0.0 ? 1.0 : 0.0);
    colour = CornerColour();
    colour = Zoned(colour, 1.0, _Bead);
    colour = Zoned(colour, 2.0, _Outer);
    colour = Zoned(colour, 3.0, _Inner);
    colour = Zoned(colour, 4.0, _Rear);
    colour.rgb *= _Color.rgb;
    Place(aPoint, aNormal);
#ifdef PLAIN
    colour = vec4(LitPart(colour), _GhostAlpha);
#endif
}
#else
in vec4 colour;
in vec3 detail;
#ifdef PLAIN
void main() {
    outColour = colour;
    MakeWay();
}
#else
void main() {
    vec4 over = texture(_DetailTex, detail.xy);
    vec3 paint = mix(colour.rgb, over.rgb, over.a * detail.z);
    // The usual grey of _Specular is 0.033 as light. Brighter ones polish the rim, and lend it their hue.
    float bright = max(_Specular.r, max(_Specular.g, _Specular.b)), polish = max(bright - 0.034, 0.0);
    paint *= mix(vec3(1.0), _Specular.rgb / max(bright, 0.001), 0.6 * polish);
    outColour = LitPart(vec4(paint, colour.a), _GhostAlpha, gl_FrontFacing ? worldNormal : -worldNormal,
                          colour.a * _Smoothness * 2.0 * _Glossiness, min(bright / 0.033, 1.0) + polish);
    MakeWay();
}
#endif
#endif
