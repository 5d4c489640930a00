// Tubes, steel and rubber in one mesh: the colour of a corner is its paint, and its opacity the gloss. Code makes it see-through.
// Where its recipe gave a paint a zone, the player's colour of that zone takes its place.
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! colour _Color1 0 0 0 0 "Zone 1"
//! colour _Color2 0 0 0 0 "Zone 2"
//! colour _Color3 0 0 0 0 "Zone 3"
//! colour _Color4 0 0 0 0 "Zone 4"
//! colour _CageColor 0 0 0 0 "Zone 5"
//! colour _LinkRodColor 0 0 0 0 "Zone 6"
//! float _Glossiness 0.5 range 0 1
//! float _Specular 0.5 range 0 1
//! float _GhostAlpha 1 range 0 1 "Opacity"
//! float _SrcBlend 1
//! float _DstBlend 0
//! float _ZWrite 1
//! keyword _POLISHED above 0.5 _Specular
//! keyword _CLOSE_UP
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
//! pass blend=_SrcBlend,_DstBlend write=_ZWrite
#if SHADING == 0 && !defined(_POLISHED) && !defined(_CLOSE_UP)
#define PLAIN
#endif
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = CornerColour();
    colour = Zoned(colour, 1.0, _Color1);
    colour = Zoned(colour, 2.0, _Color2);
    colour = Zoned(colour, 3.0, _Color3);
    colour = Zoned(colour, 4.0, _Color4);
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
    outColour = LitPart(colour, _GhostAlpha, worldNormal, colour.a * _Smoothness * 2.0 * _Glossiness, 2.0 * _Specular);
#endif
    MakeWay();
}
#endif
