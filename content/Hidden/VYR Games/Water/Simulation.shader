// One step of waves: works out each height from the two steps before and from its neighbours. Crests are red, troughs green.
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
float Height(vec2 at) { return dot(texture(_MainTex, at).rg, vec2(1, -1)); }
void main() {
    vec2 texel = 1.0 / vec2(textureSize(_MainTex, 0));
    float around = Height(uv + vec2(texel.x, 0)) + Height(uv - vec2(texel.x, 0)) + Height(uv + vec2(0, texel.y)) +
                   Height(uv - vec2(0, texel.y));
    float next = _Parameters.x * Height(uv) + _Parameters.y * dot(texture(_PreviousTex, uv).rg, vec2(1, -1)) + _Parameters.z * around;
    outColour = vec4(clamp(vec2(next, -next) * _Damping, 0.0, 1.0), 0.0, 1.0);
}
#endif
