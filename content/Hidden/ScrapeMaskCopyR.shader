// Copies the first channel and leaves the others as they are.
//! texture _MainTex black
//! pass cull=off test=off write=off channels=r screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() { outColour = vec4(texture(_MainTex, uv).r, 0.0, 0.0, 1.0); }
#endif
