// Softens the dust at half the size of the picture, across and then up, and lays it over the picture.
//! texture _MainTex black
//! pass name=Across cull=off test=off write=off
//! pass name=Up cull=off test=off write=off
//! pass name=Over cull=off test=off write=off blend=premultiplied
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
#if PASS == 2
    outColour = texture(_MainTex, uv);
#else
    vec2 step = vec2(PASS == 0, PASS == 1) * _BlurSize / vec2(textureSize(_MainTex, 0));
    outColour = texture(_MainTex, uv) * 0.375 + (texture(_MainTex, uv + step * 0.6) + texture(_MainTex, uv - step * 0.6)) * 0.25 +
                (texture(_MainTex, uv + step * 1.4) + texture(_MainTex, uv - step * 1.4)) * 0.0625;
#endif
}
#endif
