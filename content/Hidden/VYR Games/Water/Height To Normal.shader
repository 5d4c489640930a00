// The slope of waves, as a colour.
//! texture _MainTex black
//! float _MaxDepth 0.5
//! pass cull=off test=off write=off screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
float Height(vec2 at) { return dot(texture(_MainTex, at).rg, vec2(1, -1)) * _MaxDepth; }
void main() {
    vec2 texel = 1.0 / vec2(textureSize(_MainTex, 0));
    vec2 slope = vec2(Height(uv + vec2(texel.x, 0)) - Height(uv - vec2(texel.x, 0)), Height(uv + vec2(0, texel.y)) - Height(uv - vec2(0, texel.y)));
    outColour = vec4(normalize(vec3(-slope * 12.0, 1.0)) * 0.5 + 0.5, 1.0);
}
#endif
