// Cloth with a picture that reads the right way round from both sides. The mask cuts its outline.
//! texture _MainTex black "Picture"
//! texture _MaskTex white "Where there is cloth"
//! colour _BackgroundColor 1 1 1 1
//! colour _Color 1 1 1 1 "Tint of the picture"
//! float _Flip 0 "Not 0: the picture is mirrored"
//! vector _FrontUVRect 0 0 1 1 "The part of the picture for each side"
//! vector _BackUVRect 0 0 1 1
//! float _MirrorBack 0 "Not 0: the part for the back is drawn as it is seen from there"
//! float _AIFlagMode 0 "Not 0: the picture was designed, and has its own outline"
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    bool turned = !gl_FrontFacing && (_AIFlagMode == 0.0 || _MirrorBack > 0.0);
    vec2 at = vec2(turned != (_Flip > 0.0) ? 1.0 - uv.x : uv.x, uv.y) * _MainTex_ST.xy + _MainTex_ST.zw;
    vec4 part = gl_FrontFacing ? _FrontUVRect : _BackUVRect;
    vec4 picture = texture(_MainTex, part.xy + clamp(at, 0.005, 0.995) * part.zw);
    if (texture(_MaskTex, uv).r < 0.5 || (_AIFlagMode > 0.0 && picture.a < 0.5)) discard;
    vec3 colour = mix(_BackgroundColor.rgb, picture.rgb * _Color.rgb, picture.a);
    Surface cloth = Plain(vec4(colour, 1.0), gl_FrontFacing ? worldNormal : -worldNormal, 0.1);
    cloth.glow = colour * 0.15 * Daylight();  // light comes through it
    outColour = Lit(cloth);
    MakeWay();
}
#endif
