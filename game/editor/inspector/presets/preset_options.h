#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/assets/data_asset.h"
#include "engine/core/task.h"
#include "engine/types/type.h"
#include "game/editor/inspector/names.h"
#include "game/framework/assets/asset_key.h"
#include "game/framework/localization/language_key.h"

namespace game {

// One of several options. A data component saves only its key.
struct PresetPropertyOption {
    std::string key;
    std::string displayName;                  // a language key
    bool hidden = true;                       // pickers leave it out; it is still found by its key
    std::string previewSpriteReference = {};  // the path of a picture; empty: it has none

    LanguageKey DisplayName() const { return LanguageKey::FromData(displayName); }
    AssetKey PreviewSpriteRuntimeKey() const { return previewSpriteReference; }

    static void Describe(engine::Type<PresetPropertyOption>&);
};
using IPresetOption = PresetPropertyOption;

// A list of options, in the order in which pickers show them. Keys are compared exactly.
class PresetPropertyOptions : public engine::DataAsset {
public:
    // Loads a sprite, or none. The caller owns it and its texture.
    using SpriteLoader = std::function<engine::Task<engine::Ref<engine::Sprite>>(std::string key, engine::Cancel)>;

    // For lists whose items are not values of the edited member, such as the player's own pictures. Each may be empty.
    std::function<void(const std::string& key)> onItemSelected;  // takes a pick, in place of the member
    std::function<std::string()> currentSelectionKey;            // empty: none of these is in use
    SpriteLoader thumbnailLoader, currentSelectionThumbnailLoader;
    std::string whenEmpty;          // a language key: what pickers say in place of a list without options
    engine::Event<> onDataChanged;  // the list was filled anew

    virtual int Count() const = 0;
    virtual const PresetPropertyOption& At(int index) const = 0;
    virtual engine::Task<> LoadAsync(engine::Cancel = {}) { co_return; }  // pickers ask for it before they show the list

    const std::string& Label() const { return runtimeLabel_.empty() ? Name() : runtimeLabel_; }
    void SetLabel(std::string label) { runtimeLabel_ = std::move(label); }

    int IndexOf(std::string_view key) const;                             // -1: it is unknown
    const PresetPropertyOption* TryFind(std::string_view key) const;     // nullptr: it is unknown
    const PresetPropertyOption& operator[](std::string_view key) const;  // unknown: the first. Throws for an empty list
    std::vector<std::string> Keys() const;                               // the keys of all options, hidden ones too

    // Replace a key that is unknown.
    void ValidateKey(std::string& key, std::string_view byDefault) const;
    // Replaces an unknown key by the first one, or by an empty text if there are fewer than two options
    void ValidateKey(std::string& key) const;

    void RaiseDataChanged() const { onDataChanged.Raise(); }

    static void Describe(engine::Type<PresetPropertyOptions>&);

private:
    std::string runtimeLabel_;
};

// A list whose options each stand for a T: a described struct, which names the type of the list's entries.
//     struct Skybox {
//         static constexpr const char* kEntryName = "Skybox+Entry";
//         ...
//     };
//     void SkyboxOptions::Describe(Type<SkyboxOptions>& t) { DescribeOptions(t.Name("SkyboxOptions")); }
template <class T> class PresetPropertyOptionsOf : public PresetPropertyOptions {
public:
    struct Entry : PresetPropertyOption {
        T data = {};

        static void Describe(engine::Type<Entry>& t) {
            t.Name(T::kEntryName).template Base<PresetPropertyOption>();
            t.Field("m_data", &Entry::data);
        }
    };

    std::vector<Entry> options;

    int Count() const final { return int(options.size()); }
    const Entry& At(int index) const final { return options.at(index); }

    const Entry* TryFind(std::string_view key) const {
        return static_cast<const Entry*>(PresetPropertyOptions::TryFind(key));
    }
    const Entry& operator[](std::string_view key) const {
        return static_cast<const Entry&>(PresetPropertyOptions::operator[](key));
    }

    // Open pickers don't hear of these: see RaiseDataChanged.
    void Add(PresetPropertyOption option, T data) { Insert(Count(), std::move(option), std::move(data)); }
    void Insert(int index, PresetPropertyOption option, T data) {
        options.insert(options.begin() + index, Entry{std::move(option), std::move(data)});
    }
    void Remove(int index) { options.erase(options.begin() + index); }

protected:
    template <class List> static void DescribeOptions(engine::Type<List>& t) {
        (void)&Entry::Describe;  // to mention it is what registers the entries
        t.template Base<PresetPropertyOptions>();
        t.Field("m_options", &PresetPropertyOptionsOf::options);
    }
};

}  // namespace game
