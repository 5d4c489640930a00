// Throws a line that was drawn in the red of a picture onto what is level enough to drive on.
//! texture _MainTex black
//! colour _Color 1 1 1 1
//! float _NormalThreshold 0.7 range 0 1
//! tag queue 2460
//! pass blend=premultiplied write=off test=lessequal screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    vec3 at = InProjector(worldPoint);
    if (any(greaterThan(abs(at - 0.5), vec3(0.5))) || normalize(worldNormal).y < _NormalThreshold) discard;
    outColour = vec4(_Color.rgb, 1.0) * _Color.a * texture(_MainTex, at.xy).r * smoothstep(0.5, 0.4, distance(at.xy, vec2(0.5)));
}
#endif
