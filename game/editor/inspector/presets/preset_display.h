#pragma once

#include <memory>

#include "game/editor/inspector/presets/preset_options.h"
#include "game/framework/assets/resource_handle.h"

// The base of all rows and pickers for presets.
namespace game {

// Lists that a picker shows side by side. The first is the bound one: its keys are the values of the edited member.
using PresetTabs = std::vector<engine::Ref<PresetPropertyOptions>>;

struct PresetSelection {
    int index = 0;  // the index of the tab
    PresetPropertyOptions* tab = nullptr;
    std::string key;
};

// The tab to show: the last other tab with an item that is in use, or else the member's own tab with its value.
PresetSelection ResolveSelectionTab(const PresetTabs&, std::string memberValue);

// The picture of an option, for as long as it is shown. It comes later: what arrives after another one was asked for is
// released unseen.
class PresetPicture {
public:
    using Shower = std::function<void(engine::Sprite*)>;  // nullptr: show none

    // The warning for a failed load begins with `warning`.
    PresetPicture(const char* warning, Shower show) : warning_(warning), show_(std::move(show)) {}
    PresetPicture(const PresetPicture&) = delete;
    ~PresetPicture() { Drop(); }

    // These do nothing if the picture is shown or being loaded already.
    void ShowOption(const PresetPropertyOptions&, const IPresetOption&);  // shows an option in a picker
    void ShowSelection(const PresetSelection&, const IPresetOption*);     // shows the selection in a row
    void Clear();

    bool Asked() const { return request_ != nullptr; }  // false: what is shown has no picture
    bool Loading() const;

private:
    struct Request;

    void Ask(const PresetPropertyOptions&, const PresetPropertyOptions::SpriteLoader&, const std::string& key,
             const IPresetOption*);
    void Drop();
    static engine::Task<> Load(std::shared_ptr<Request>, PresetPropertyOptions::SpriteLoader);

    const char* warning_;
    Shower show_;
    std::shared_ptr<Request> request_;
};

}  // namespace game
