// A picture as encoders want it: one byte a pixel, the highest row first; below the brightness of all pixels lie the colours of
// each four of them, in pairs. Numbers are those of high-definition television. What is transparent shows the background.
//! texture _MainTex black
//! vector _OutputSize 2 2 0 0
//! vector _Background 0 0 0 0
//! pass cull=off test=off write=off screen name=Encode
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);

// At a point in pixels, counted from the upper left. Between pixels it is their average.
vec3 Seen(vec2 at) {
    vec4 c = textureLod(_MainTex, vec2(at.x, _OutputSize.y - at.y) / _OutputSize.xy, 0.0);
    return clamp(c.rgb + _Background.rgb * _Background.a * (1.0 - c.a), 0.0, 1.0);
}

void main() {
    vec2 at = floor(gl_FragCoord.xy);
    float value;
    if (at.y < _OutputSize.y) {
        value = (16.0 + 219.0 * dot(Seen(at + 0.5), LUMA)) / 255.0;
    } else {  // colour samples sit on the left one of two pixels, between two rows
        vec2 corner = vec2(2.0 * floor(at.x / 2.0), 2.0 * (at.y - _OutputSize.y) + 1.0);
        vec3 c = (Seen(corner) + Seen(corner + vec2(1.0, 0.0))) / 2.0;
        float light = dot(c, LUMA);
        value = (128.0 + 224.0 * (mod(at.x, 2.0) < 0.5 ? (c.b - light) / 1.8556 : (c.r - light) / 1.5748)) / 255.0;
    }
    outColour = vec4(value);
}
#endif
