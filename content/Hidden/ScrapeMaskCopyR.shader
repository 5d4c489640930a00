// Copies the first channel and leaves out the others.
//! texture _MainTex black
//! pass cull=off test=off write=off screen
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
