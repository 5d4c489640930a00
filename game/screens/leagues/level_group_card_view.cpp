#include "game/screens/leagues/level_group_card_view.h"

#include <algorithm>

#include "game/framework/localization/language.h"
#include "game/framework/localization/ordinals.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/screens/leagues/league_facts.h"
#include "game/shell/prizes.h"

using namespace engine;

namespace game {

using Language::GetTranslation;

static constexpr std::size_t kPictures = 4;

std::string NameOf(const LevelGroup& league) {
    for (const std::string* name : {&league.DisplayName(), &league.GroupName()})
        if (!name->empty()) return *name;
    return league.Id();
}

void AddCollage(doc::Element& parent, const std::vector<std::shared_ptr<PublishedLevel>>& levels,
                std::deque<ShownPicture>& pictures) {
    doc::Element& collage =
        AddBox(parent, "collage of-" + std::to_string(std::clamp<std::size_t>(levels.size(), 1, kPictures)));
    for (const auto& level : levels) {
        if (!level || pictures.size() == kPictures) continue;
        const auto image = collage.AddNew<doc::Image>();
        image->picks = false;
        pictures.emplace_back().Show(*image, level->GetImageSource(true, level->wantsToUseUnpublishedData));
    }
}

LevelGroupCardView::LevelGroupCardView(doc::Element& list, std::shared_ptr<LevelGroup> league, Kind kind)
    : league_(std::move(league)), kind_(kind), button_(list.AddNew<doc::Button>()) {
    const auto& about = league_->card;
    button_->SetClasses("ui-button card league");
    AddCollage(*button_, about ? about->thumbs : std::vector<std::shared_ptr<PublishedLevel>>(), pictures_);
    doc::Element& logo = AddBox(*button_, "logo blank");
    if (about && about->logo) {
        logo.Class("blank", false);
        logo_ = std::make_unique<ShownLogo>();
        logo_->Show(logo, LogoSource(*about->logo));
    }
    AddLabel(*button_, InCapitals(NameOf(*league_)), "name line");

    doc::Element& facts = AddBox(*button_, "row spread");
    const int events = about ? about->eventCount : 0;
    AddLabel(facts,
             GetTranslation(events == 1 ? LanguageKey("1 EVENT") : LanguageKey("event_count", "{0} EVENTS").With(events)),
             "small muted");
    if (about && !about->ownerName.empty())
        AddLabel(facts, GetTranslation(LanguageKey("by_creator", "BY {0}").With(InCapitals(about->ownerName))),
                 "small muted line");

    doc::Element& foot = AddBox(*button_, "row spread");
    timer_ = std::static_pointer_cast<doc::Label>(AddLabel(foot, "", "small accent").shared_from_this());
    const int days =
        league_->completedRotationEndUtc ? league_->completedRotationDays : league_->RotationDaysAt(DateTime::Now());
    if (const int prize = LeaguePrizes::ForPlace(1, days)) AddLabel(foot, CashText(prize), "small good");
    if (const auto end = league_->completedRotationEndUtc; league_->completedRank > 0 && !(end > DateTime::Now()))
        AddLabel(*button_,
                 GetTranslation(LanguageKey("final_rank", "FINAL RANK: {0}").With(OrdinalKey(league_->completedRank))),
                 "badge accent");
    if (league_->completedAlone)
        AddLabel(*button_, GetTranslation({"league_no_rival", "No prize, since nobody else raced"}), "small muted line");
    if (kind_ != Kind::ToEdit && events > 0) {
        const float share = float(std::clamp(about->currentLevelIndex, 0, events)) / float(events);
        AddBox(AddBox(*button_, "progress"), "progress-fill").Inline().Width(doc::Percent(100 * share));
    }
    RefreshTimer();
}

LevelGroupCardView::~LevelGroupCardView() { button_->Remove(); }

void LevelGroupCardView::RefreshTimer() { timer_->Set(LeagueCountdown::StateOf(*league_, kind_ != Kind::Completed)); }

}  // namespace game
