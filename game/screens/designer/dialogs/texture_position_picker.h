#pragma once

#include <any>
#include <array>
#include <functional>
#include <string>
#include <vector>

#include "engine/render/texture.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// The player puts a new picture into one of three places. Each change counts at once, and can be undone.
class TexturePositionPicker final : public UXMLDialog {
public:
    struct Slot {
        std::string title, currentId;
        const engine::Texture* currentPreview = nullptr;
    };
    struct Config {
        std::string titleText = "ASSIGN TO POSITION";
        engine::Ref<engine::Texture> newTexture = {};  // still belongs to the caller
        std::string newId = {};
        bool isFlag = false;  // of generated pictures only the upper half is shown, which is the flag's front
        std::array<Slot, 3> slots = {};
        std::function<void(int)> apply = {}, clear = {};
        std::function<std::any(int)> capture = {};  // returns what the place shows, so that it can be restored
        std::function<void(int, const std::any&)> restore = {};
        std::function<void(bool committed)> closed = {};  // called once, when the dialog closes
    };

    static TexturePositionPicker& Open(Config);
    static void Describe(engine::Type<TexturePositionPicker>&);

private:
    struct State {
        std::string id;
        engine::Ref<const engine::Texture> preview;
    };
    struct Change {
        int slot;
        State before;
        std::any snapshot;
    };

    int PanelSortingOrder() const override { return 32100; }
    std::string DialogRootName() const override { return "picker-root"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void Take(int slot, State now);
    void Undo();
    void Leave(bool committed);
    void Refresh() const;

    Config config_;
    std::array<State, 3> original_, current_;
    std::vector<Change> undo_;
    bool committed_ = false;
};

}  // namespace game
