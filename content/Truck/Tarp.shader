// A cover with a hem, and a logo or a text on it that reads from behind the truck.
//! texture _LogoTex black
//! colour _LogoColor 1 1 1 0.5
//! float _LogoScale 10 "10: as long as the cover"
//! float _LogoRotation 0 "Radians"
//! vector _LogoPosition 0 -0.2 0 0 "From -1 to 1"
//! colour _TopColor 0 0 0 1
//! float _TopSmoothness 0.5 range 0 1
//! colour _TopSpecular 0.2 0.2 0.2 1
//! colour _EdgeColor 0 0 0 0
//! float _EdgeSmoothness 0.5 range 0 1
//! colour _EdgeSpecular 0.2 0.2 0.2 1
//! tag RenderType Opaque queue 2000
//! pass cull=off
#ifdef VERTEX
out vec2 uv, share;  // from its middle: in its lengths; in its own width and length
void main() {
    share = aUv - 0.5;
    uv = aUv2;
    Place(aPoint, aNormal);
}
#else
in vec2 uv, share;
void main() {
    float hem = smoothstep(0.44, 0.445, max(abs(share.x) - 0.015, abs(share.y)));
    float c = cos(_LogoRotation), s = sin(_LogoRotation);
    vec2 at = mat2(c, s, -s, c) * (uv - 0.5 * (_LogoPosition.xy + vec2(0.0, 0.2))) * 10.0 / max(_LogoScale, 0.01) + 0.5;
    vec4 logo = texture(_LogoTex, at);
    float covers = at == clamp(at, 0.0, 1.0) ? logo.a * sqrt(_LogoColor.a) : 0.0;
    vec3 colour = mix(mix(_TopColor.rgb, logo.rgb * _LogoColor.rgb, covers), _EdgeColor.rgb, hem);
    vec3 sheen = mix(_TopSpecular.rgb, _EdgeSpecular.rgb, hem);
    vec3 normal = normalize(gl_FrontFacing ? worldNormal : -worldNormal);
    float across = 1.0 - abs(dot(normal, normalize(cameraPoint - worldPoint)));
    outColour = Lit(vec4(colour + sheen * (0.15 + 0.5 * across * across), 1.0), normal, mix(_TopSmoothness, _EdgeSmoothness, hem));
    MakeWay();
}
#endif
