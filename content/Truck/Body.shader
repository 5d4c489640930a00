// Painted bodywork. The opacity of the paint's picture is its gloss. What has been scraped off shows the primer, and
// what was struck has left its own colour there. Colours of corners say how metal fares: red what gives way, green what is
// not yet worn, blue what does not sway, alpha what is not torn. The mask holds scrapes in red and holes in green.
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
//! texture _Noise noise
//! keyword _SCRAPEREVEAL OVERRIDE_TRANSITION _PAINTMASK _PAINTMASK_OVERLAY
//! tag RenderType Opaque queue 2000
//! tag Corners Shape
#ifdef VERTEX
out vec2 uv;
out float worn;
out float torn;
void main() {
    worn = 1.0 - aColour.g;
    torn = 1.0 - aColour.a;
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    vec3 point = ToWorld(aPoint + _WindDirection.xyz * (1.0 - aColour.b));
    if (_RattleAmt > 0.0) point += 0.012 * _RattleAmt * aColour.r * worn * sin(time * 90.0 + aPoint.zxy * 7.0);
    PlaceInWorld(point, NormalToWorld(aNormal));
}
#else
in vec2 uv;
in float worn;
in float torn;
void main() {
    vec4 paint = texture(_MainTex, uv);
    vec3 c = paint.rgb * _Color.rgb;
    float gloss = paint.a * _Smoothness * (1.0 - 0.6 * worn);
    // Bruised metal has creases, too fine for the mesh. Paint is dull there, and bursts along their ridges.
    vec3 normal = normalize(worldNormal);
    float crease = abs(textureLod(_Noise, uv * vec2(1.3, 2.1), 2.0).r - 0.5);
    float seen = worn * worn * smoothstep(0.09, 0.02, length(fwidth(worldPoint)));  // from afar they would glitter
    vec3 creased = Bump(normal, -0.2 * seen * crease);
#if SHADING == 0
    c *= 1.0 + 1.3 * dot(creased - normal, sunDirection);
#endif
    c *= 1.0 - worn * mix(0.7, 0.3, smoothstep(0.0, 0.14, crease));
#ifdef _SCRAPEREVEAL
    vec2 mask = texture(_ScrapeMaskRT, uv).rg;
    float burst = smoothstep(0.03, 0.0, crease) * seen * smoothstep(0.0, 0.8, sin(uv.x * 90.0) * sin(uv.y * 70.0)) * 0.7;
    float bare = max(max(mask.r, burst), max(smoothstep(0.02, 0.3, mask.g), smoothstep(0.45, 0.8, torn + crease)));
    vec4 left = texture(_ScrapeDepositRT, uv);
    vec3 below = mix(texture(_PrimerTex, uv).rgb, vec3(0.62, 0.61, 0.6), smoothstep(0.3, 0.8, bare));  // then bare metal
    if (mask.g > 0.5) discard;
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
    outColour = LitFinish(vec4(c, 1.0), creased, gloss, _Specular);
}
#endif
