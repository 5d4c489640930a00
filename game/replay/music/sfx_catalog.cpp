#include "game/replay/music/sfx_catalog.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/replay/music/catalogue.h"

using namespace engine;

namespace game::ReplaySfxCatalog {

struct Bank {
    std::vector<Sound> sounds;

    static void Describe(Type<Bank>& t) { t.Name("ReplaySfxCatalog.Bank"), t.Field("Sounds", &Bank::sounds); }
};

std::span<const Sound> Sounds() { return Catalogue<Bank>("Replay/ReplaySfx").sounds; }

const Sound* Find(std::string_view id) {
    const auto found = std::ranges::find(Sounds(), id, &Sound::id);
    return id.empty() || found == Sounds().end() ? nullptr : &*found;
}

std::string CategoryKey(std::string_view category) {
    std::string key = "replay_sfx_cat_";
    for (const unsigned char letter : category) key += char(std::tolower(letter));
    return key;
}

bool Sound::HasTag(std::string_view tag) const { return std::ranges::count(tags, tag); }

void Sound::Describe(Type<Sound>& t) {
    t.Name("ReplaySfxCatalog.Sound");
    t.Field("Id", &Sound::id), t.Field("Category", &Sound::category), t.Field("NameKey", &Sound::nameKey);
    t.Field("Address", &Sound::address), t.Field("Length", &Sound::length), t.Field("Tags", &Sound::tags);
}

}  // namespace game::ReplaySfxCatalog
