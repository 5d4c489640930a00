// The crown of a tree. It sways, and is dappled.
//! colour _Color 0.5 0.5 0.5 1 instance "Colour: this grey leaves it as it was painted"
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec3 colour;
out vec2 dapple;
void main() {
    colour = CornerColour().rgb * _Color.rgb * 4.67;
    vec3 point = ToWorld(aPoint);
    dapple = (aPoint.xz + aPoint.y * vec2(0.6, 0.8)) * 0.35;
    vec3 sway = vec3(0.012, 0.0, 0.008) * sin(time * 1.4 + point.x * 0.3);
    sway += _WindDirection.xyz * (0.022 + 0.008 * sin(time * 3.1 + point.x * 0.4 + point.z * 0.3));
    PlaceInWorld(point + sway * aPoint.y, NormalToWorld(aNormal));
}
#else
in vec3 colour;
in vec2 dapple;
void main() {
    float light = 0.35 + 0.9 * smoothstep(0.3, 0.7, texture(_Noise, dapple).r);
    if (Opens()) discard;
    outColour = Lit(vec4(colour * light, 1.0), worldNormal, 0.0);
}
#endif
