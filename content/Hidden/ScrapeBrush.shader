// Stamps a brush onto the paint of a body. The mesh lies spread out in its texture, and each texel asks whether the place
// on the body that it shows is under the brush. Pass 0 marks, pass 1 leaves a colour.
//! texture _BrushTex white
//! vector _StampCenter 0 0 0 0
//! vector _StampAlong 1 0 0 0
//! vector _StampPerp 0 0 1 0
//! vector _StampNormal 0 1 0 0
//! float _HalfLen 0.1
//! float _HalfWidth 0.1
//! float _BrushAmt 1
//! vector _Channel 1 0 0 0
//! vector _ClipOffset 0 0 0 0
//! float _SliceCap 0
//! colour _DepositTint 0.3 0.25 0.2 1
//! pass name=Mask cull=off test=off write=off blend=1,6
//! pass name=Deposit cull=off test=off write=off blend=alpha
#ifdef VERTEX
out vec3 place;
out vec3 face;
void main() {
    place = aPoint;
    face = aNormal;
    gl_Position = vec4(aUv * 2.0 - 1.0 + _ClipOffset.xy, 0.0, 1.0);
}
#else
in vec3 place;
in vec3 face;
void main() {
    vec3 away = place - _StampCenter.xyz;
    vec2 at = vec2(dot(away, _StampAlong.xyz) / _HalfLen, dot(away, _StampPerp.xyz) / _HalfWidth);
    // Not through the body to its other side. The normal is that of the contact: it looks into the body.
    if (any(greaterThan(abs(at), vec2(1.0))) || dot(face, _StampNormal.xyz) > -0.2) discard;
    if (abs(dot(away, _StampNormal.xyz)) > max(_HalfLen, _HalfWidth) * 0.75 + 0.02) discard;
    float brush = texture(_BrushTex, at * 0.5 + 0.5).r * _BrushAmt;
    if (_SliceCap > 0.0) brush = min(brush, _SliceCap);  // many strokes together bare the metal, one does not
#if PASS == 0
    outColour = _Channel * brush;
#else
    outColour = vec4(_DepositTint.rgb, brush * _DepositTint.a);
#endif
}
#endif
