// From one shot (_FromTex) to the next (_MainTex): a pass for each ReplayTransitionType, in its order, without the cut. The last
// three are stingers, which are drawn over a finished picture and cover it whole in their middle.
//! texture _MainTex black
//! texture _FromTex black
//! texture _LogoTex black
//! texture _PlateTex black
//! float _Progress 0
//! float _Spread 1
//! float _Reverse 0
//! float _Duration 1
//! vector _Centre 0.5 0.5 0 0
//! pass cull=off test=off write=off screen name=Fade
//! pass cull=off test=off write=off screen name=DipBlack
//! pass cull=off test=off write=off screen name=DipWhite
//! pass cull=off test=off write=off screen name=Flash
//! pass cull=off test=off write=off screen name=WipeLeft
//! pass cull=off test=off write=off screen name=WipeRight
//! pass cull=off test=off write=off screen name=WipeUp
//! pass cull=off test=off write=off screen name=WipeDown
//! pass cull=off test=off write=off screen name=PushLeft
//! pass cull=off test=off write=off screen name=PushRight
//! pass cull=off test=off write=off screen name=PushUp
//! pass cull=off test=off write=off screen name=PushDown
//! pass cull=off test=off write=off screen name=SlideLeft
//! pass cull=off test=off write=off screen name=SlideRight
//! pass cull=off test=off write=off screen name=ZoomIn
//! pass cull=off test=off write=off screen name=ZoomOut
//! pass cull=off test=off write=off screen name=CrossZoom
//! pass cull=off test=off write=off screen name=WhipPan
//! pass cull=off test=off write=off screen name=Spin
//! pass cull=off test=off write=off screen name=Swirl
//! pass cull=off test=off write=off screen name=Circle
//! pass cull=off test=off write=off screen name=Iris
//! pass cull=off test=off write=off screen name=Diamond
//! pass cull=off test=off write=off screen name=Clock
//! pass cull=off test=off write=off screen name=Blinds
//! pass cull=off test=off write=off screen name=Squares
//! pass cull=off test=off write=off screen name=Pixelate
//! pass cull=off test=off write=off screen name=Glitch
//! pass cull=off test=off write=off screen name=Burn
//! pass cull=off test=off write=off screen name=Ripple
//! pass cull=off test=off write=off screen name=Dreamy
//! pass cull=off test=off write=off screen name=LightLeak
//! pass cull=off test=off write=off screen name=Shatter
//! pass cull=off test=off write=off screen name=Doorway
//! pass cull=off test=off write=off screen name=Cube
//! pass cull=off test=off write=off screen name=StingerSwoosh
//! pass cull=off test=off write=off screen name=StingerLogo
//! pass cull=off test=off write=off screen name=StingerStripes
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;

const float PI = 3.14159265;
const vec3 ORANGE = vec3(0.91, 0.33, 0.09), AMBER = vec3(1.0, 0.71, 0.15), SOOT = vec3(0.09, 0.07, 0.06);

float p, eased, bump;  // the progress; slow at both ends; 0 at both ends and 1 in the middle
float way;             // -1 in reverse
vec2 shape;            // of the picture, in heights

vec2 Mirrored(vec2 at) { return 1.0 - abs(1.0 - mod(at, 2.0)); }
vec3 From(vec2 at) { return textureLod(_FromTex, Mirrored(at), 0.0).rgb; }
vec3 To(vec2 at) { return textureLod(_MainTex, Mirrored(at), 0.0).rgb; }
vec3 Both(vec2 at, float share) { return mix(From(at), To(at), share); }
vec3 Switched(vec2 at) { return Both(at, smoothstep(0.4, 0.6, p)); }
bool Inside(vec2 at) { return all(greaterThanEqual(at, vec2(0.0))) && all(lessThanEqual(at, vec2(1.0))); }
vec2 FromCentre() { return (uv - _Centre.xy) * shape; }
vec2 Zoomed(float by) { return _Centre.xy + (uv - _Centre.xy) / by; }
vec2 Turned(vec2 v, float angle) { return vec2(v.x * cos(angle) - v.y * sin(angle), v.x * sin(angle) + v.y * cos(angle)); }
float Farthest() { return length(max(_Centre.xy, 1.0 - _Centre.xy) * shape); }
float Dice(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }

