// Throws a line onto what is level enough to drive on. The red of its picture is the distance to the line.
//! texture _MainTex white
//! colour _Color 1 1 1 1
//! float _LineWidth 0.015
//! float _Smoothness 0.005
//! float _FadeStart 0.7 range 0 1 "From the middle to the rim"
//! float _FadeEnd 0.95 range 0 1
//! float _NormalThreshold 0.85 range 0 1
//! tag queue 2460
//! pass blend=premultiplied write=off test=lessequal screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    vec3 at = InProjector(worldPoint);
    if (any(greaterThan(abs(at - 0.5), vec3(0.5))) || normalize(worldNormal).y < _NormalThreshold) discard;
    float line = 1.0 - smoothstep(_LineWidth - _Smoothness, _LineWidth + _Smoothness, texture(_MainTex, at.xy).r);
    outColour = vec4(_Color.rgb, 1.0) * _Color.a * line * (1.0 - smoothstep(_FadeStart, _FadeEnd, 2.0 * distance(at.xy, vec2(0.5))));
}
#endif
