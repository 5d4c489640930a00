// A ramp. Its ground lies in the world, whatever its size. Texture places from 0 to 1 are its painted field, in a pattern of
// two colours and inside a line; before and behind that runs the track, which may be of another ground.
//! texture _MainTex grey "Ground"
//! texture _DetailTex white "Pattern: white takes the second colour"
//! texture _DetailTex2 grey "Ground of the track"
//! colour _Color1 0.8 0.15 0.1 1 "First colour"
//! colour _Color2 0.9 0.9 0.9 1 "Second colour"
//! colour _LineColor 0.9 0.9 0.9 1 "Line"
//! vector _DetailTex_ScaleOffset 1 1 0 0
//! vector _DetailTex2_ScaleOffset 2 2 0 0
//! float _Dirtiness 0.5 range 0 1
//! float _LineDirtiness 1 range 0 5
//! float _DetailTexHue 0 range 0 10 "Tenths of the way round the colours"
//! float _ZFightOffset 0 range 0 3
//! int _UseDetailTex 0
//! int _UseDetailTex2 0
//! int _DetailTexChannel 2 "1: on the track; 2: on the field"
//! int _DetailTex2Channel 1
//! int _DetailTexRotation 0
//! int _DetailTex2Rotation 0
//! int _UseLine 1
//! int _OnlyUseJumpTexture 0
//! int _DetailTexInvert 0
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec2 field;
void main() {
    field = aUv;
    Place(aPoint, aNormal);
    gl_Position.z -= _ZFightOffset * 1e-5 * gl_Position.w;
}
#else
in vec2 field;

vec2 Laid(vec2 at, int quarters, vec4 place) {
    at = quarters == 1 ? vec2(at.y, 1.0 - at.x) : quarters == 2 ? 1.0 - at : quarters == 3 ? vec2(1.0 - at.y, at.x) : at;
    return at * place.xy + place.zw;
}

vec3 Shifted(vec3 c) {
    if (_DetailTexInvert == 1) c = 1.0 - c;
    float angle = _DetailTexHue * 0.6283;
    vec3 grey = vec3(0.57735);
    return max(c * cos(angle) + cross(grey, c) * sin(angle) + grey * dot(grey, c) * (1.0 - cos(angle)), 0.0);
}

void main() {
    vec3 facing = abs(worldNormal);
    vec2 at = (facing.y > 0.45 ? worldPoint.xz : facing.x > facing.z ? worldPoint.zy : worldPoint.xy) / 7.0;
    vec4 ground = texture(_MainTex, at);

    // Metres inside the edges of the field, across and along, however it is stretched.
    vec2 step = vec2(length(dFdx(worldPoint)), length(dFdy(worldPoint)));
    vec2 change = vec2(length(vec2(dFdx(field.x), dFdy(field.x)) / step), length(vec2(dFdx(field.y), dFdy(field.y)) / step));
    vec2 within = min(field, 1.0 - field) / clamp(change, 0.004, 0.6) + (ground.a - 0.5) * 0.12;
    float inside = min(within.x, within.y);
    float zones[3] = float[](0.0, smoothstep(0.0, 0.8, min(within.x, -within.y)), smoothstep(0.0, 0.06, inside));

    if (_UseDetailTex2 == 1)
        ground = mix(ground, texture(_DetailTex2, Laid(at * 0.5, _DetailTex2Rotation, _DetailTex2_ScaleOffset)), zones[_DetailTex2Channel]);
    ground.rgb *= 0.55 + 0.3 * pow(facing.y, 6.0);  // or a heap of earth could not be told from the earth around it
    vec3 paint = _Color1.rgb;
    float cover = zones[_DetailTexChannel];
    if (_UseDetailTex == 1) {
        vec4 pattern = texture(_DetailTex, Laid(field, _DetailTexRotation, _DetailTex_ScaleOffset));
        paint = Shifted(_OnlyUseJumpTexture == 1 ? pattern.rgb * _Color1.rgb * 2.0 : mix(_Color1.rgb, _Color2.rgb, pattern.r));
        cover *= pattern.a;
    }
    float line = float(_UseLine) * zones[2] * smoothstep(0.4, 0.34, inside);
    float low = 1.0 - 0.7 * smoothstep(0.3, 0.6, ground.a);  // paint wears off where the ground is low
    vec3 c = mix(ground.rgb, paint * (0.28 + 0.3 * ground.a), cover * (1.0 - line) * (1.0 - _Dirtiness * low * 0.8));
    c = mix(c, _LineColor.rgb * (0.28 + 0.3 * ground.a), line * clamp(1.0 - _LineDirtiness * low * 0.35, 0.0, 1.0));
    outColour = Lit(vec4(c, 1.0), worldNormal, 0.15);
}
#endif
