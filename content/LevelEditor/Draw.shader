// Guide lines of the level editor, in the colours of their corners. The second pass lets through what lies behind.
//! tag queue 3000
//! pass cull=off write=off screen
//! pass cull=off write=off blend=alpha screen
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = aColour;
    gl_Position = ToPicture(ToWorld(aPoint));
}
#else
in vec4 colour;
void main() { outColour = colour; }
#endif
