// Axles, as the chassis. The slot tells which of their colours code may change.
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _AxleSlot 0 "Slot"
//! colour _AxleColor1 0 0 0 0 "Zone 1"
//! colour _AxleColor2 0 0 0 0 "Zone 2"
//! colour _AxleColor3 0 0 0 0 "Zone 3"
//! colour _AxleColor4 0 0 0 0 "Zone 4"
//! colour _CageColor 0 0 0 0 "Zone 5"
//! colour _LinkRodColor 0 0 0 0 "Zone 6"
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! keyword _CLOSE_UP
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! pass blend=_SrcBlend,_DstBlend write=_ZWrite
#if SHADING == 0 && !defined(_CLOSE_UP)
#define PLAIN
#endif
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = CornerColour();
    colour = Zoned(colour, 1.0, _AxleColor1);
    colour = Zoned(colour, 2.0, _AxleColor2);
    colour = Zoned(colour, 3.0, _AxleColor3);
    colour = Zoned(colour, 4.0, _AxleColor4);
    colour = Zoned(colour, 5.0, _CageColor);
    colour = Zoned(colour, 6.0, _LinkRodColor);
    colour.rgb *= _Color.rgb;
    Place(aPoint, aNormal);
#ifdef PLAIN
    colour = vec4(LitPart(colour), _GhostAlpha);
#endif
}
#else
in vec4 colour;
void main() {
#ifdef PLAIN
    outColour = colour;
#else
    outColour = LitPart(colour, _GhostAlpha, worldNormal, colour.a * _Smoothness, 1.0);
#endif
    MakeWay();
}
#endif
