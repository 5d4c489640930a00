// The editor's arrows and rings, in the colours of their corners and in front of everything.
//! tag queue 4000
//! pass cull=off write=off test=always blend=alpha screen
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
