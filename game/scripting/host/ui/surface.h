#pragma once

#include "engine/ui/doc/document.h"
#include "game/scripting/host/ui/input_guard.h"
#include "game/scripting/host/ui/text_field_notes.h"

namespace game {

namespace doc = engine::ui::doc;

// The panel on which all scripts show their things. Its settings are "UI/mods/PanelSettings", and it lies under the game's
// own panels.
class UiToolkitSurface {
public:
    UiToolkitSurface(doc::PanelSettings&, const IScriptUiArea* = nullptr, engine::Transform* parent = nullptr);
    UiToolkitSurface(const UiToolkitSurface&) = delete;
    ~UiToolkitSurface();

    void Tick();  // each frame
    void SetPaused(bool paused) { root_->Class("game-paused", paused); }

    // A layer over the whole screen, or `confined` to its safe area. It clips its contents. Remove deletes it.
    doc::Ptr<doc::Element> AddLayer(std::string_view name, bool confined);

    const IScriptUiArea* const area;   // null: the game reserves nothing
    doc::Word narrowClass = "narrow";  // the root has it on a screen that is narrower than 3 to 2

private:
    engine::Ref<doc::Document> document_;
    doc::Ptr<doc::Element> root_, safe_;
    TextFieldNotes notes_;
};

// Whether documents are laid out by the rules for ".narrow".
constexpr bool IsNarrow(engine::Size screen) { return 2 * screen.width < 3 * screen.height; }

// Makes an element that fills its parent and lets pointers through.
doc::Ptr<doc::Element> MakeOverlay(std::string_view name);

}  // namespace game
