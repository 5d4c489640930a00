// Painted bodywork. The opacity of the paint's picture is its gloss. What has been scraped off shows the primer, and
// what was struck has left its own colour there. Colours of corners say how metal fares: red what gives way, green what is
// not yet worn.
//! texture _MainTex white "Paint"
//! texture _PrimerTex grey "Primer"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _Specular 1 range 0 1 "Reflections"
//! vector _WindDirection 0 0 0 0 "Wind"
//! float _RattleAmt 0 range 0 1 "Rattle"
//! float _Percent 1 range 0 1 "Share that is there"
//! texture _ScrapeMaskRT black "What is scraped off"
//! texture _ScrapeDepositRT black "What came off others"
//! texture _PaintMask black "What is chosen"
//! texture _PaintMaskTex black "What is laid over it"
//! colour _PaintMaskColor 0.1 0.8 1 0.5 "Colour of the choice"
//! keyword _SCRAPEREVEAL OVERRIDE_TRANSITION _PAINTMASK _PAINTMASK_OVERLAY
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec2 uv;
out float worn;
void main() {
    worn = 1.0 - aColour.g;
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    vec3 point = ToWorld(aPoint);
    if (_RattleAmt > 0.0) point += 0.012 * _RattleAmt * aColour.r * sin(time * 90.0 + aPoint.zxy * 7.0);
    PlaceInWorld(point, NormalToWorld(aNormal));
}
#else
in vec2 uv;
in float worn;
void main() {
    vec4 paint = texture(_MainTex, uv);
    vec3 c = paint.rgb * _Color.rgb;
    float gloss = paint.a * _Smoothness * (1.0 - 0.6 * worn);
    // Bruised paint is dull, and cracks along the grain of what lies below it.
    float grain = smoothstep(0.35, 0.55, texture(_PrimerTex, uv * 5.0).g);
    c *= 1.0 - worn * mix(0.65, 0.25, grain);
#ifdef _SCRAPEREVEAL
    float bare = texture(_ScrapeMaskRT, uv).r;
    vec4 left = texture(_ScrapeDepositRT, uv);
    vec3 below = mix(texture(_PrimerTex, uv).rgb, vec3(0.8, 0.78, 0.75), smoothstep(0.3, 0.8, bare));  // then bare metal
    c = mix(mix(c, below, bare), left.rgb, left.a);
    gloss *= 1.0 - 0.7 * max(bare, left.a);
#endif
#ifdef _PAINTMASK
    float chosen = texture(_PaintMask, uv).r;
    c = mix(c, _PaintMaskColor.rgb, chosen * _PaintMaskColor.a * (0.75 + 0.25 * sin(time * 5.0)));
#endif
#ifdef _PAINTMASK_OVERLAY
    vec4 over = texture(_PaintMaskTex, uv);
    c = mix(c, over.rgb, over.a * texture(_PaintMask, uv).r);
#endif
#ifdef OVERRIDE_TRANSITION
    if (fract(sin(dot(floor(gl_FragCoord.xy), vec2(12.99, 78.23))) * 43758.5) >= _Percent) discard;
#endif
    outColour = Lit(vec4(c, 1.0), worldNormal, gloss * _Specular);
}
#endif
