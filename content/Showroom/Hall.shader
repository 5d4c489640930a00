// The showroom's wall and floor. Their light is painted on, so they look the same on any machine. The wall is a drum around
// the object, with one picture that repeats round it; the floor finds its mirror image by meeting that drum.
//! texture _MainTex white "The floor's picture"
//! texture _Wall black "One bay of the wall"
//! vector _Drum 26 13 14 0 "Radius and height, metres; bays"
//! float _Tile 6 "Metres of the floor's picture"
//! float _Pool 9 "Metres that the light on the floor reaches"
//! float _Shade 0 "Metres of the shade below a truck"
//! float _Mirror 0.5 range 0 1 "How much the floor mirrors"
//! colour _Color 1 1 1 1 "The floor's colour in the light"
//! keyword WALL
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec3 local;
void main() {
    local = aPoint;
    Place(aPoint, aNormal);
}
#else
in vec3 local;
vec3 Wall(vec3 point, float blur) {
    vec2 uv = vec2(atan(point.x, point.z) * 0.159155 * _Drum.z, clamp(point.y / _Drum.y, 0.01, 0.99));
    return textureLod(_Wall, uv, blur).rgb;
}
void main() {
#ifdef WALL
    outColour = vec4(Wall(worldPoint, 0.0), 1.0);
#else
    float out_ = length(local.xz);
    float pool = 0.05 + smoothstep(_Pool, 0.0, out_);
    float open = _Shade > 0.0 ? mix(0.2, 1.0, smoothstep(_Shade * 0.45, _Shade, out_)) : 1.0;
    vec3 grain = texture(_MainTex, local.xz / _Tile).rgb;
    vec3 colour = Lit(vec4(grain * _Color.rgb * pool * open, 1.0), vec3(0.0, 1.0, 0.0), 0.0).rgb;

    vec3 way = normalize(worldPoint - cameraPoint) * vec3(1.0, -1.0, 1.0);
    float a = dot(way.xz, way.xz), b = dot(worldPoint.xz, way.xz), c = dot(worldPoint.xz, worldPoint.xz) - _Drum.x * _Drum.x;
    float far = (sqrt(max(b * b - a * c, 0.0)) - b) / max(a, 0.001);
    float flat_ = 1.0 - way.y;
    vec3 seen = Wall(worldPoint + way * far, min(1.5 + far * 0.12, 4.0));
    outColour = vec4(colour + seen * _Mirror * open * flat_ * flat_ * flat_ * (0.4 + grain.r * 2.2), 1.0);
#endif
}
#endif
