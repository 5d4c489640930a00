#include "game/modes/editor/unready_modes.h"

#include "engine/scene/find.h"
#include "game/editor/saving/save_blocker.h"
#include "game/framework/localization/language.h"
#include "game/modes/levels/game_mode_runner_base.h"

using namespace engine;

namespace game {

std::string UnreadyModes() {
    std::string all;
    const auto add = [&](const std::string& why) { all = Language::Joined({all, all.empty() ? "" : "\n", why}); };
    for (SaveBlocker* each : Find::All<SaveBlocker>()) each->Validate();  // a typed number moves things unseen
    for (const auto& blocker : SaveBlocker::All()) add(blocker->ErrorMessage());
    for (const GameModeRunnerBase* runner : GameModeRunnerBase::All())
        if (const LanguageKey lacks = runner->Lacks(); runner->Mode().GameModeEnabled() && lacks.HasKey())
            add(Language::Joined({Language::GetTranslation(runner->ModeName()), ": ", Language::GetTranslation(lacks)}));
    return all;
}

}  // namespace game
