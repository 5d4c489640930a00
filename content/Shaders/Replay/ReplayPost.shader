// The last step of a replay's picture: screen effects, the colour look, and graphics over both. Strengths are 0 to 1.
//! texture _MainTex black
//! texture _OverlayTex black
//! texture _GlowTex black
//! texture _BloomTex black
//! texture _FlareTex black
//! vector _Warp 1 0 0 0 "Scale, -, offset"
//! vector _FxA 0 0 0 0 "Colour fringes, radial blur, speed lines, glitch"
//! vector _FxB 0 0 0 0 "Tape, scan lines, pixels, fisheye"
//! vector _FxC 0 0 0 0 "Mirror, glow, heat haze, light leak"
//! vector _FxD 0 0 0 0 "Black and white, sepia, invert, posterize"
//! vector _FxE 0 0 0 0 "Flash, height of bars, vignette, grain"
//! vector _FxF 0 0 0 0 "Bloom, dirt, flare, crack"
//! vector _Crack 0.5 0.5 0 0 "Centre, seed"
//! vector _Clock 0 0 0 0 "Seconds, number of the grain"
//! vector _Flags 0 0 0 0 "Graded, with graphics, comic"
//! vector _Quality 8 0 0 0 "Samples"
//! vector _ColorMul 1 1 1 1
//! vector _GradeA 1 1 1 0 "Contrast, saturation, gamma, bleach"
//! vector _GradeB 0 0 0 0 "Fade"
//! vector _Shadows 0 0 0 0
//! vector _Highlights 0 0 0 0
//! float _BlurOffset 0.5
// Most frames have only graphics, and software drawing pays for each line of a shader, taken or not.
//! keyword EFFECTS
//! keyword FINISH
//! pass cull=off test=off write=off screen name=Composite
//! pass cull=off test=off write=off screen name=GlowPrefilter
//! pass cull=off test=off write=off screen name=GlowBlur
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;

vec2 shape;  // of the picture, in heights

vec3 Picture(vec2 at) { return textureLod(_MainTex, at, 0.0).rgb; }
float Luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }
float Dice(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }
vec3 Screened(vec3 c, vec3 light) { return 1.0 - (1.0 - c) * (1.0 - min(light, 1.0)); }

vec3 Corners(float pixels) {
    vec2 off = pixels / vec2(textureSize(_MainTex, 0));
    return (Picture(uv + off) + Picture(uv - off) + Picture(uv + vec2(off.x, -off.y)) + Picture(uv - vec2(off.x, -off.y))) / 4.0;
}

// ---- Effects

// Where the picture is read.
vec2 Warped() {
    vec2 off = (uv - 0.5) * _Warp.x + _Warp.zw;
    off *= mix(1.0, 0.6 + 0.4 * dot(off * shape, off * shape) / dot(shape, shape) * 4.0, _FxB.w);
    off.x = mix(off.x, -abs(off.x), step(0.5 - 0.5 * _FxC.x, abs(off.x)) * step(0.001, _FxC.x));
    if (_FxC.z > 0.0) off += _FxC.z * 0.004 * sin(vec2(uv.y * 60.0 - _Clock.x * 9.0, uv.x * 45.0 + _Clock.x * 6.0) + 2.0 * sin(uv.yx * 17.0));
    if (_FxA.w > 0.0) {
        float band = Dice(vec2(floor(uv.y * 22.0), mod(floor(_Clock.x * 12.0), 97.0)));
        off.x += (fract(band * 9.0) - 0.5) * 0.16 * step(1.0 - 0.35 * _FxA.w, band);
    }
    if (_FxB.x > 0.0) off.x += _FxB.x * (Dice(vec2(floor(uv.y * 240.0), mod(_Clock.y, 61.0))) - 0.5) * (0.002 + 0.03 * smoothstep(0.04, 0.0, abs(uv.y - fract(_Clock.x * 0.2))));
    if (_FxB.z > 0.0) off = (floor(off * shape / (0.025 * _FxB.z)) + 0.5) * (0.025 * _FxB.z) / shape;
    return off + 0.5;
}

vec3 Seen(vec2 at) {
    vec3 c = Picture(at);
    if (_FxA.y > 0.0) {
        for (float i = 1.0; i < _Quality.x; i++) c += Picture(mix(at, vec2(0.5), 0.12 * _FxA.y * i / _Quality.x));
        c /= _Quality.x;
    }
    if (_FxA.x + _FxA.w + _FxB.x > 0.0) {
        vec2 fringe = (at - 0.5) * 0.025 * _FxA.x + vec2(0.008 * _FxA.w + 0.003 * _FxB.x, 0.0);
        c.rb += vec2(Picture(at + fringe).r, Picture(at - fringe).b) - Picture(at).rb;
    }
    return c;
}

float Dirt() {
    vec2 at = mat2(6.0, 3.5, -3.5, 6.0) * (uv * shape) + 0.6 * sin(uv.yx * 13.0), cell = floor(at);
    float blot = smoothstep(0.35, 0.2, distance(fract(at), 0.35 + 0.3 * vec2(Dice(cell), Dice(cell + 5.0))) / (0.4 + 0.6 * Dice(cell + 9.0)));
    return 0.15 + blot * pow(Dice(cell + 2.0), 3.0);
}