float Clouds(vec2 at) {
    vec2 cell = floor(at), t = smoothstep(0.0, 1.0, fract(at));
    return mix(mix(Dice(cell), Dice(cell + vec2(1, 0)), t.x), mix(Dice(cell + vec2(0, 1)), Dice(cell + 1.0), t.x), t.y);
}

// Each place changes when the progress has come to its turn, 0 to 1.
vec3 InTurn(float turn, float soft) {
    if (way < 0.0) turn = 1.0 - turn;
    return Both(uv, smoothstep(turn, turn + soft, eased * (1.0 + soft)));
}

vec3 Dip(vec3 colour) { return mix(Both(uv, step(0.5, p)), colour, smoothstep(0.0, 0.9, 1.0 - abs(2.0 * p - 1.0))); }
vec3 Wipe(vec2 towards) { return InTurn(dot(uv - 0.5, towards) + 0.5, 0.02); }

// The new shot comes in, and pushes the old one before it or covers it.
vec3 Slide(vec2 towards, float push) {
    vec2 at = uv + towards * way * (1.0 - eased);
    return Inside(at) ? To(at) : From(uv - towards * way * eased * push) * (1.0 - 0.5 * eased * (1.0 - push));
}

vec3 Smeared(vec2 at, vec2 along) {
    vec3 sum = vec3(0.0);
    for (int i = 0; i < 8; i++) sum += Switched(at + along * ((float(i) + Dice(uv)) / 8.0 - 0.5));
    return sum / 8.0;
}

vec3 Glitch() {
    float beat = floor(p * 14.0), band = Dice(vec2(floor(uv.y * 18.0), beat));
    vec2 at = uv + vec2((band - 0.5) * 0.3 * bump * step(0.4, band), 0.0), split = vec2(0.02 * bump, 0.0);
    float share = step(0.3 + 0.4 * band, p);
    return vec3(Both(at + split, share).r, Both(at, share).g, Both(at - split, share).b);
}

vec3 Burn() {
    float edge = p * 1.3 - 0.15 - 0.65 * Clouds(uv * shape * 4.0) - 0.35 * Clouds(uv * shape * 14.0);
    vec3 embers = mix(ORANGE, vec3(1.0, 0.95, 0.6), smoothstep(-0.03, 0.0, edge)) * smoothstep(-0.07, -0.02, edge);
    return edge > 0.0 ? To(uv) : From(uv) * smoothstep(0.03, 0.15, -edge) + embers;
}

// Pieces of the old shot shrink away from each other and fall, those near the centre first.
vec3 Shatter() {
    const float ACROSS = 6.0;
    vec2 here = FromCentre() * ACROSS / (1.0 + 0.5 * p * p * _Spread) + vec2(0.0, 2.0 * p * p * _Spread), piece;
    float nearest = 9.0, second = 9.0;
    for (int i = 0; i < 9; i++) {
        vec2 cell = floor(here) + vec2(i % 3 - 1, i / 3 - 1), seed = cell + vec2(Dice(cell), Dice(cell + 7.0));
        float apart = distance(seed, here);
        if (apart < nearest) piece = seed;
        second = min(second, max(apart, nearest)), nearest = min(nearest, apart);
    }
    float gone = clamp(p * 1.5 - 0.5 * length(piece) / (ACROSS * Farthest()), 0.0, 1.0), room = second - nearest - gone * gone * 1.3;
    if (room < 0.0 || gone >= 1.0) return To(uv);
    vec2 on = piece + Turned(here - piece, (Dice(piece) - 0.5) * gone * _Spread);
    return From(_Centre.xy + on / ACROSS / shape) * (1.0 + (Dice(piece + 3.0) - 0.5) * gone) + 0.7 * smoothstep(0.05, 0.0, room) * step(0.001, p);
}

