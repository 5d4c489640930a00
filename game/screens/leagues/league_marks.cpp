#include "game/screens/leagues/league_marks.h"

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/backend/account.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/backend/request/response_cache.h"
#include "game/online/community/likes.h"
#include "game/online/levels/store_calls.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr const char *kFavourites = "favoriteLevelGroups", *kFavorite = "fav-btn", *kFeature = "feature-btn";

// Drops cached lists of leagues, since they may look different now.
static void ForgetLists() {
    ParseUtil::ClearLocalCache([](const CachedParseCommand& call) { return call.uri.ends_with("GetLevelGroups"); });
}

using Button = doc::Ptr<doc::Button>;
using HeldLeague = std::shared_ptr<LevelGroup>;

static Task<> SetFavorite(Button button, HeldLeague league, bool on) {
    const Response<> saved = co_await ContentLikesUtil::SetLiked(kFavourites, league->Id(), on, false);
    if (!saved.Success()) co_return;
    button->Class("chosen", on);
    ForgetLists();
}

static Task<> SetFeatured(Button button, HeldLeague league, bool on) {
    button->Class("chosen", on);
    const auto saved =
        co_await CallWithin(kSlowCallSeconds, "SetFeaturedLevelGroup", {{"levelGroupId", league->Id()}, {"featured", on}});
    if (saved.Success()) {
        league->SetAsServer("IsFeatured", on);
        co_return ForgetLists();
    }
    button->Class("chosen", !on);
    DialogUtil::ShowInfoDialog(
        {"league_featured_update_failed", "Couldn't update the featured status. Check your connection and try again."});
}

LeagueMarks::LeagueMarks(doc::Ptr<doc::Element> root, std::shared_ptr<LevelGroup> league)
    : root_(std::move(root)), league_(std::move(league)) {
    const auto wire = [this](const char* name, Task<> (*change)(Button, HeldLeague, bool)) {
        const auto button = root_->Find<doc::Button>(name);
        clicks_.push_back(button->clicked.Add([this, change, button = std::weak_ptr(button)] {
            if (!busy_.Done()) return;
            SoundManager::Play("TAP");
            const Button pressed = button.lock();
            busy_ = change(pressed, league_, !pressed->Has("chosen"));
        }));
        ShowElement(*root_, name, false);
    };
    wire(kFavorite, &SetFavorite);
    wire(kFeature, &SetFeatured);
}

static Task<> ShowFavorite(doc::Ptr<doc::Element> root, HeldLeague league) {
    if (!ParseAccountAPI::User() || !co_await ParseAccountAPI::ValidateUserSessionAsync()) co_return;
    const Response<bool> liked = ContentLikesUtil::GetLiked(kFavourites, league->Id());
    root->Find(kFavorite)->Class("chosen", liked.Success() && liked.Value());
    ShowElement(*root, kFavorite, true);
}

void LeagueMarks::Show() {
    root_->Find(kFeature)->Class("chosen", league_->IsFeatured());
    ShowElement(*root_, kFeature, league_->Published() && ParseAccountAPI::UserHasAdminPrivileges());
    busy_ = ShowFavorite(root_, league_);
}

}  // namespace game
