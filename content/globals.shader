// Values that all shaders know by name, set with Shader::Globals, and functions that many of them need.
//! float _HighDetail 1
//! float _BestDetail 0
//! float _StochasticDetail 1
//! float _WheelDustTime 0
//! vector _WheelDustLightDir 0 1 0 0
//! float _BlurSize 2.5
//! float _HeightMap_MinHeight 0
//! float _HeightMap_MaxHeight 1
//! matrix _projectionMatrix
//! matrix _view
//! matrix _viewInv
//! texture _WheelDustRTA black
//! texture _WheelDustRTB black

// 1 by day, and next to nothing at night, when the scene's sun stands for the arena's floodlights. The fog tells which it is.
float Daylight() { return mix(0.05, 1.0, smoothstep(0.0, 0.42, fogColour.g)); }

#ifdef VERTEX
// The colour of a corner as light: corners hold it as it looks on the screen.
vec4 CornerColour() {
    vec3 c = aColour.rgb;
    return vec4(c * (c * (c * 0.305306 + 0.682171) + 0.012523), aColour.a);
}

// A tyre where it stands on something, all in its own space: what would lie below the ground moves up, at most as far as
// the rubber is thick, and the sides bulge beside it.
vec3 SquashTyre(vec3 point, vec3 contact, vec3 up, vec3 axle, float amount, float most, float bulge) {
    float above = dot(point - contact, up);
    float lift = amount * clamp(most - above, 0.0, most) * smoothstep(most * 3.0, 0.0, above);
    float side = dot(point, axle);
    return point + up * lift + axle * (side * lift * bulge);
}
#endif
