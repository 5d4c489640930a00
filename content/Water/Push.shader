// What dips into water, as the camera that draws the waves sees it: a trough, in shares of the water's depth.
//! float _Low 0 instance "Deeper than that"
//! float _High 0 instance "Less deep"
//! pass cull=off test=off write=off screen
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() { outColour = vec4(_High, 0.6 - _Low, 0.0, 1.0); }
#endif
