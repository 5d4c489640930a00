// Water that fills a gap. Its picture gives the colour, and drifts.
//! texture _MainTex white "Colour"
//! texture _Noise noise
//! tag RenderType Transparent queue 2900
//! pass blend=alpha write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    vec2 at = worldPoint.xz * 0.08;
    vec2 ripple = vec2(texture(_Noise, at + time * 0.02).r, texture(_Noise, at.yx - time * 0.017).r) - 0.5;
    vec3 normal = normalize(worldNormal + vec3(ripple.x, 0.0, ripple.y) * 0.3);
    float across = 1.0 - max(dot(normal, normalize(cameraPoint - worldPoint)), 0.0), mirror = across * across * across;
    Surface s = Plain(vec4(texture(_MainTex, at + ripple * 0.1).rgb, mix(0.78, 1.0, mirror)), normal, 0.97);
#if SHADING < 2
    s.glow = skyShade * mirror * 1.5;
#endif
    outColour = Lit(s);
}
#endif