vec3 Doorway() {
    float aside = abs(uv.x - 0.5) - eased / 2.0;
    if (aside > 0.0) return From(vec2(0.5 + sign(uv.x - 0.5) * aside, 0.5 + (uv.y - 0.5) / (1.0 + eased * aside)));
    vec2 at = 0.5 + (uv - 0.5) / mix(0.6, 1.0, eased);
    return Inside(at) ? To(at) : vec3(0.0);
}

vec3 Cube() {
    float x = way > 0.0 ? uv.x : 1.0 - uv.x, corner = 1.0 - eased;
    bool old = x < corner;
    float along = old ? x / corner : (x - corner) / eased, away = old ? (1.0 - along) * eased : along * corner;
    vec2 at = vec2(way > 0.0 ? along : 1.0 - along, 0.5 + (uv.y - 0.5) * (1.0 + 0.5 * away));
    return Inside(at) ? (old ? From(at) : To(at)) * (1.0 - 0.6 * away) : vec3(0.0);
}

// ---- Stingers

// 0 to 1 across the picture, leaning.
float Leaning() { return ((uv.x - 0.5) * way - (uv.y - 0.5) * 0.25) / 1.25 + 0.5; }

// A band that has come in by `within` of the progress, and has as long to leave; `early` puts it ahead at both ends.
float Band(float x, float within, float early) {
    float head = smoothstep(0.0, within, p) * 1.3 - 0.3 + early, tail = smoothstep(1.0 - within, 1.0, p) * 1.3 - early;
    return smoothstep(0.0, 0.002, head - x) * smoothstep(0.0, 0.002, x - tail);
}

vec3 Plate() { return textureLod(_PlateTex, 0.5 + (uv - 0.5) * (0.95 - 0.1 * p), 0.0).rgb; }

vec3 Swept(float x, float within) {
    vec3 c = mix(To(uv), AMBER, Band(x, within, 0.25));
    return mix(mix(c, ORANGE, Band(x, within, 0.18)), Plate(), Band(x, within, 0.0));
}

// The logo slams onto the plate, and a glint runs over it.
vec3 WithLogo(vec3 c, float covered) {
    vec2 pixels = vec2(textureSize(_LogoTex, 0)), size = pixels * min(min(0.72 * shape.x, 1.25) / pixels.x, 0.5 / pixels.y);
    float landed = smoothstep(0.12, 0.3, p);
    vec2 at = 0.5 + (uv - 0.5) * shape / size / (mix(2.2, 0.94, landed) + 0.12 * p);
    vec4 logo = texture(_LogoTex, clamp(at, 0.0, 1.0));
    float glint = smoothstep(0.07, 0.0, abs(at.x - 0.3 * at.y - (p - 0.3) * 4.0 + 0.3));
    return Inside(at) ? mix(c, logo.rgb + 0.6 * glint, logo.a * landed * covered) : c;
}

vec3 Stripes() {
    float stripe = floor(uv.y * 6.0), x = (mod(stripe, 2.0) - 0.5) * way > 0.0 ? uv.x : 1.0 - uv.x;
    vec3 paint = mod(stripe, 3.0) < 0.5 ? ORANGE : mod(stripe, 3.0) < 1.5 ? SOOT : AMBER;
    return mix(To(uv), paint, Band(x, 0.45, 0.25 * Dice(vec2(stripe, 1.0))));
}

