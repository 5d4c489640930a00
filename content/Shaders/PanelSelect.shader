// Adds the panel under a point to a mask. A picture of labels says which texel belongs to which panel; borders lie between.
//! texture _MainTex black "The mask so far"
//! texture _LabelTex black
//! vector _SeedUV 0 0 0 0
//! float _Tolerance 0.0314
//! float _GapThreshold 0.0314
//! pass cull=off test=off write=off screen
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    float label = textureLod(_LabelTex, uv, 0.0).r, wanted = textureLod(_LabelTex, _SeedUV.xy, 0.0).r;
    bool inside = label > _GapThreshold && abs(label - wanted) < _Tolerance;
    outColour = inside ? vec4(1.0) : texture(_MainTex, uv);
}
#endif
