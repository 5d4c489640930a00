#pragma once

#include "game/screens/designer/dialogs/generation_dialog.h"

namespace game {

class TruckLivePreviewRenderer;

// For posters of the posed truck: the preview shows it live, and the player turns it by dragging. Some options change the
// pose, too.
class AIPosterGenerationDialog final : public AIGenerationDialog {
public:
    static AIPosterGenerationDialog& Open(Config config) { return OpenAs<AIPosterGenerationDialog>(std::move(config)); }
    static void Describe(engine::Type<AIPosterGenerationDialog>&);

private:
    float PreviewAspect() const override { return 0.8f; }
    void BuildExtras(doc::Element& root) override;
    void OnUnwire() override;
    void PillsShown() override;
    void PillPicked(const std::string& group, const OptionPills::Option&, bool isNew) override;
    bool AllowsCustom(const OptionPills::Group&) const override;
    void ResultShown(bool shown) override;
    engine::Task<bool> ApplyResult(EventRef, engine::Cancel) override;

    void WireViewerCameraGestures(doc::Element& viewer);
    void Pose() const;
    void ShowLive() const;
    engine::Task<> FadeBackToLivePreview();
    void ShowStyle() const;

    engine::Ref<TruckLivePreviewRenderer> live_;
    engine::Routine fadingBack_;
};

}  // namespace game
