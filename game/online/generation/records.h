#pragma once

#include <string>
#include <vector>

#include "engine/net/parse/record.h"

// The backend's records of the pictures that it has made. If a record lacks a text or a file, the text is empty, or the file
// has no name.
namespace game {

class GenerationRecord : public engine::Parse::Record {
public:
    using File = engine::Parse::File;
    using Map = engine::Parse::Map;

    std::string userPrompt() const { return TextOf("userPrompt"); }
    std::string truckName() const { return TextOf("truckName"); }
    // Words of the prompt that the painter didn't know
    std::vector<std::string> unknownWords() const { return TextsOf("unknownWords"); }

protected:
    std::string TextOf(std::string_view field) const;
    std::vector<std::string> TextsOf(std::string_view field) const;
    File FileOf(std::string_view field) const;
};

// The paint of a whole truck.
class ZOZizizaEvent final : public GenerationRecord {
public:
    std::string TransientKtx2Url;  // the address that the picture was loaded from in this run of the game. Never stored

    std::string status() const { return TextOf("status"); }
    std::string promptType() const { return TextOf("promptType"); }
    std::string prefabName() const { return TextOf("prefabName"); }
    File resultFileJpg() const { return FileOf("resultFileJpg"); }
    File resultFilePng() const { return FileOf("resultFilePng"); }
    File resultFileKtx2() const { return FileOf("resultFileKtx2"); }
    File resultFileThumb() const { return FileOf("resultFileThumb"); }
    File iconFile() const { return FileOf("iconFile"); }  // a picture of the truck with this livery
    File iconFileHd() const { return FileOf("iconFileHd"); }
    std::string truckSnapshotHash() const { return TextOf("truckSnapshotHash"); }  // the state of the truck on that picture
    std::string parentEvent() const { return TextOf("parentEvent"); }
    std::string editPrompt() const { return TextOf("editPrompt"); }
    // parts of the truck's body that this livery leaves out
    std::vector<std::string> disabledToggles() const { return TextsOf("disabledToggles"); }
    bool IsEdit() const { return !parentEvent().empty(); }
};

// A flag, logo, poster or tyre.
class AIGenericEvent final : public GenerationRecord {
public:
    std::string maskKey() const { return TextOf("maskKey"); }
    File resultImage() const { return FileOf("resultImage"); }
    File resultImageKtx2() const { return FileOf("resultImageKtx2"); }
    File resultImageThumb() const { return FileOf("resultImageThumb"); }
    // For flags: where each side is in the picture
    const Map& transparentDebug() const { return (*this)["transparentDebug"].Map(); }
    const Map& selectedPills() const { return (*this)["selectedPills"].Map(); }
};

// A texture for a kind of surface.
class AITextureEvent final : public GenerationRecord {
public:
    std::string tag() const { return TextOf("tag"); }
    File resultFile() const { return FileOf("resultFile"); }
    File iconFile() const { return FileOf("iconFile"); }
};

// "Render this as a design: flames" is "flames". Prompts are stored with such a beginning.
std::string UnwrapType(const std::string& prompt);

}  // namespace game
