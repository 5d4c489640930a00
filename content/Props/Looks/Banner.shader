// The banner of a grandstand: a picture, or a field of lamps through which a text runs.
//! texture _MainTex white "Picture"
//! texture _MsgTex black "The code of each letter, in 64 pixels"
//! texture _FontAtlas black "37 letters in a row"
//! colour _TintColor 1 1 1 1 "Tint"
//! colour _TextColor 1 0.55 0.05 1 "Lamps"
//! float _TextMode 0
//! float _ScrollSpeed 2 "Letters a second"
//! float _CharCount 0
//! float _VisibleChars 16
//! float _GapCells 4 "Blanks before the text comes again"
//! float _DotCols 8
//! float _DotRows 11
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    if (_TextMode < 0.5) {
        outColour = Lit(vec4(texture(_MainTex, vec2(uv.x * 2.0, uv.y)).rgb * _TintColor.rgb * 0.7, 1.0), worldNormal, 0.2);
        return;
    }
    vec2 lamps = uv * vec2(_VisibleChars * _DotCols, _DotRows);
    float along = mod((floor(lamps.x) + floor(time * _ScrollSpeed * _DotCols) + 0.5) / _DotCols, _CharCount + _GapCells);
    float code = along < _CharCount ? round(texelFetch(_MsgTex, ivec2(along, 0), 0).r * 255.0) : 36.0;
    float lit = step(0.4, textureLod(_FontAtlas, vec2((code + fract(along)) / 37.0, (floor(lamps.y) + 0.5) / _DotRows), 0.0).r);
    float lamp = mix(smoothstep(0.5, 0.35, length(fract(lamps) - 0.5)), 0.7, min(fwidth(lamps.y) * 2.0, 1.0));
    outColour = vec4(Tone(Fog(vec3(0.004) + _TextColor.rgb * lamp * (0.015 + 2.5 * lit), worldPoint)), 1.0);
}
#endif
