#pragma once

#include "game/replay/library/imported_media.h"

// Between the imports and the store of what they bring.
namespace game::ImportedMedia {

int ImportsUnderWay();                                   // nothing is collected meanwhile
void SaveInfo(const std::string& id, const MediaInfo&);  // makes it an item

}  // namespace game::ImportedMedia
