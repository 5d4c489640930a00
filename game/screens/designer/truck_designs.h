#pragma once

namespace game {

class ZOZizizaGeneratorUI;

// Open the designers of what goes with the truck on the designer's stage. The screen steps aside until they close.
void DesignFlag(ZOZizizaGeneratorUI&);    // designs a flag for one of the truck's poles
void DesignPoster(ZOZizizaGeneratorUI&);  // designs a poster to hang on the wall, or to share

}  // namespace game
