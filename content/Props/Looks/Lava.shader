// Molten rock: a crust that drifts and breaks open. It lies in the world, whatever its size.
//! texture _Noise noise
//! float _ZFightOffset 0 range 0 3
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    vec2 at = worldPoint.xz * 0.022;
    float swell = texture(_Noise, at * 0.6 + time * 0.004).r;
    float crust = texture(_Noise, at * 1.7 + swell * 0.25 - time * 0.006).r;
    float heat = smoothstep(0.11, 0.0, abs(crust - 0.5)) * (0.35 + 1.2 * swell * swell) + smoothstep(0.55, 0.8, swell) * 0.6;
    vec3 glow = vec3(2.4, 0.22, 0.01) * heat + vec3(1.0, 0.75, 0.06) * pow(heat, 4.0);
    outColour = vec4(Tone(Fog(vec3(0.05, 0.018, 0.012) * (0.4 + crust) + glow, worldPoint)), 1.0);
}
#endif
