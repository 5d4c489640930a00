#pragma once

#include "game/replay/library/imported_media.h"

// What importing media and storing them need from each other.
namespace game::ImportedMedia {

int ImportsUnderWay();                                   // unused media aren't deleted while there are any
void SaveInfo(const std::string& id, const MediaInfo&);  // enters it into the library

}  // namespace game::ImportedMedia
