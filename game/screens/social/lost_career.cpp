#include "game/screens/social/lost_career.h"

#include "game/data/store/recovery.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/replay/library/replay_library.h"
#include "game/screens/social/load_saved_data_ui.h"

using namespace engine;

namespace game {

// Lets the player choose a saved game. Those that the game made by itself are stored with the player's account, so they sign
// in first.
static Task<> LoadASavedGame(Cancel life) {
    using enum UserValidationOptions;
    if (Ownership::Player() != Ownership::kMachine && !ParseAccountAPI::User())
        co_await ParseAccountAPI::ValidateUserSessionAsync(PromptLogin);
    co_await LoadSavedDataUI::LoadDataAsync();
    // They may read first why there is none. That message comes two frames later.
    for (int frame = 0; frame < 3; frame++) co_await NextFrame(life);
    co_await Until([] { return ScreenIsFree(); }, life);
    if (!life.Requested()) AskAboutLostCareer(life);  // no save was loaded, so the question comes back
}

bool AskAboutLostCareer(Cancel life) {
    const auto backup = Database::LostCareer();
    if (!backup) return false;
    ReplayLibrary::ListStrays();
    ThreeOptionDialogBuilder::Create(
        {"career_lost_title", "YOUR CAREER COULD NOT BE READ"},
        LanguageKey(
            "career_lost",
            "Its file is damaged. What is left of it was kept in\n{0}\n\nYou can go on from a saved game. If you begin "
            "anew, your saved games stay.")
            .With(backup->string()))
        .WithOption1Key({"career_lost_load", "LOAD A SAVED GAME"})
        .WithOption1Callback([life] { LoadASavedGame(life).Forget(); })
        .WithOption2Key({"career_lost_begin", "BEGIN ANEW"})
        .WithOption2Callback(&Database::BeginAnew)
        .WithOption3Key(CommonKeys::Cancel)
        .Build(life);
    return true;
}

}  // namespace game
