// Dark panes: one sees through them, less at flat angles, and not at all from inside.
//! colour _Color 0.05 0.065 0.075 1 "Colour"
//! float _Alpha 0.72 range 0 1 "Opacity"
//! texture _MainTex black "Logo"
//! vector _SideLogo 0 0 0 0 "Where it stands on the side panes: z, y, size"
//! vector _RearLogo 0 0 0 0 "And on the rear one: z, y, size"
//! tag RenderType Transparent queue 3000
//! pass blend=5,10 write=off
#ifdef VERTEX
out vec3 logo;  // where on it; z: this pane has it
void main() {
    bool side = abs(aNormal.x) > 0.6, rear = !side && aNormal.z < -0.2;
    vec3 place = side ? _SideLogo.xyz : _RearLogo.xyz;
    vec2 on = vec2(side ? sign(aNormal.x) * (aPoint.z - place.x) : aPoint.x, aPoint.y - place.y);
    logo = vec3(on / max(place.z, 0.001) + 0.5, (side || rear) && place.z > 0.0 ? 1.0 : 0.0);
    Place(aPoint, aNormal);
}
#else
in vec3 logo;
void main() {
    float across = 1.0 - abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    vec4 pane = vec4(_Color.rgb, mix(_Alpha, 1.0, across * across * across));
    if (logo.z > 0.99 && logo.xy == clamp(logo.xy, 0.0, 1.0)) {
        vec4 sticker = textureLod(_MainTex, logo.xy, 1.0);
        pane = mix(pane, vec4(sticker.rgb, 1.0), sticker.a);
    }
    pane.a *= smoothstep(1.4, 1.8, distance(worldPoint, cameraPoint));  // or the driver sees splinters of their rims
    outColour = Lit(pane, worldNormal, 1.0);
    MakeWay();
}
#endif
