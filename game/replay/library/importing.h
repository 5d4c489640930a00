#pragma once

#include "game/replay/library/imported_media.h"

// Between the imports and the store of what they bring.
namespace game::ImportedMedia {

int ImportsUnderWay();                                   // unused media aren't deleted while there are any
void SaveInfo(const std::string& id, const MediaInfo&);  // enters it into the library

}  // namespace game::ImportedMedia
