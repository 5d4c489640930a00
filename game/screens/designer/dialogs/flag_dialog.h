#pragma once

#include "game/screens/designer/dialogs/generation_dialog.h"

namespace game {

// For flags. Until there is a picture, the preview shows the flag's outline.
class AIFlagGenerationDialog final : public AIGenerationDialog {
public:
    static AIFlagGenerationDialog& Open(Config config) { return OpenAs<AIFlagGenerationDialog>(std::move(config)); }
    static void Describe(engine::Type<AIFlagGenerationDialog>&);

private:
    // Width by height of the flag's front; the back lies below it in the picture
    float PreviewAspect() const override { return 1.5f; }
    void BuildExtras(doc::Element& root) override;
    void PillsShown() override { UpdateShapeOutline(); }
    void PillPicked(const std::string& group, const OptionPills::Option&, bool isNew) override;
    bool AllowsCustom(const OptionPills::Group&) const override;
    bool ValidateGeneratePrompt(const std::string&) override;
    void ResultShown(bool) override { UpdateShapeOutline(); }
    void UpdateShapeOutline();

    std::string path_;
    engine::Vec2 viewBox_;
};

}  // namespace game
