// Painted bodywork. The opacity of the paint's picture is its gloss. What has been scraped off shows the primer, and
// what was struck has left its own colour there. Colours of corners say how metal fares: red what gives way, green what is
// not yet worn, blue what does not sway, alpha what is not torn. The mask holds scrapes in red and holes in green.
//! texture _MainTex white stored "Paint"
//! texture _PrimerTex grey stored "Primer"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 1 range 0 1 "Gloss"
//! float _Specular 1 range 0 1 "Reflections"
//! vector _WindDirection 0 0 0 0 "Wind"
//! float _RattleAmt 0 range 0 1 "Rattle"
//! float _Percent 1 range 0 1 "Share that is there"
//! texture _ScrapeMaskRT black "What is scraped off"
//! texture _ScrapeDepositRT black stored "What came off others"
//! texture _PaintMask black "What is chosen"
//! texture _PaintMaskTex black "The paint that is shown there instead"
//! colour _PaintMaskColor 0.1 0.8 1 0.5 "Colour of the choice"
//! texture _ToggleTex0 black "What lies on the paint, and can be switched off. Colours are multiplied with opacity"
//! texture _ToggleTex1 black
//! texture _ToggleTex2 black
//! texture _ToggleTex3 black
//! vector _ToggleRect0 0 0 1 1 "Where it lies on the texture"
//! vector _ToggleRect1 0 0 1 1
//! vector _ToggleRect2 0 0 1 1
//! vector _ToggleRect3 0 0 1 1
//! float _ToggleOn0 0
//! float _ToggleOn1 0
//! float _ToggleOn2 0
//! float _ToggleOn3 0
//! float _ToggleCount 0 "How many of them there are"
//! texture _Noise noise
//! keyword _SCRAPEREVEAL OVERRIDE_TRANSITION _PAINTMASK _PAINTMASK_OVERLAY _TOGGLES
//! keyword _DAMAGED later
//! keyword _FINISHED unless 1 _Smoothness unless 1 _Specular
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
// As the player has chosen its finish: -1 is chalky, 0 as it came, 1 shows sky and ground like a wet road.
vec3 Finished(vec3 c, vec3 normal, float finish) {
    if (finish < 0.0) return mix(c, 0.035 + 0.75 * mix(c, vec3(dot(c, vec3(0.3, 0.59, 0.11))), 0.3), -finish);
    vec3 away = normalize(worldPoint - cameraPoint);
    float sky = smoothstep(-0.02, 0.06, reflect(away, normal).y), edge = 1.0 - max(dot(normal, -away), 0.0);
    vec3 shine = 0.01 + 0.35 * edge * edge * mix(vec3(0.12), c, 0.85);  // nearly of the paint's own colour, or roofs turn pale
    return c * (1.0 - 0.3 * finish * (1.0 - sky)) + finish * sky * shine;
}

#ifdef _TOGGLES
vec3 Overlaid(vec3 c, sampler2D overlay, vec4 place, float on) {
    vec2 at = (uv - place.xy) / place.zw;
    vec4 over = texture(overlay, at);
    return at == clamp(at, 0.0, 1.0) ? c * (1.0 - over.a * on) + over.rgb * on : c;
}
#endif
void main() {
    vec4 paint = texture(_MainTex, uv);
    paint.rgb = Stored(paint.rgb);
#ifdef _TOGGLES
    if (_ToggleCount > 0.0) paint.rgb = Overlaid(paint.rgb, _ToggleTex0, _ToggleRect0, _ToggleOn0);
    if (_ToggleCount > 1.0) paint.rgb = Overlaid(paint.rgb, _ToggleTex1, _ToggleRect1, _ToggleOn1);
    if (_ToggleCount > 2.0) paint.rgb = Overlaid(paint.rgb, _ToggleTex2, _ToggleRect2, _ToggleOn2);
    if (_ToggleCount > 3.0) paint.rgb = Overlaid(paint.rgb, _ToggleTex3, _ToggleRect3, _ToggleOn3);
#endif
#ifdef _PAINTMASK_OVERLAY
    paint = mix(paint, texture(_PaintMaskTex, uv), texture(_PaintMask, uv).r);  // a paint, too: its opacity is gloss
#endif
    vec3 c = paint.rgb * _Color.rgb;
    float gloss = paint.a * _Smoothness * (1.0 - 0.6 * worn);
    vec3 normal = normalize(worldNormal);
#ifdef _DAMAGED
    // Bruised metal has creases, too fine for the mesh. Paint is dull there, and bursts along their ridges.
    float crease = abs(textureLod(_Noise, uv * vec2(1.3, 2.1), 2.0).r - 0.5);
    float seen = worn * worn * smoothstep(0.09, 0.02, length(fwidth(worldPoint)));  // from afar they would glitter
    vec3 even = normal;
    normal = Bump(normal, -0.2 * seen * crease);
#if SHADING == 0
    c *= 1.0 + 1.3 * dot(normal - even, sunDirection);
#endif
    c *= 1.0 - worn * mix(0.7, 0.3, smoothstep(0.0, 0.14, crease));
#ifdef _SCRAPEREVEAL
    vec2 mask = texture(_ScrapeMaskRT, uv).rg;
    float burst = smoothstep(0.03, 0.0, crease) * seen * smoothstep(0.0, 0.8, sin(uv.x * 90.0) * sin(uv.y * 70.0)) * 0.7;
    float bare = max(max(mask.r, burst), max(smoothstep(0.02, 0.3, mask.g), smoothstep(0.45, 0.8, torn + crease)));
    vec4 left = texture(_ScrapeDepositRT, uv);
    left.rgb = Stored(left.rgb);
    vec3 below = mix(Stored(texture(_PrimerTex, uv).rgb), vec3(0.62, 0.61, 0.6), smoothstep(0.3, 0.8, bare));  // then bare metal
    if (mask.g > 0.5) discard;
    c = mix(mix(c, below, bare), left.rgb, left.a);
    gloss *= 1.0 - 0.7 * max(bare, left.a);
#endif  // _SCRAPEREVEAL
#endif  // _DAMAGED
#ifdef _PAINTMASK
    float chosen = texture(_PaintMask, uv).r;
    c = mix(c, _PaintMaskColor.rgb, chosen * _PaintMaskColor.a * (0.75 + 0.25 * sin(time * 5.0)));
#endif
#ifdef OVERRIDE_TRANSITION
    if (fract(sin(dot(floor(gl_FragCoord.xy), vec2(12.99, 78.23))) * 43758.5) >= _Percent) discard;
#endif
#ifdef _FINISHED
    float finish = clamp(_Smoothness * min(_Specular, 1.0), 0.0, 2.0) - 1.0;
    if (finish != 0.0) c = Finished(c, normal, finish);
    outColour = LitFinish(vec4(c, 1.0), normal, gloss, _Specular);
#else
    outColour = Lit(vec4(c, 1.0), normal, min(gloss, 1.0));
#endif
    MakeWay();
}
#endif
