// Heights as red, from above.
//! pass cull=off
#ifdef VERTEX
void main() { Place(aPoint, aNormal); }
#else
void main() {
    outColour = vec4((worldPoint.y - _HeightMap_MinHeight) / max(_HeightMap_MaxHeight - _HeightMap_MinHeight, 0.0001), 0.0, 0.0, 1.0);
}
#endif
