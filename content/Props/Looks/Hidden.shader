// What a level's maker sees of a prop that players don't.
//! colour _DisabledColor 0.5 0.5 1 0.5 instance "Colour"
//! tag RenderType Transparent queue 3000
//! pass blend=alpha write=off
#ifdef VERTEX
out vec4 colour;
void main() {
    Place(aPoint, aNormal);
    colour = vec4(_DisabledColor.rgb * (0.75 + 0.25 * worldNormal.y), _DisabledColor.a);
}
#else
in vec4 colour;
void main() { outColour = colour; }
#endif