vec3 Transition() {
#if PASS == 0
    return Both(uv, eased);
#elif PASS == 1
    return Dip(vec3(0.0));
#elif PASS == 2
    return Dip(vec3(1.0));
#elif PASS == 3
    return Both(uv, step(0.15, p)) + (p < 0.15 ? p / 0.15 : pow(max(1.0 - p, 0.0) / 0.85, 3.0));
#elif PASS <= 7
    return Wipe(vec2[](vec2(-1, 0), vec2(1, 0), vec2(0, 1), vec2(0, -1))[PASS - 4]);
#elif PASS <= 11
    return Slide(vec2[](vec2(-1, 0), vec2(1, 0), vec2(0, 1), vec2(0, -1))[PASS - 8], 1.0);
#elif PASS <= 13
    return Slide(vec2(PASS == 12 ? -1 : 1, 0), 0.0);
#elif PASS == 14
    return mix(From(Zoomed(1.0 + 4.0 * p * p)), To(uv), smoothstep(0.4, 1.0, p));
#elif PASS == 15
    return mix(From(uv), To(Zoomed(1.0 + 4.0 * (1.0 - p) * (1.0 - p))), smoothstep(0.0, 0.6, p));
#elif PASS == 16
    return Smeared(Zoomed(1.0 + bump * bump), (uv - _Centre.xy) * 0.4 * bump);
#elif PASS == 17
    return Smeared(uv + vec2(way * 2.0 * eased, 0.0), vec2(0.5 * bump, 0.0));
#elif PASS == 18
    vec2 spun = Turned(FromCentre(), way * 2.0 * PI * eased) / (1.0 + bump);
    return Smeared(_Centre.xy + spun / shape, vec2(-spun.y, spun.x) / shape * 0.4 * bump);
#elif PASS == 19
    return Switched(_Centre.xy + Turned(FromCentre(), way * 9.0 * bump * pow(max(1.0 - length(FromCentre()), 0.0), 2.0)) / shape);
#elif PASS == 20
    return InTurn(length(FromCentre()) / Farthest(), 0.02);
#elif PASS == 21
    return Both(uv, step(0.5, p)) * smoothstep(0.01, 0.0, length(FromCentre()) / Farthest() - abs(2.0 * eased - 1.0));
#elif PASS == 22
    return InTurn(dot(abs(FromCentre()), vec2(1.0)) / dot(max(_Centre.xy, 1.0 - _Centre.xy), shape), 0.02);
#elif PASS == 23
    return InTurn(fract(atan(FromCentre().x, FromCentre().y) / (2.0 * PI)), 0.005);
#elif PASS == 24
    return InTurn(0.7 * fract(uv.x * 12.0) + 0.3 * uv.x, 0.03);
#elif PASS == 25
    return InTurn(Dice(floor(uv * shape * 9.0)), 0.15);
#elif PASS == 26
    vec2 cell = (0.0005 + 0.07 * floor(bump * 12.0) / 12.0) / shape;
    return Switched(0.5 + (floor((uv - 0.5) / cell) + 0.5) * cell);
#elif PASS == 27
    return Glitch();
#elif PASS == 28
    return Burn();
#elif PASS == 29
    return Both(uv + normalize(FromCentre() + 1e-5) / shape * sin(length(FromCentre()) * 45.0 - p * 30.0) * 0.025 * bump, eased);
#elif PASS == 30
    return Both(uv + vec2(sin(uv.y * 9.0 + p * 8.0), cos(uv.x * 11.0 + p * 8.0)) * 0.025 * bump, eased) + 0.25 * bump;
#elif PASS == 31
    float leak = bump * (0.5 + 1.2 * smoothstep(0.9, 0.0, distance(uv, vec2(0.5 + way * (p - 0.5) * 1.6, 0.6))));
    return 1.0 - (1.0 - Switched(uv)) * exp(-leak * leak * vec3(2.4, 1.1, 0.45));
#elif PASS == 32
    return Shatter();
#elif PASS == 33
    return Doorway();
#elif PASS == 34
    return Cube();
#elif PASS == 35
    return Swept(Leaning() * 0.8 + 0.8 * (uv.y - 0.5) * (uv.y - 0.5), 0.48);
#elif PASS == 36
    float within = min(0.4 / _Duration, 0.4);
    return WithLogo(Swept(Leaning(), within), Band(Leaning(), within, 0.0));
#else
    return Stripes();
#endif
}

void main() {
    vec2 pixels = vec2(textureSize(_MainTex, 0));
    shape = pixels / pixels.y, way = 1.0 - 2.0 * _Reverse;
    p = clamp(_Progress, 0.0, 1.0), eased = smoothstep(0.0, 1.0, p), bump = max(sin(PI * p), 0.0);
    outColour = vec4(Transition(), 1.0);
}
#endif
