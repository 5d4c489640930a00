// One step of waves: what each place will be from what it is, was, and its neighbours are.
//! texture _MainTex black "Now"
//! texture _PreviousTex black "Before"
//! float _Damping 0.95
//! vector _Parameters 0.67 -0.99 0.33 0
//! pass cull=off test=off write=off screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
float Height(vec2 at) { return texture(_MainTex, at).r - 0.5; }
void main() {
    vec2 texel = 1.0 / vec2(textureSize(_MainTex, 0));
    float around = Height(uv + vec2(texel.x, 0)) + Height(uv - vec2(texel.x, 0)) + Height(uv + vec2(0, texel.y)) +
                   Height(uv - vec2(0, texel.y));
    float next = _Parameters.x * Height(uv) + _Parameters.y * (texture(_PreviousTex, uv).r - 0.5) + _Parameters.z * around;
    outColour = vec4(vec3(next * _Damping + 0.5), 1.0);
}
#endif
