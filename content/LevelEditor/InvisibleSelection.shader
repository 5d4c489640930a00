// Draws nothing, but the player can still click on it: the editor finds what was clicked with another shader.
//! tag RenderType Transparent queue 3000
//! pass blend=alpha write=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(0.0); }
#endif
