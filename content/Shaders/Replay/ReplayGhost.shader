// A truck that is not there: pale, clear where one looks straight at it, and bright along its outline.
//! texture _MainTex white
//! colour _Veil 0.55 0.85 1 0.22 "Tint"
//! tag RenderType Transparent queue 3000
//! pass blend=alpha write=off
#ifdef VERTEX
out vec2 uv;
void main() {
    uv = aUv;
    Place(aPoint, aNormal);
}
#else
in vec2 uv;
void main() {
    float rim = 1.0 - abs(dot(normalize(worldNormal), normalize(cameraPoint - worldPoint)));
    outColour = vec4(mix(texture(_MainTex, uv).rgb, _Veil.rgb, 0.4 + 0.6 * rim), _Veil.a + 0.4 * rim * rim);
}
#endif
