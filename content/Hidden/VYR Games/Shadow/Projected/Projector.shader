// Throws a shadow that was drawn from the light: what it falls on keeps only the light of the sky.
//! texture _ShadowTex black
//! float _BlurAmount 0.0005
//! vector _ProjectorDir 0 -1 0 0
//! keyword PROJECTED_SHADOW_SIMPLE PROJECTED_SHADOW_HARD PROJECTED_SHADOW_ALIASED PROJECTED_SHADOW_SOFT
//! tag queue 2450
//! pass blend=multiply write=off test=lessequal
#ifdef VERTEX
out vec3 at;
out float most;  // how much of it there is: faces that look away from the light are dark already
void main() {
    Place(aPoint, aNormal);
    at = InProjector(worldPoint);
    most = smoothstep(0.0, 0.25, -dot(worldNormal, normalize(_ProjectorDir.xyz))) * (1.0 - FogAt(distance(worldPoint, cameraPoint)));
}
#else
in vec3 at;
in float most;
void main() {
    if (any(greaterThan(abs(at - 0.5), vec3(0.5)))) discard;
    float shadow = texture(_ShadowTex, at.xy).r;
#if defined(PROJECTED_SHADOW_SOFT) || defined(PROJECTED_SHADOW_ALIASED)
    // Softer the further it falls.
    float blur = _BlurAmount * (1.0 + 8.0 * max(at.z - 0.25, 0.0));
    #if SHADING == 0
    shadow = 0.25 * (texture(_ShadowTex, at.xy + vec2(blur, blur * 9.0)).r + texture(_ShadowTex, at.xy + vec2(-blur, -blur * 9.0)).r +
                     texture(_ShadowTex, at.xy + vec2(blur * 9.0, -blur)).r + texture(_ShadowTex, at.xy + vec2(-blur * 9.0, blur)).r);
    #else
    for (int i = 0; i < 8; i++) {
        float angle = float(i) * 0.7854;
        shadow += texture(_ShadowTex, at.xy + vec2(cos(angle), sin(angle)) * blur * (i % 2 == 0 ? 16.0 : 9.0)).r;
    }
    shadow /= 9.0;
    #endif
#endif
    outColour = vec4(mix(vec3(1.0), vec3(0.1, 0.105, 0.125), shadow * most), 1.0);
}
#endif
