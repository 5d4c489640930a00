// Softens a picture along one way.
//! texture _MainTex white
//! vector offsets 1 0 0 0 "Way, in pixels"
//! pass cull=off test=off write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    vec2 step = offsets.xy / vec2(textureSize(_MainTex, 0));
    outColour = texture(_MainTex, uv) * 0.4 + (texture(_MainTex, uv + step) + texture(_MainTex, uv - step)) * 0.2 +
                (texture(_MainTex, uv + step * 2.0) + texture(_MainTex, uv - step * 2.0)) * 0.1;
}
#endif
