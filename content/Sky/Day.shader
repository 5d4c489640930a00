// A clear sky with clouds, round the sun of the scene.
//! colour _Zenith 0.349 0.537 0.811 1 "Above"
//! colour _Horizon 0.809 0.875 0.954 1 "At the horizon"
//! colour _Glow 1 0.81 0.584 1 "Round the sun"
//! float _Clouds 1 range 0 2 "Clouds"
//! float _Brightness 1 range 0 2 "Brightness"
//! texture _Noise noise
//! tag queue 1000
//! pass cull=off test=lessequal write=off
#ifdef VERTEX
void main() { PlaceFar(aPoint); }
#else
void main() {
    vec3 d = normalize(worldPoint - cameraPoint);
    float y = max(d.y, 0.0), s = max(dot(d, sunDirection), 0.0);
    float s2 = s * s, s6 = s2 * s2 * s2, s12 = s6 * s6, s48 = s12 * s12 * s12 * s12;
    vec3 c = mix(_Horizon.rgb, _Zenith.rgb, pow(y, 0.48)) + _Glow.rgb * (0.30 * s6 * (1.0 - y) + 0.22 * s48);
    c *= 1.15;
#if SHADING > 0
    if (d.y > 0.01 && _Clouds > 0.0) {
        vec2 at = d.xz / (d.y + 0.12) * 0.055 + time * 0.0006;
        float n = texture(_Noise, at).r * 0.62 + texture(_Noise, at * 2.7 + 0.3).r * 0.28 + texture(_Noise, at * 7.1).r * 0.10;
        float cover = smoothstep(0.50, 0.72, n + (_Clouds - 1.0) * 0.2) * smoothstep(0.01, 0.16, d.y);
        float lit = 1.0 - 0.55 * smoothstep(0.55, 0.9, n);
        vec3 cloud = mix(vec3(0.62, 0.68, 0.78), vec3(1.35, 1.28, 1.18), lit) + vec3(1.0, 0.7, 0.4) * pow(s, 10.0) * 0.6;
        c = mix(c, cloud, cover * 0.85);
    }
#endif
#ifndef FOR_REFLECTIONS
    c += vec3(14.0, 12.0, 9.0) * smoothstep(0.99955, 0.99985, s);
#endif
    c = mix(fogColour, c, smoothstep(-0.02, 0.06, d.y));
    outColour = vec4(Tone(c * _Brightness), 1.0);
}
#endif
