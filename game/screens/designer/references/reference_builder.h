#pragma once

#include <map>
#include <string>
#include <vector>

#include "game/framework/localization/language_key.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/screens/designer/references/reference_compositor.h"

namespace game {

// The player puts pictures onto panels of the truck, as an example for its paint. The truck stays in view beside it: a tap
// on it chooses the panel.
class AIReferenceBuilderOverlay final : public UXMLDialog {
public:
    struct BuildResult {
        engine::Bytes compositeJpeg;  // empty: nothing was built
    };
    struct Truck {
        const engine::MeshData& body;
        const engine::Texture *labels, *primer;
        std::map<int, std::string> panelNames;
    };

    static AIReferenceBuilderOverlay& Open(Truck);  // wait for its result afterwards

    std::function<void()> requestAddImage;  // asks for a picture, which AddLayerForActivePanel then gets
    // Called with the picture that the truck should show in the meantime
    std::function<void(engine::Texture&)> compositeChanged;

    void SetActivePanel(int panel);
    void AddLayerForActivePanel(engine::Image);

    void OnUpdate() override;
    static void Describe(engine::Type<AIReferenceBuilderOverlay>&);

private:
    using Vec2 = engine::Vec2;
    struct Snapshot {
        std::vector<ReferenceLayer> layers;
        int active, panel;
    };
    enum class DragMode { None, Corner, Body, Gesture };

    int PanelSortingOrder() const override { return 31000; }
    std::string DialogRootName() const override { return "overlay-root"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;
    bool OnBackRequested() override;

    engine::Rect PartOnStage() const;  // the part of the stage that shows the panel
    Vec2 ToStage(Vec2 uv) const;
    Vec2 ToAtlas(Vec2 stage) const;
    std::vector<int> OnPanel() const;  // places of the layers on the active panel, from below
    void LetGo();
    void PushUndo();
    void Undo();
    void Cycle();
    void Delete();
    void Refresh();  // updates everything in the next frame
    void ShowNow();
    void Say(const LanguageKey&) const;
    void Press(doc::PointerDown&);
    void Move(const doc::PointerMove&);
    void Lift(const doc::PointerUp&);
    void Turn(doc::Wheel&);
    void Finish();

    std::optional<ReferenceCompositor> compositor_;
    engine::Image primer_;
    std::map<int, std::string> panelNames_;
    std::vector<ReferenceLayer> layers_;  // the lowest layer first
    std::vector<Snapshot> undo_;
    int active_ = -1, activePanel_ = 0;  // index in layers_, or -1; id of a panel
    engine::Rect bounds_{0, 0, 1, 1};    // the panel's place on the plan
    engine::Ref<engine::Texture> worn_, shown_;
    doc::Ptr<doc::Element> stage_;
    bool stale_ = false;

    DragMode drag_ = DragMode::None;
    int corner_ = 0;
    std::vector<std::pair<int, Vec2>> pointers_;  // fingers and mouse on the stage, in the order in which they came down
    bool moved_ = false;
    double wheelTurned_ = 0;  // when the mouse wheel was last turned, by Time::Unscaled()
};

}  // namespace game
