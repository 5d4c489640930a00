#pragma once

#include <string>
#include <vector>

#include "engine/net/parse/record.h"

// What the backend keeps of each picture that it has made. Texts are empty and files have no name where a record lacks them.
namespace game {

class GenerationRecord : public engine::Parse::Record {
public:
    using File = engine::Parse::File;
    using Map = engine::Parse::Map;

    std::string userPrompt() const { return TextOf("userPrompt"); }
    std::string truckName() const { return TextOf("truckName"); }
    std::vector<std::string> unknownWords() const { return TextsOf("unknownWords"); }  // of the prompt, to the painter

protected:
    std::string TextOf(std::string_view field) const;
    std::vector<std::string> TextsOf(std::string_view field) const;
    File FileOf(std::string_view field) const;
};

// The paint of a whole truck.
class ZOZizizaEvent final : public GenerationRecord {
public:
    std::string TransientKtx2Url;  // where its picture came from in this run of the game; no record keeps it

    std::string status() const { return TextOf("status"); }
    std::string promptType() const { return TextOf("promptType"); }
    std::string prefabName() const { return TextOf("prefabName"); }
    File resultFileJpg() const { return FileOf("resultFileJpg"); }
    File resultFilePng() const { return FileOf("resultFilePng"); }
    File resultFileKtx2() const { return FileOf("resultFileKtx2"); }
    File resultFileThumb() const { return FileOf("resultFileThumb"); }
    File iconFile() const { return FileOf("iconFile"); }  // of the truck that wears it
    File iconFileHd() const { return FileOf("iconFileHd"); }
    std::string truckSnapshotHash() const { return TextOf("truckSnapshotHash"); }  // of that truck
    std::string parentEvent() const { return TextOf("parentEvent"); }
    std::string editPrompt() const { return TextOf("editPrompt"); }
    std::vector<std::string> disabledToggles() const {
        return TextsOf("disabledToggles");
    }  // parts of the body that it leaves out
    bool IsEdit() const { return !parentEvent().empty(); }
};

// A flag, logo, poster or tyre.
class AIGenericEvent final : public GenerationRecord {
public:
    std::string maskKey() const { return TextOf("maskKey"); }
    File resultImage() const { return FileOf("resultImage"); }
    File resultImageKtx2() const { return FileOf("resultImageKtx2"); }
    File resultImageThumb() const { return FileOf("resultImageThumb"); }
    const Map& transparentDebug() const { return (*this)["transparentDebug"].Map(); }  // of flags: where each side lies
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
