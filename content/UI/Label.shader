// Letters and pictures of menus that stand in the scene, for materials of their own: those of the sprite kit. What corners
// hold is told in engine/ui/batch_shader.h.
//! texture _MainTex white
//! colour _Color 1 1 1 1 instance
//! colour _Tint 1 1 1 1 instance
//! float _Brightness 1 instance
//! tag queue 3000
//! pass cull=off write=off blend=premultiplied screen
#ifdef VERTEX
out vec2 uv;
flat out vec2 how;
out vec4 colour;
void main() {
    uv = aUv;
    how = aUv2;
    colour = aColour * _Color * _Tint * vec4(vec3(_Brightness), 1.0);
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec2 uv;
flat in vec2 how;
in vec4 colour;
void main() {
    vec4 texel = texture(_MainTex, uv);
    if (how.y >= 0.0) {  // a letter: its texture holds how far away its edge is
        vec2 place = uv * vec2(textureSize(_MainTex, 0));
        float pixel = max(length(dFdx(place)), length(dFdy(place))) + how.y;
        texel = vec4(1.0, 1.0, 1.0, clamp(0.5 + ((texel.r - 0.5) * 32.0 + how.x) / pixel, 0.0, 1.0));
    }
    vec4 c = texel * colour;
    outColour = vec4(c.rgb * c.a, c.a);
}
#endif
