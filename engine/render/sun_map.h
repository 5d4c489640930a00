#pragma once

#include <cstdint>

namespace engine {

class Camera;
struct ViewBlock;

// Where the sun's light ends: the shadow map round the camera, drawn anew when that is due. Gives the number of samples
// that shaders take of it; 0: there is no map.
uint8_t UseSunMap(ViewBlock&, const Camera&);
uint8_t SunSamples(uint32_t layers);  // the number that UseSunMap would return, without drawing a map

}  // namespace engine
