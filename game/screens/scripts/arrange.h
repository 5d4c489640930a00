#pragma once

#include "game/framework/ui/uxml_dialog.h"
#include "game/scripting/host/ui/view.h"

namespace game {

// Lets the maker of a level move and resize by hand what their scripts show, while the test drive stands still. Each change
// goes into the document of the script at once.
class UiArrange final : public UXMLDialog {
public:
    static bool Begin();  // works only during a test drive. True: the dialog is open
    static void End();
    static inline constinit engine::Event<bool> activeChanged;

    // Puts a document into the open level. The level sets it.
    static inline std::function<void(const std::string& entryId, const std::string& file, std::string text)> save;

    void OnUnwire() override;
    void OnUpdate() override;
    static void Describe(engine::Type<UiArrange>&);

private:
    struct Piece {
        ModScriptPtr script;
        std::shared_ptr<ScriptUiView> view;
        int index = -1;  // index among the bindings of the view's content
    };
    struct Step {
        std::string entryId, file, before, after;
    };

    std::string UxmlResourcePath() const override { return "UI/ScriptArrange"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;

    void Press(doc::PointerDown&);
    void Move(doc::PointerMove&);
    void Drop();
    void Put(engine::Rect box);
    void Undo();
    void Redo();

    std::vector<Piece> Under(engine::Vec2) const;  // the pieces under this point, the outermost first
    doc::Ptr<doc::Element> ElementOf(const Piece&) const;
    engine::Rect BoxOf(const Piece&) const;
    engine::Rect Wanted() const;

    Piece chosen_;
    // For each finger, where it went down and where it is now
    std::map<int, std::pair<engine::Vec2, engine::Vec2>> fingers_;
    engine::Rect before_;  // the place of the dragged piece before the drag
    bool sizes_ = false, again_ = false, snaps_ = true;
    std::vector<Step> steps_;
    std::size_t done_ = 0;  // how many of the steps are in effect; the others can be done again
    bool menuWasShown_ = false, wasPaused_ = false;
    engine::Subscription testEnds_;
};

}  // namespace game
