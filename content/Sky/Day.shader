// A sky with clouds, round the sun of the scene. After dark that sun is the arena's floodlight, and the sky has a glow of
// its own where the real one went down.
//! colour _Zenith 0.25 0.46 0.78 1 "Above"
//! colour _Horizon 0.74 0.84 0.94 1 "At the horizon"
//! colour _Glow 1 0.81 0.584 1 "Round the sun"
//! vector _Sunset 0 0 0 0 "Where the sun went down, and how strong its glow is; 0: it is up"
//! colour _CloudLight 1 0.98 0.95 1 "Clouds in the light"
//! colour _CloudShade 0.66 0.71 0.80 1 "Clouds in their shade"
//! float _Clouds 1 range 0 2 "Clouds"
//! float _Stars 0 range 0 1 "Stars"
//! colour _SkyTint 1 1 1 1 "With _SKYGRADED_ON, as the next five: what a level's maker does to it"
//! float _Exposure 1 range 0 3
//! float _Saturation 1 range 0 2
//! float _HueShift 0 range 0 1 "With _SKYHUE_ON: of the way round the colours"
//! float _Rotation 0 range 0 360 "Of clouds and stars"
//! float _SkyScale 1 range 0.5 2 "Of the clouds"
//! float _Roof 0 range 0 1 "Not for the sky itself: what is shiny mirrors a hall with lamps in its place"
//! keyword _SKYGRADED_ON
//! keyword _SKYHUE_ON
//! keyword _STARRY above 0 _Stars
//! texture _Noise noise
//! tag queue 1000
//! pass cull=off test=lessequal write=off
#ifdef VERTEX
void main() { PlaceFar(aPoint); }
#else
// Points of light, most of them faint. None is smaller than a pixel, or it would flicker when the camera turns:
// in a small picture, they are fainter instead.
float Star(vec3 d) {
    vec3 at = d * 130.0, cell = floor(at);
    float chance = fract(sin(dot(cell, vec3(12.99, 78.23, 37.72))) * 437.585);
    float bright = smoothstep(0.86, 1.0, chance), wanted = 0.06 + 0.1 * bright;
    float size = max(wanted, 0.6 * length(fwidth(d)) * 130.0);
    return smoothstep(size, 0.3 * size, distance(at, cell + 0.5)) * bright * bright * wanted / size;
}

// The noise, which is 256 pixels wide, by a cubic spline from four looks at it. Stretched over the sky, straight lines between
// its pixels show as a grid.
float Cloud(vec2 at) {
    vec2 p = at * 256.0 - 0.5, cell = floor(p), f = p - cell, f2 = f * f, f3 = f2 * f;
    vec2 w0 = (1.0 - f) * (1.0 - f) * (1.0 - f), w1 = 4.0 - 6.0 * f2 + 3.0 * f3, w3 = f3, low = w0 + w1, high = 6.0 - low;
    vec2 a = (cell - 0.5 + w1 / low) / 256.0, b = (cell + 1.5 + w3 / high) / 256.0;
    low /= 6.0, high /= 6.0;
    return mix(mix(textureLod(_Noise, b, 0.0).r, textureLod(_Noise, vec2(a.x, b.y), 0.0).r, low.x),
               mix(textureLod(_Noise, vec2(b.x, a.y), 0.0).r, textureLod(_Noise, a, 0.0).r, low.x), low.y);
}

#ifdef FOR_REFLECTIONS
// Polished things need something dark to mirror, or they look like white plastic. So there is what a driver has around them:
// stands below the sky, ground that lies in the sun but for the truck's own shadow, and after dark the floodlights.
vec3 Arena(vec3 d, vec3 sky) {
    float around = atan(d.x, d.z);
    float rim = 0.13 + 0.035 * sin(around * 3.0) + 0.02 * sin(around * 7.0);
    vec3 stands = sideShade * mix(0.05, 0.16, smoothstep(0.0, rim, d.y));
    vec3 ground = (groundShade + sunColour * max(sunDirection.y, 0.0)) * vec3(0.12, 0.09, 0.07);
    ground *= mix(1.0, 0.25, smoothstep(-0.35, -0.8, d.y));
    vec3 c = mix(mix(ground, stands, smoothstep(-0.05, 0.0, d.y)), sky, smoothstep(rim - 0.02, rim + 0.02, d.y));
    if (_Sunset.w > 0.0) {
        vec2 tower = vec2(abs(abs(fract(around * 0.6366) - 0.5)), d.y - 0.5);  // four of them
        c += 2.0 * smoothstep(0.14, 0.08, length(tower * vec2(1.0, 0.8)));
    }
    return c;
}

