// Draws triangles into a mask, where they lie by their points, in the colours of their corners.
//! pass cull=off test=off write=off blend=alpha screen
#ifdef VERTEX
out vec4 colour;
void main() {
    colour = aColour;
    Place(aPoint, aNormal);
}
#else
in vec4 colour;
void main() { outColour = colour; }
#endif