vec3 WithLight(vec3 c, vec2 at) {
    if (_FxC.y > 0.0) c = Screened(c, textureLod(_GlowTex, at, 0.0).rgb * _FxC.y);
    if (_FxF.x + _FxF.y > 0.0) c = Screened(c, textureLod(_BloomTex, at, 0.0).rgb * (_FxF.x + 2.5 * _FxF.y * Dirt()));
    if (_FxF.z > 0.0) c = Screened(c, textureLod(_FlareTex, at, 0.0).rgb * _FxF.z);
    if (_FxC.w > 0.0) c = Screened(c, vec3(1.0, 0.45, 0.15) * _FxC.w * smoothstep(0.85, 0.0, distance(uv, vec2(0.1 + 0.2 * sin(_Clock.x * 0.9), 0.7 + 0.2 * cos(_Clock.x * 0.6)))));
    return c;
}

float SpeedLines() {
    vec2 off = (uv - 0.5) * shape;
    float turn = atan(off.y, off.x) * 30.0, line = Dice(vec2(floor(turn), mod(floor(_Clock.x * 15.0), 53.0)));
    return step(0.7, line) * smoothstep(0.3, 0.1, abs(fract(turn) - 0.5)) * smoothstep(0.25 + 0.3 * fract(line * 7.0), 0.95, length(off));
}

// Rays from a centre, and rings between them: how much of a crack is here, and how the piece of glass bends the picture.
vec3 Cracked() {
    vec2 off = (uv - _Crack.xy) * shape;
    float far = length(off), turn = atan(off.y, off.x) / 6.2831853 * 13.0;
    turn += 0.3 * sin(turn * 1.4499658 + _Crack.z) + 0.12 * abs(fract(far * 7.0 + _Crack.z) - 0.5);
    float wedge = mod(floor(turn), 13.0), across = fract(turn) - 0.5;
    float ring = sqrt(far * (1.0 - 0.1 * across * across)) * 7.0 + Dice(vec2(wedge, _Crack.z));
    float rays = smoothstep(0.003, 0.0005, (0.5 - abs(across)) * far * 0.48) * smoothstep(1.1, 0.3, far);
    float rings = smoothstep(0.003, 0.0005, abs(fract(ring + 0.5) - 0.5) * sqrt(far) / 3.5) * smoothstep(0.45, 0.15, far);
    vec2 piece = vec2(wedge, floor(ring));
    return vec3((vec2(Dice(piece), Dice(piece + 4.0)) - 0.5) * 0.02 * smoothstep(0.7, 0.0, far), max(max(rays, rings), smoothstep(0.03, 0.0, far)));
}

vec3 WithEffects() {
    vec3 crack = vec3(0.0);
    if (_FxF.w > 0.0) crack = Cracked() * _FxF.w;
    vec2 at = Warped() + crack.xy;
    vec3 c = mix(WithLight(Seen(at), at), vec3(1.0), 0.75 * crack.z);
    if (_FxA.z > 0.0) c = mix(c, vec3(1.0), SpeedLines() * min(1.4 * _FxA.z, 0.9));
    if (_FxB.x + _FxB.y > 0.0) c *= 1.0 - max(0.15 * _FxB.x, 0.35 * _FxB.y) * step(1.0, mod(gl_FragCoord.y / max(floor(float(textureSize(_MainTex, 0).y) / 360.0), 1.0), 2.0));
    return c;
}

// ---- Colour

vec3 Posterized(vec3 c, float steps) { return floor(c * steps + 0.5) / steps; }

vec3 Graded(vec3 c) {
    c = clamp(c * pow(max(_ColorMul.rgb, 0.0), vec3(1.0 / 2.2)), 0.0, 1.0);
    float luma = Luma(c);
    c = mix(c, luma < 0.5 ? 2.0 * c * luma : 1.0 - 2.0 * (1.0 - c) * (1.0 - luma), _GradeA.w);
    c = (mix(vec3(Luma(c)), c, _GradeA.y) - 0.5) * _GradeA.x + 0.5 + mix(_Shadows.rgb, _Highlights.rgb, luma);
    c = mix(pow(clamp(c, 0.0, 1.0), vec3(_GradeA.z)), vec3(1.0), _GradeB.x);
    if (_Flags.z > 0.0) c = mix(c, Posterized(c, 5.0) * smoothstep(0.09, 0.04, abs(Luma(Corners(1.5) - Picture(uv)))), _Flags.z);
    return c;
}

vec3 Finished(vec3 c) {
    if (_Flags.x > 0.0) c = Graded(c);
    c = mix(c, vec3(Luma(c)), _FxD.x);
    c = mix(c, Luma(c) * vec3(1.2, 0.98, 0.72), _FxD.y);
    c = mix(c, 1.0 - c, _FxD.z);
    c = mix(c, Posterized(c, 4.0), _FxD.w);
    c *= 1.0 - _FxE.z * smoothstep(0.25, 0.8, distance(uv, vec2(0.5)));
    if (_FxE.w > 0.0) c += (Dice(uv + fract(_Clock.y * 0.618)) - 0.5) * 0.25 * _FxE.w;
    return mix(clamp(c, 0.0, 1.0), vec3(1.0), _FxE.x) * step(abs(uv.y - 0.5), 0.5 - _FxE.y);
}

vec3 Composite() {
#ifdef EFFECTS
    vec3 c = WithEffects();
#else
    vec3 c = Picture(uv);
#endif
#ifdef FINISH
    c = Finished(c);
#endif
    vec4 graphics = textureLod(_OverlayTex, uv, 0.0) * _Flags.y;
    return c * (1.0 - graphics.a) + graphics.rgb;
}

void main() {
    vec2 pixels = vec2(textureSize(_MainTex, 0));
    shape = pixels / pixels.y;
#if PASS == 0
    outColour = vec4(Composite(), 1.0);
#elif PASS == 1
    vec3 c = Corners(1.0);
    outColour = vec4(c * smoothstep(0.2, 0.9, Luma(c)), 1.0);
#else
    outColour = vec4(Corners(_BlurOffset), 1.0);
#endif
}
#endif
