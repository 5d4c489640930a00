#include "game/screens/designer/dialogs/logo_dialog.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void AILogoGenerationDialog::BuildExtras(doc::Element& root) {
    const auto prompt = root.Find<doc::TextField>("prompt-input");
    if (!prompt || !config_.context) return;
    prompt->SetQuietly((*config_.context)[LogoTextContextKey].Text());
    prompt->Enable(false);
    ShowPart("prompt-type-toggle", false);
}

void AILogoGenerationDialog::Describe(Type<AILogoGenerationDialog>& t) {
    t.Name("AILogoGenerationDialog").Base<AIGenerationDialog>();
}

}  // namespace game
