// Everything that needs nothing special: texture, colour, the colour of the corners, gloss, and light of its own.
//! texture _MainTex white "Picture"
//! colour _Color 1 1 1 1 instance "Colour"
//! float _Smoothness 0.3 range 0 1 "Gloss"
//! float _Metallic 0 range 0 1 "Metal"
//! texture _BumpMap bump "Normals"
//! colour _EmissionColor 0 0 0 1 "Light of its own"
//! keyword _EMISSION _NORMALMAP _WORN _OPENS _MAKES_WAY
//! texture _Noise noise
//! tag RenderType Opaque queue 2000
//! pass cull=_Cull blend=_SrcBlend,_DstBlend write=_ZWrite
#ifdef VERTEX
out vec2 uv;
out vec4 colour;
#ifdef _NORMALMAP
out vec4 tangent;
#endif
#ifdef _WORN
out vec3 place;
#endif
void main() {
#ifdef _WORN
    place = aPoint;
#endif
    uv = aUv * _MainTex_ST.xy + _MainTex_ST.zw;
    colour = CornerColour() * _Color;
#if SHADING == 0
    colour.a = _Color.a;  // gloss does not show there
#endif
    Place(aPoint, aNormal);
#ifdef _NORMALMAP
    tangent = vec4(TurnToWorld(aTangent.xyz), aTangent.w);
#endif
}
#else
in vec2 uv;
in vec4 colour;
#ifdef _NORMALMAP
in vec4 tangent;
#endif
#ifdef _WORN
in vec3 place;

// Scuffs and stains that move along with the shape: an even colour looks like plastic. 1 is clean.
float Worn() {
    vec2 at = vec2(place.x + 0.6 * place.y, place.z - 0.8 * place.y);
    float spots = texture(_Noise, at * 0.13).r + texture(_Noise, at * 0.9 + 0.3).r + 1.5 * texture(_Noise, at * 7.0).r;
    return 1.0 + 0.6 * (spots - 1.75);
}
#endif
void main() {
#if SHADING == 0 && !defined(_EMISSION)
    outColour = Lit(colour * texture(_MainTex, uv), worldNormal, 0.0);
#else
    // The opacity of a corner says how glossy it is, so that rubber and chrome can share a mesh.
    Surface s = Plain(vec4(colour.rgb, _Color.a) * texture(_MainTex, uv), worldNormal, _Smoothness * colour.a);
    s.metal = _Metallic;
#if defined(_NORMALMAP) && SHADING > 0
    vec3 bump = texture(_BumpMap, uv).xyz * 2.0 - 1.0;
    vec3 side = cross(s.normal, tangent.xyz) * tangent.w;
    s.normal = normalize(tangent.xyz * bump.x + side * bump.y + s.normal * bump.z);
#endif
#ifdef _EMISSION
    s.glow = _EmissionColor.rgb;
#endif
#ifdef _WORN
    float worn = Worn();
    s.colour *= worn, s.glow *= worn;
#endif
    outColour = Lit(s);
#endif
#ifdef _OPENS
    if (Opens()) discard;
#endif
#ifdef _MAKES_WAY
    MakeWay();
#endif
}
#endif
