#include "game/editor/inspector/global_properties.h"

#include <algorithm>
#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"

using namespace engine;

namespace game {
namespace {

struct Entry {
    Ref<IInspectable> item;
    std::string tag;
    bool operator==(const Entry&) const = default;
};
std::vector<Entry> entries;

}  // namespace

void GlobalProperties::Register(IInspectable& item, std::string_view tag) {
    const Entry entry{&item, std::string(tag)};
    if (tag.empty() || std::ranges::count(entries, entry)) return;
    entries.push_back(entry);
    OnRegistered.Raise(item, tag);
}

void GlobalProperties::Unregister(IInspectable& item, std::string_view tag) {
    if (!tag.empty() && std::erase(entries, Entry{&item, std::string(tag)})) OnUnregistered.Raise(item, tag);
}

List<IInspectable*> GlobalProperties::Under(std::string_view tag) {
    List<IInspectable*> items;
    for (const Entry& entry : entries)
        if (entry.item && entry.tag == tag) items.push_back(entry.item.Get());
    return items;
}

}  // namespace game
