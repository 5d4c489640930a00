#include "game/modes/editor/unready_modes.h"

#include "engine/scene/find.h"
#include "game/editor/saving/save_blocker.h"
#include "game/framework/localization/language.h"
#include "game/levels/gamemodes/game_mode_data.h"

using namespace engine;

namespace game {

std::string UnreadyModes() {
    std::string all;
    const auto add = [&](const std::string& why) { all = Language::Joined({all, all.empty() ? "" : "\n", why}); };
    // checked again, since a typed number can move things without any notice
    for (SaveBlocker* each : Find::All<SaveBlocker>()) each->Validate();
    for (const auto& blocker : SaveBlocker::All()) add(blocker->ErrorMessage());
    for (const GameModeData* mode : Find::All<GameModeData>())
        if (const LanguageKey lacks = mode->GameModeEnabled() ? mode->Lacks() : LanguageKey(); lacks.HasKey())
            add(Language::Joined({Language::GetTranslation(mode->DisplayName()), ": ", Language::GetTranslation(lacks)}));
    return all;
}

}  // namespace game
