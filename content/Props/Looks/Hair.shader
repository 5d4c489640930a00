// Hair that stands up, and streams behind whoever carries it. LionHair says how fast that is, and which way.
//! colour _TintColor 1 0.25 0.75 1 instance "Tint"
//! float _Speed 0 range 0 2 "In 20 m/s"
//! float _Rotation 0 "Degrees from north"
//! tag RenderType Opaque queue 2000
#ifdef VERTEX
out vec3 colour;
void main() {
    colour = CornerColour().rgb * _TintColor.rgb * mix(0.55, 1.0, clamp(aPoint.y / 3.0, 0.0, 1.0));
    float loose = max(aPoint.y, 0.0) * max(aPoint.y, 0.0) * 0.12;
    vec3 way = vec3(sin(radians(_Rotation)), 0.0, cos(radians(_Rotation)));
    vec3 point = ToWorld(aPoint) - way * loose * min(_Speed, 1.5) * 2.5;
    point.y -= loose * min(_Speed, 1.5);
    point.xz += 0.1 * loose * vec2(sin(time * 7.0 + aPoint.x * 3.0), cos(time * 6.0 + aPoint.z * 3.0));
    PlaceInWorld(point, NormalToWorld(aNormal));
}
#else
in vec3 colour;
void main() { outColour = Lit(Plain(vec4(colour, 1.0), worldNormal, 0.3)); }
#endif
