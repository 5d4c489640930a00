// The ground is darker where something stands on it: a disc that lies under it, and vanishes when it is knocked over.
//! float _Radius 0.95 "Metres"
//! tag RenderType Transparent queue 2450
//! pass blend=alpha write=off
#ifdef VERTEX
out vec3 shade;  // where on the disc, in shares of its radius; how dark
void main() {
    Place(aPoint, aNormal);
    shade = vec3(aPoint.xz / _Radius,
                 0.92 * smoothstep(0.9, 0.97, worldNormal.y) * (1.0 - FogAt(length(worldPoint - cameraPoint))));
}
#else
in vec3 shade;
void main() { outColour = vec4(vec3(0.0), shade.z * (1.0 - smoothstep(0.45, 1.0, length(shade.xy)))); }
#endif
