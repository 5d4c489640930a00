// Spectators: strips of people, one above the other, of which two are shown at a time while one turns into the other.
//! texture _MainTex white "Strips, ten of them"
//! float _Frame1 0 range 0 9 "First strip"
//! float _Frame2 0 range 0 9 "Second strip"
//! float _Frame1Percent 1 range 0 1 "Share of the first"
//! float _Frame2Percent 0 range 0 1 "Share of the second"
//! tag RenderType TransparentCutout queue 2450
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
    vec4 one = texture(_MainTex, uv + vec2(0.0, _Frame1 * 0.1)), two = texture(_MainTex, uv + vec2(0.0, _Frame2 * 0.1));
    vec4 c = _Frame1Percent >= _Frame2Percent ? one : two;
    if (c.a < 0.5) discard;
    outColour = Lit(vec4(c.rgb, 1.0), worldNormal, 0.0);
}
#endif
