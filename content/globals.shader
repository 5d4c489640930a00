// Values that all shaders know by name, set with Shader::Globals, and functions that many of them need.
//! float _HighDetail 1
//! float _BestDetail 0
//! float _StochasticDetail 1
//! float _WheelDustTime 0
//! vector _WindDirection 0 0 0 0
//! vector _WheelDustLightDir 0 1 0 0
//! vector _Watched 0 0 0 0
//! float _BlurSize 2.5
//! float _HeightMap_MinHeight 0
//! float _HeightMap_MaxHeight 1
//! matrix _projectionMatrix
//! matrix _view
//! matrix _viewInv
//! texture _WheelDustRTA black
//! texture _WheelDustRTB black

// 1 by day, and next to nothing at night, when the scene's sun stands for the arena's floodlights. The fog tells which it is.
float Daylight() { return mix(0.05, 1.0, smoothstep(0.0, 0.42, fogColour.g)); }

// Parts of trucks are painted or bare metal, and their colours tell which: glossy greys are bare. White is paint.
float Bareness(vec4 colour) {
    float most = max(colour.r, max(colour.g, colour.b)), least = min(colour.r, min(colour.g, colour.b));
    return smoothstep(0.65, 0.8, colour.a) * smoothstep(0.3, 0.2, 1.0 - least / max(most, 0.01)) *
           smoothstep(0.08, 0.2, most) * smoothstep(0.93, 0.88, most);
}

#ifdef VERTEX
#if SHADING == 0
// What a corner of such a part looks like. It mirrors the light of the sky, and the dark stands and ground below. The picture
// of the real sky, which close-ups mirror, costs 3 ms more a frame here where the processor draws.
vec3 LitPart(vec4 colour) {
    float bare = Bareness(colour);
    vec3 away = worldPoint - cameraPoint, seen = reflect(away / length(away), worldNormal);
    vec3 ground = (groundShade + sunColour * max(sunDirection.y, 0.0)) * vec3(0.07, 0.052, 0.04);
    float sun = max(dot(seen, sunDirection), 0.0), sun4 = sun * sun * sun * sun;
    vec3 sky = skyShade * vec3(0.42, 0.55, 0.72);  // bluer than its light, or chrome would look like white paint
    vec3 mirrored = mix(ground, sky, smoothstep(0.0, 0.3, seen.y)) + sunColour * (0.5 * sun4 * sun4 * sun4 * sun4 * sun4);
    return LitCorner(colour.rgb * (1.0 - 0.94 * bare), colour.rgb * mirrored * bare);
}
#endif
#else
// `metal`: from 0, which is paint, to 1, which mirrors what stands around it.
vec4 LitMetal(vec4 colour, vec3 normal, float gloss, float metal) {
    Surface surface = Plain(colour, normal, gloss);
    surface.metal = metal;
#if SHADING < 2 || defined(_CLOSE_UP)
    if (metal > 0.0) {  // works out its reflections here
        vec3 seen = reflect(normalize(worldPoint - cameraPoint), surface.normal);
#ifdef _CLOSE_UP
        // The walls count as near, around the middle of the hall. So a flat side mirrors more than one spot of them, which would
        // look like grey paint.
        seen = normalize(seen + worldPoint * vec3(0.3, 0.15, 0.3));
#endif
        // A thin pipe shows much of the picture within one pixel. If that were sharp, lamps would be dotted lines.
        float sharp = 1.0 - 0.2 * log2(max(30.0 * length(fwidth(seen)), 1.0));
        surface.glow = Reflected(seen, clamp(sharp, 0.4, max(gloss, 0.5))) * colour.rgb * (1.3 * metal);
        surface.colour *= 1.0 - 0.94 * metal;
        surface.metal = 0.0;
    }
#endif
    return Lit(surface);
}

// Paint whose shine the player has chosen: 0 is dull, 1 as it came, and towards 2 it turns to polished metal.
vec4 LitFinish(vec4 colour, vec3 normal, float gloss, float shine) {
    return LitMetal(colour, normal, min(gloss * min(shine, 1.0), 1.0), 0.6 * max(shine - 1.0, 0.0));
}

