#include "game/replay/viewer/editing/edit_item.h"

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
        if constexpr (requires { it.Start; }) range = {it.Start, it.End};
        else if constexpr (requires { it.From; }) range = {it.From, it.To};
        else if constexpr (requires { it.Sound; }) range = {it.Time, it.Time + SoundLength(it.Sound)};
    });
    return range;
}

void SetRange(ReplayEdit& edit, EditItem item, Range range) {
    item.Visit(edit, [&](auto& it) {
        if constexpr (requires { it.Start; }) it.Start = range.start, it.End = range.end;
        else if constexpr (requires { it.From; }) it.From = range.start, it.To = range.end;
        else if constexpr (requires { it.Sound; }) it.Time = range.start;
        if constexpr (requires { it.Auto; }) it.Auto = false;
    });
}

float SoundLength(std::string_view sound) {
    constexpr float DefaultSoundLength = 1.5f, MinSoundLength = 0.5f;
    const auto* const known = ReplaySfxCatalog::Find(sound);
    return std::max(MinSoundLength, known && known->Length > 0 ? known->Length : DefaultSoundLength);
}

}  // namespace game::ReplayEditing
