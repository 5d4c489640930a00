// A picture as encoders want it: one byte a pixel, the highest row first; below the brightness of all pixels lie the colours of
// each four of them, in pairs. Numbers are those of high-definition television. What is transparent shows the background.
// The second pass puts four of these bytes into each pixel that it draws, which is a quarter of the work, and of what is read.
//! texture _MainTex black
//! vector _OutputSize 2 2 0 0
//! vector _Background 0 0 0 0
//! pass cull=off test=off write=off screen name=Encode
//! pass cull=off test=off write=off screen name=EncodeFours
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);

// At a point in pixels, counted from the upper left. Between pixels it is their average.
vec3 Seen(vec2 at) {
    vec4 c = textureLod(_MainTex, vec2(at.x, _OutputSize.y - at.y) / _OutputSize.xy, 0.0);
    return clamp(c.rgb + _Background.rgb * _Background.a * (1.0 - c.a), 0.0, 1.0);
}

float Brightness(vec3 c) { return (16.0 + 219.0 * dot(c, LUMA)) / 255.0; }

// Of the pixel at a corner, the one to its right, and those below: colour samples sit on the left one, between two rows.
vec2 Tint(vec2 corner) {
    vec3 c = (Seen(corner) + Seen(corner + vec2(1.0, 0.0))) / 2.0;
    return (128.0 + 224.0 * (c.br - dot(c, LUMA)) / vec2(1.8556, 1.5748)) / 255.0;
}

void main() {
    vec2 at = floor(gl_FragCoord.xy);
    float row = 2.0 * (at.y - _OutputSize.y) + 1.0;
#if PASS == 0
    if (at.y < _OutputSize.y) {
        outColour = vec4(Brightness(Seen(at + 0.5)));
    } else {
        vec2 tint = Tint(vec2(2.0 * floor(at.x / 2.0), row));
        outColour = vec4(mod(at.x, 2.0) < 0.5 ? tint.x : tint.y);
    }
#else
    at.x *= 4.0;
    if (at.y < _OutputSize.y) {
        outColour = vec4(Brightness(Seen(at + 0.5)), Brightness(Seen(at + vec2(1.5, 0.5))), Brightness(Seen(at + vec2(2.5, 0.5))),
                         Brightness(Seen(at + vec2(3.5, 0.5))));
    } else {
        outColour = vec4(Tint(vec2(at.x, row)), Tint(vec2(at.x + 2.0, row)));
    }
#endif
}
#endif
