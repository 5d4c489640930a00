// What the glass of a replay's camera does: blurs, and the spill of bright light. Radii are shares of the picture's height.
//! texture _MainTex black
//! texture _BloomHigh black
//! vector _Lens 0 0 0 0 "Radius, aperture, metres in focus, tilt"
//! vector _Taps 12 6 0 0 "Samples of a disc, and of a streak"
//! vector _Motion 1 1 0 0 "Half the view at one metre, shutter, longest streak"
//! vector _Planes 0.3 800 0 0 "Near, far"
//! matrix _PrevFromView
//! pass cull=off test=off write=off screen name=DepthOfField
//! pass cull=off test=off write=off screen name=TiltShift
//! pass cull=off test=off write=off screen name=MotionBlur
//! pass cull=off test=off write=off screen name=BloomPrefilter
//! pass cull=off test=off write=off screen name=BloomDown4
//! pass cull=off test=off write=off screen name=BloomDown13
//! pass cull=off test=off write=off screen name=BloomUp
//! pass cull=off test=off write=off screen name=Flare
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;

vec2 pixel;

vec3 Picture(vec2 at) { return textureLod(_MainTex, at, 0.0).rgb; }

float Metres(vec2 at) {
    return _Planes.x * _Planes.y / (_Planes.y - textureLod(depthPicture, at, 0.0).r * (_Planes.y - _Planes.x));
}

// How blurred a place is, 0 to 1.
float Confusion(vec2 at) {
#if PASS == 0
    return smoothstep(0.15, 1.0, _Lens.y * abs(1.0 - _Lens.z / Metres(at)));
#else
    return smoothstep(0.1, 0.42, abs(at.y - 0.5));
#endif
}

// What is sharp does not bleed into the blur around it.
vec3 Disc() {
    vec2 radius = _Lens.x * Confusion(uv) * vec2(pixel.x / pixel.y, 1.0);
    vec4 sum = vec4(Picture(uv), 1.0);
    for (float i = 0.0; i < _Taps.x; i++) {
        vec2 at = uv + vec2(cos(i * 2.39996), sin(i * 2.39996)) * sqrt((i + 0.5) / _Taps.x) * radius;
        sum += vec4(Picture(at), 1.0) * Confusion(at);
    }
    return sum.rgb / sum.a;
}

vec3 Streak() {
    vec4 before = _PrevFromView * vec4(vec3((uv * 2.0 - 1.0) * _Motion.xy, 1.0) * Metres(uv), 1.0);
    vec2 way = (uv - (before.xy / max(before.w, 0.001) * 0.5 + 0.5)) * _Motion.z;
    way *= min(1.0, _Motion.w / max(length(way), 1e-6));
    vec3 sum = vec3(0.0);
    for (float i = 0.0; i < _Taps.y; i++) sum += Picture(uv + way * ((i + 0.5) / _Taps.y - 0.5));
    return sum / _Taps.y;
}

vec3 Corners(float by) {
    vec2 off = pixel * by, turned = vec2(off.x, -off.y);
    return (Picture(uv + off) + Picture(uv - off) + Picture(uv + turned) + Picture(uv - turned)) / 4.0;
}

vec3 Sides(float by) {
    vec2 x = vec2(pixel.x * by, 0.0), y = vec2(0.0, pixel.y * by);
    return (Picture(uv + x) + Picture(uv - x) + Picture(uv + y) + Picture(uv - y)) / 4.0;
}

// Ghosts opposite each light, and a blue streak through it.
vec3 Flare() {
    vec3 sum = vec3(0.0);
    for (int i = 1; i <= 3; i++) {
        vec2 at = 0.5 - (uv - 0.5) * (0.45 * float(i));
        sum += Picture(at) * smoothstep(0.5, 0.15, distance(at, vec2(0.5))) * mix(vec3(0.5, 0.25, 0.1), vec3(0.1, 0.25, 0.5), float(i) / 3.0);
    }
    for (int i = -8; i <= 8; i++) sum += Picture(uv + vec2(0.02 * float(i), 0.0)) * vec3(0.03, 0.06, 0.12) * (1.0 - abs(float(i)) / 9.0);
    return sum;
}

void main() {
    pixel = 1.0 / vec2(textureSize(_MainTex, 0));
#if PASS <= 1
    vec3 c = Disc();
    c = mix(vec3(dot(c, vec3(0.299, 0.587, 0.114))), c, 1.0 + 0.3 * _Lens.w);  // models are painted brightly
#elif PASS == 2
    vec3 c = Streak();
#elif PASS == 3
    vec3 c = Corners(1.0);
    c *= smoothstep(0.7, 1.0, max(c.r, max(c.g, c.b)));
#elif PASS == 4
    vec3 c = Corners(1.0);
#elif PASS == 5
    vec3 c = Picture(uv) * 0.125 + Corners(1.0) * 0.5 + Corners(2.0) * 0.125 + Sides(2.0) * 0.25;
#elif PASS == 6
    vec3 c = Corners(0.75) * 0.65 + textureLod(_BloomHigh, uv, 0.0).rgb * 0.35;
#else
    vec3 c = Flare();
#endif
    outColour = vec4(c, 1.0);
}
#endif
