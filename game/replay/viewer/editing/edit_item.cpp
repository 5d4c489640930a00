#include "game/replay/viewer/editing/edit_item.h"

#include "game/replay/assets/replay_ai.h"
#include "game/replay/assets/replay_assets.h"
#include "game/replay/music/sfx_catalog.h"

namespace game::ReplayEditing {

bool RemoveItem(ReplayEdit& edit, EditItem item) {
    bool removed = false;
    item.Visit(edit, [&]<class T>(T&) {
        std::vector<T>& list = edit.*kListOf<T>;
        list.erase(list.begin() + item.index);
        removed = true;
    });
    return removed;
}

std::optional<Range> TryRange(ReplayEdit& edit, EditItem item) {
    std::optional<Range> range;
    item.Visit(edit, [&](const auto& it) {
        if constexpr (requires { it.start; }) range = {it.start, it.end};
        else if constexpr (requires { it.from; }) range = {it.from, it.to};
        else if constexpr (requires { it.sound; }) range = {it.time, it.time + SoundLength(it.sound)};
    });
    return range;
}

void SetRange(ReplayEdit& edit, EditItem item, Range range) {
    item.Visit(edit, [&](auto& it) {
        if constexpr (requires { it.start; }) it.start = range.start, it.end = range.end;
        else if constexpr (requires { it.from; }) it.from = range.start, it.to = range.end;
        else if constexpr (requires { it.sound; }) it.time = range.start;
        if constexpr (requires { it.automatic; }) it.automatic = false;
    });
}

float SoundLength(std::string_view sound) {
    constexpr float DefaultSoundLength = 1.5f, MinSoundLength = 0.5f;
    const auto* const known = ReplaySfxCatalog::Find(sound);
    const auto* const asset = known ? nullptr : ReplayAssets::Find(sound);
    const auto made = ReplayAI::Find(sound);
    const float length = known ? known->length : asset ? asset->length : made ? made->duration : 0;
    return std::max(MinSoundLength, length > 0 ? length : DefaultSoundLength);
}

}  // namespace game::ReplayEditing
