// Values that all shaders know by name, set with Shader::Globals. Functions that many of them need stand below.
//! float _HighDetail 1
//! float _BestDetail 0
//! float _StochasticDetail 1

#ifdef VERTEX
// The colour of a corner as light: corners hold it as it looks on the screen.
vec4 CornerColour() {
    vec3 c = aColour.rgb;
    return vec4(c * (c * (c * 0.305306 + 0.682171) + 0.012523), aColour.a);
}
#endif
