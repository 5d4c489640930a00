#pragma once

#include <optional>
#include <tuple>

#include "game/replay/edit/replay_edit.h"

namespace game::ReplayEditing {

// The lists of an edit whose items stand on the timeline.
inline constexpr std::tuple kLists{&ReplayEdit::cameraRegions, &ReplayEdit::cameraKeys, &ReplayEdit::speeds,
                                   &ReplayEdit::transitions,   &ReplayEdit::effects,    &ReplayEdit::overlays,
                                   &ReplayEdit::audio,         &ReplayEdit::sounds,     &ReplayEdit::repeats};
template <class T> inline constexpr auto kListOf = std::get<std::vector<T> ReplayEdit::*>(kLists);

// Identifies an item of an edit by its list and its index, or is empty. The index is wrong as soon as an earlier item is
// removed.
struct EditItem {
    int list = -1, index = -1;

    template <class T> static constexpr int ListNumber() {
        return std::apply(
            [](auto... lists) {
                int number = 0;
                (void)(... || (std::is_same_v<decltype(lists), std::vector<T> ReplayEdit::*> || (number++, false)));
                return number;
            },
            kLists);
    }
    template <class T> static EditItem At(std::size_t index) { return {ListNumber<T>(), int(index)}; }
    template <class T> static EditItem Of(const ReplayEdit& edit, const T* item) {
        return item ? At<T>(item - (edit.*kListOf<T>).data()) : EditItem();
    }

    explicit operator bool() const { return list >= 0; }
    template <class... T> bool Is() const { return (... || (list == ListNumber<T>())); }
    template <class T> T* In(ReplayEdit& edit) const {  // nullptr: the item is of another kind, or was removed
        std::vector<T>& items = edit.*kListOf<T>;
        return Is<T>() && index < int(items.size()) ? &items[index] : nullptr;
    }
    // Calls `use` with the item in its own type, if it exists.
    template <class F> void Visit(ReplayEdit& edit, F use) const {
        const auto one = [&]<class T>(std::vector<T> ReplayEdit::*) {
            if (T* item = In<T>(edit)) use(*item);
        };
        std::apply([&](auto... lists) { (one(lists), ...); }, kLists);
    }
    bool operator==(const EditItem&) const = default;
};

template <class T> EditItem Append(ReplayEdit& edit, T item) {
    (edit.*kListOf<T>).push_back(std::move(item));
    return EditItem::At<T>((edit.*kListOf<T>).size() - 1);
}
bool RemoveItem(ReplayEdit&, EditItem);  // false: the edit had no such item

struct Range {
    float start = 0, end = 0;

    static Range Between(float a, float b) { return {std::min(a, b), std::max(a, b)}; }
    float Length() const { return end - start; }
    bool Holds(float time) const { return start <= time && time < end; }
    // Ranges that only touch don't overlap
    bool Overlaps(Range other) const { return start < other.end && end > other.start; }
};
std::optional<Range> TryRange(ReplayEdit&, EditItem);  // keys and transitions have none
void SetRange(ReplayEdit&, EditItem, Range);           // the item then counts as the player's, not the director's

float SoundLength(std::string_view sound);
inline int LaneOf(const ReplayAudio& clip) { return std::clamp(clip.lane, 0, 2); }

}  // namespace game::ReplayEditing
