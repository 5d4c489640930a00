#include "game/editor/inspector/presets/preset_options.h"

using namespace engine;

namespace game {

int PresetPropertyOptions::IndexOf(std::string_view key) const {
    for (int i = 0; i < Count(); i++)
        if (At(i).key == key) return i;
    return -1;
}

const PresetPropertyOption* PresetPropertyOptions::TryFind(std::string_view key) const {
    const int index = IndexOf(key);
    return index < 0 ? nullptr : &At(index);
}

const PresetPropertyOption& PresetPropertyOptions::operator[](std::string_view key) const {
    if (Count() == 0) throw NullArgument("There are no preset options to choose from.");
    return At(std::max(IndexOf(key), 0));
}

std::vector<std::string> PresetPropertyOptions::Keys() const {
    std::vector<std::string> keys;
    for (int i = 0; i < Count(); i++) keys.push_back(At(i).key);
    return keys;
}

void PresetPropertyOptions::ValidateKey(std::string& key, std::string_view byDefault) const {
    if (IndexOf(key) < 0) key = byDefault;
}

void PresetPropertyOptions::ValidateKey(std::string& key) const { ValidateKey(key, Count() >= 2 ? At(0).key : ""); }

void PresetPropertyOption::Describe(Type<PresetPropertyOption>& t) {
    t.Name("PresetPropertyOption");
    t.Field("m_key", &PresetPropertyOption::key);
    t.Field("m_displayName", &PresetPropertyOption::displayName);
    t.Field("m_hidden", &PresetPropertyOption::hidden);
    t.Field("m_previewSpriteReference", &PresetPropertyOption::previewSpriteReference);
}

void PresetPropertyOptions::Describe(Type<PresetPropertyOptions>& t) {
    t.Name("PresetPropertyOptions").Base<DataAsset>();
    t.Field("m_runtimeLabel", &PresetPropertyOptions::runtimeLabel_);
}

}  // namespace game
