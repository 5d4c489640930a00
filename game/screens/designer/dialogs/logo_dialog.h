#pragma once

#include "game/screens/designer/dialogs/generation_dialog.h"

namespace game {

// For a league's logo. Its text is the league's name, which the caller sets as "logoText" in the context. The player chooses
// the style, or turns a picture of their own into a logo.
class AILogoGenerationDialog final : public AIGenerationDialog {
public:
    static constexpr const char* LogoTextContextKey = "logoText";

    static AILogoGenerationDialog& Open(Config config) { return OpenAs<AILogoGenerationDialog>(std::move(config)); }
    static void Describe(engine::Type<AILogoGenerationDialog>&);

private:
    void BuildExtras(doc::Element& root) override;
    bool ValidateGeneratePrompt(const std::string&) override;
    void BeforeDispatch(engine::Parse::Map& pills, engine::Parse::Map& context) override;
    void OnUnwire() override;

    void SelectTab(bool upload);
    void ShowReference() const;
    void ClearReference();
    engine::Task<> OpenImagePicker();
    engine::Task<> UploadReference(engine::Image);  // tells the player if it fails
    engine::Task<> Upload(engine::Image);
    engine::Task<> WaitForUpload();

    bool uploadTabActive_ = false;
    engine::Ref<engine::Texture> referenceTexture_;
    std::string referenceUrl_;  // address of the uploaded picture; empty: it isn't uploaded yet
    engine::Task<> picking_, uploading_;
};

}  // namespace game