vec3 Hall(vec3 d) {
    // Dark shelves and lit stretches of wall take turns, and the floor before them does so, too: upright tubes get streaks.
    float lit = mix(0.2, 1.0, smoothstep(-0.25, 0.25, sin(atan(d.x, d.z) * 5.0) + 0.3 * d.y));
    vec3 wall = sideShade * lit * mix(0.6, 0.15, smoothstep(0.0, 0.4, d.y));
    vec3 floor_ = (groundShade + 0.5 * sunColour) * 0.13 * mix(mix(lit, 1.0, 0.3), 0.4, smoothstep(-0.2, -0.8, d.y));
    vec2 roof = d.xz / max(d.y, 0.05);
    float lamp = smoothstep(0.16, 0.1, abs(fract(roof.y * 0.7) - 0.5)) * smoothstep(3.0, 2.6, abs(roof.x)) * smoothstep(3.0, 2.6, abs(roof.y));
    vec3 c = mix(floor_, wall, smoothstep(-0.06, 0.0, d.y));
    return mix(c, vec3(0.03), smoothstep(0.3, 0.36, d.y)) + 1.9 * lamp * smoothstep(0.3, 0.36, d.y);
}
#endif

void main() {
    vec3 d = normalize(worldPoint - cameraPoint);
#ifdef FOR_REFLECTIONS
    vec3 way = d;
#endif
    bool set = _Sunset.w > 0.0;
    float y = max(d.y, 0.0), low = 1.0 / (1.0 + 6.0 * y + 14.0 * y * y);
    float s = set ? 0.5 + 0.5 * dot(d, _Sunset.xyz) : max(dot(d, sunDirection), 0.0);
    float s2 = s * s, s6 = s2 * s2 * s2, s12 = s6 * s6;
    vec3 glow = _Glow.rgb * (set ? _Sunset.w * s2 * low : 0.25 * s6 * (1.0 - y) + 0.3 * s12 * s12 * s12);
    vec3 c = mix(_Zenith.rgb, _Horizon.rgb, low) + glow;
#ifdef _SKYGRADED_ON
    float turnCos = cos(radians(_Rotation)), turnSin = sin(radians(_Rotation));
    d.xz = mat2(turnCos, turnSin, -turnSin, turnCos) * d.xz / _SkyScale;
#endif
#ifdef _STARRY
    c += _Stars * Star(d) * (1.0 - low);
#endif

    vec2 at = d.xz / (y + 0.16) * 0.05 + time * 0.0006;
#if SHADING == 0
    float n = Cloud(at) * 0.68 + textureLod(_Noise, at * 3.1 + 0.3, 0.0).r * 0.32;
#else
    float n = Cloud(at) * 0.68 + Cloud(at * 3.1 + 0.3) * 0.32 + (texture(_Noise, at * 8.3).r - 0.5) * 0.12;
#endif
    n += (_Clouds - 1.0) * 0.2;
    vec3 cloud = mix(1.3 * _CloudLight.rgb, _CloudShade.rgb, smoothstep(0.56, 0.8, n)) + glow;
    c = mix(c, cloud, 0.9 * smoothstep(0.52, 0.64, n) * smoothstep(0.01, 0.14, y));
#ifdef _SKYHUE_ON
    vec3 grey = vec3(dot(c, vec3(0.3333)));
    c = grey + (c - grey) * cos(6.2832 * _HueShift) + cross(vec3(0.57735), c) * sin(6.2832 * _HueShift);
#endif
#ifdef _SKYGRADED_ON
    c = max(mix(vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), c, _Saturation), 0.0) * _SkyTint.rgb * _Exposure;
#endif
#ifndef FOR_REFLECTIONS
    // The disc is three degrees wide. What it outshines round it is white, or it would look like a ball before the sky.
    if (!set) c += vec3(14.0, 12.0, 9.0) * smoothstep(0.9995, 0.9999, s) + vec3(5.0, 4.7, 4.2) * exp((s - 1.0) * 1000.0) +
                   vec3(0.34, 0.33, 0.3) * exp((s - 1.0) * 90.0);
#endif
#ifdef FOR_REFLECTIONS
    outColour = vec4(Tone(_Roof > 0.0 ? Hall(way) : Arena(way, c)), 1.0);
#else
    outColour = vec4(Tone(mix(fogColour, c, smoothstep(-0.02, 0.05, d.y))), 1.0);
#endif
}
#endif
