#pragma once

#include "game/screens/designer/dialogs/generation_dialog.h"

namespace game {

// For the logo of a league. Its text is the league's name, which the opener gives as the context's "logoText".
class AILogoGenerationDialog final : public AIGenerationDialog {
public:
    static constexpr const char* LogoTextContextKey = "logoText";

    static AILogoGenerationDialog& Open(Config config) { return OpenAs<AILogoGenerationDialog>(std::move(config)); }
    static void Describe(engine::Type<AILogoGenerationDialog>&);

private:
    void BuildExtras(doc::Element& root) override;
};

}  // namespace game