// Glossy parts of this hue are gilded or of brass. Yellow paint has less blue.
float Gilding(vec4 colour) {
    vec2 hue = colour.gb / max(colour.r, 0.01);
    return smoothstep(0.65, 0.8, colour.a) * smoothstep(0.5, 0.55, hue.x) * smoothstep(0.74, 0.7, hue.x) *
           smoothstep(0.015, 0.03, hue.y) * smoothstep(0.25, 0.2, hue.y) * smoothstep(0.08, 0.2, colour.r);
}

// The same for parts, whose colour and gloss say whether they are of bare metal.
vec4 LitPart(vec4 colour, float alpha, vec3 normal, float gloss, float shine) {
    float metal = max(max(Bareness(colour), Gilding(colour)) * min(shine, 1.0), 0.6 * (shine - 1.0));
    vec4 lit = LitMetal(vec4(colour.rgb, alpha), normal, min(gloss * min(shine, 1.0), 1.0), metal);
    // Parts that are see-through, since they stand before the one that is looked at, would tint it.
    if (alpha < 1.0) lit.rgb = vec3(0.15 * (lit.r + lit.g + lit.b));
    return lit;
}
#endif

#ifndef VERTEX
// True for pixels to leave out of something that is gone to this share.
bool Fades(float share) {
    return share > fract(52.98 * fract(dot(floor(gl_FragCoord.xy), vec2(0.0671, 0.00584))));
}

// What trucks drive through must not hide them: true for pixels to leave out, before the truck that the camera watches and
// close to the camera itself. In _Watched, w is 1 while it watches one.
bool Opens() {
#ifdef ONLY_DEPTH
    return false;
#else
    vec3 way = _Watched.xyz - cameraPoint, here = worldPoint - cameraPoint;
    float along = dot(here, way) / max(dot(way, way), 0.01), aside = length(here - way * along);
    return Fades(max(along < 1.0 ? mix(1.2, 4.0, along) - aside : 0.0, 3.5 - length(here)) * _Watched.w);  // metres from the rim
#endif
}

// The same for another truck, if it is marked. Whoever touches the watched one can be seen, and so can a little of the
// others. Call it last, since a pixel that is left out doesn't tell its neighbours how sharp their pictures must be.
void MakeWay() {
#ifndef ONLY_DEPTH
    if (!Marked()) return;
    vec3 way = _Watched.xyz - cameraPoint, here = worldPoint - cameraPoint;
    float metres = length(way), along = dot(here, way) / max(metres, 0.1), aside = length(here - way * along / metres);
    float before = smoothstep(2.5, 4.5, metres - along) * clamp(mix(1.5, 3.0, along / metres) - aside, 0.0, 0.8);
    if (Fades(max(before, 3.5 - length(here)) * _Watched.w)) discard;
#endif
}
#endif

#ifdef VERTEX
// The colour of a corner as light: corners hold it as it looks on the screen.
vec4 CornerColour() {
    vec3 c = aColour.rgb;
    return vec4(c * (c * (c * 0.305306 + 0.682171) + 0.012523), aColour.a);
}

// The same, unless the corner lies in this zone and the player has given that a colour.
vec4 Zoned(vec4 colour, float zone, vec4 chosen) {
    return aUv2.y == zone && chosen.a > 0.0 ? vec4(chosen.rgb, colour.a) : colour;
}

// A tyre where it stands on something, all in its own space: what would lie below the ground moves up, at most as far as
// the rubber is thick, and the sides bulge beside it.
vec3 SquashTyre(vec3 point, vec3 contact, vec3 up, vec3 axle, float amount, float most, float bulge) {
    float above = dot(point - contact, up);
    float lift = amount * clamp(most - above, 0.0, most) * smoothstep(most * 3.0, 0.0, above);
    float side = dot(point, axle);
    return point + up * lift + axle * (side * lift * bulge);
}
#endif
