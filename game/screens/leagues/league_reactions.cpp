#include "game/screens/leagues/league_reactions.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/wait.h"
#include "game/framework/localization/language.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/online/levels/store_calls.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr double kPause = 1;  // seconds

PostReactions::Counts PostReactions::Read(const Parse::Data& post) {
    return {post["myReaction"].Text(), GetInt(post["thumbCount"]), GetInt(post["flameCount"])};
}

void PostReactions::AddButtons(doc::Element& card) {
    doc::Element& row = AddBox(card, "row");
    row_ = row.weak_from_this();
    for (const char* reaction : {"thumb", "flame"}) {
        const auto button = row.AddNew<doc::Button>();
        button->SetName(reaction);
        button->SetClasses("ui-button flat wide");
        button->Enable(bool(ParseAccountAPI::User()));
        button->clicked.Add([self = shared_from_this(), reaction] { self->Click(reaction); }).Forget();
    }
    Draw();
}

void PostReactions::Draw() const {
    const auto row = row_.lock();
    if (!row) return;
    const auto write = [&](const char* name, LanguageKey text, int count) {
        const auto button = row->Find<doc::Button>(name);
        button->Set(Language::GetTranslation(std::move(text).With(count)));
        button->Class("lit", shown_.own == name);
    };
    write("thumb", {"league_thumb", "THUMBS UP {0}"}, shown_.thumbs);
    write("flame", {"league_flame", "ON FIRE {0}"}, shown_.flames);
}

void PostReactions::Click(std::string_view reaction) {
    SoundManager::Play("TAP");
    const auto count = [this](int by) {
        if (shown_.own.empty()) return;
        int& counted = shown_.own == "thumb" ? shown_.thumbs : shown_.flames;
        counted = std::max(counted + by, 0);
    };
    const bool takesBack = shown_.own == reaction;
    count(-1);
    shown_.own = takesBack ? "" : reaction;
    count(1);
    Draw();
    sendAt_ = Time::Real() + kPause;
    if (!std::exchange(sending_, true)) Send(shared_from_this()).Forget();
}

Task<> PostReactions::Send(std::shared_ptr<PostReactions> self) {
    for (;;) {
        co_await Until([&] { return Time::Real() >= self->sendAt_; });
        const std::string sent = self->shown_.own;
        if (sent == self->said_.own) break;
        const auto counted = co_await CallWithin(kSlowCallSeconds, "SetLevelGroupAnnouncementReaction",
                                                 {{"announcementId", self->postId}, {"reaction", sent}});
        if (counted.Success()) self->said_ = Read(counted.Value());
        else Log::Warning("[League] A reaction was not taken: " + ParseUtil::WhyFailed(counted.Typeless()));
        if (!counted.Success() || self->shown_.own == sent) self->shown_ = self->said_;
        self->Draw();
    }
    self->sending_ = false;
}

}  // namespace game
