#include "game/screens/leagues/league_settings.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/screens/leagues/league_facts.h"

using namespace engine;

namespace game {
namespace {

using Language::GetTranslation;

constexpr int kPeriods[] = {0, 1, 7, 14, 30};  // days; 0: standings stay
constexpr int kUsualPeriod = 7;

std::string TextOf(int days) {
    return GetTranslation(days == 0   ? LanguageKey("league_never_resets", "Standings stay")
                          : days == 1 ? LanguageKey("league_resets_daily", "A new season each day")
                                      : LanguageKey("league_resets_days", "Seasons of {0} days").With(days));
}

}  // namespace

LeagueSettings::LeagueSettings(doc::Ptr<doc::Element> root, std::shared_ptr<LevelGroup> league,
                               std::function<void()> changed)
    : root_(std::move(root)), league_(std::move(league)) {
    std::vector<std::string> choices;
    for (const int days : kPeriods) choices.push_back(TextOf(days));
    root_->Find<doc::Dropdown>("reset-config-edit")->SetChoices(std::move(choices));
    for (const char* field : {"title-edit", "desc-edit", "tag-input", "reset-config-edit"})
        root_->Find(field)->On<doc::Changed<std::string>>([=, this](auto&) { changed(), ShowNote(); });
    for (const char* toggle : {"publish-toggle", "failures-toggle"})
        root_->Find(toggle)->On<doc::Changed<bool>>([=, this](auto&) { changed(), ShowNote(); });
}

void LeagueSettings::Show(Promise promise) {
    wasPublic_ = league_->Published(), promise_ = promise;
    root_->Find<doc::TextField>("title-edit")->SetQuietly(league_->DisplayName());
    const auto description = root_->Find<doc::TextField>("desc-edit");
    description->SetQuietly(league_->Description());
    knownDescription_ = description->Value();
    root_->Find<doc::TextField>("tag-input")->SetQuietly(fmt::to_string(fmt::join(league_->Tags(), ", ")));
    const int days = league_->neverResets ? 0 : league_->rotationPeriodDays ? league_->rotationPeriodDays : kUsualPeriod;
    root_->Find<doc::Dropdown>("reset-config-edit")->SetQuietly(TextOf(days));
    root_->Find<doc::Toggle>("publish-toggle")->SetQuietly(wasPublic_ && !promise.turnsPrivate);
    root_->Find<doc::Toggle>("failures-toggle")->SetQuietly(league_->mechanicalFailuresEnabled);
    ShowNote();
}

std::string LeagueSettings::Name() const { return std::string(Trim(root_->Find<doc::TextField>("title-edit")->Value())); }
int LeagueSettings::Days() const { return kPeriods[std::max(root_->Find<doc::Dropdown>("reset-config-edit")->Index(), 0)]; }
bool LeagueSettings::NeedsLogo() const {
    return IsPublic() && !expectsLogo_ && !league_->Logo() && league_->logoUrl.empty();
}

void LeagueSettings::Take() {
    league_->Set("displayName", Name());
    const std::string description = root_->Find<doc::TextField>("desc-edit")->Value();
    if (std::exchange(knownDescription_, description) != description) league_->Set("description", description);
    const auto tags = ReadTags(root_->Find<doc::TextField>("tag-input")->Value());
    league_->Set("tags", std::vector<Parse::Data>(tags.begin(), tags.end()));
    league_->Set("published", IsPublic());
    league_->mechanicalFailuresEnabled = root_->Find<doc::Toggle>("failures-toggle")->Value();
    const int days = Days(), before = league_->neverResets ? 0 : league_->rotationPeriodDays;
    league_->resetConfigChanged |= league_->Id().empty() || days != before;
    league_->neverResets = days == 0;
    league_->rotationPeriodDays = days;
}

std::optional<LanguageKey> LeagueSettings::Question() const {
    if (league_->Id().empty() || NeedsLogo()) return {};
    if (wasPublic_ && !IsPublic())
        return promise_.holds ? LanguageKey("league_make_private_confirm",
                                            "Make this league private? It stays public until the current rotation ends.")
                              : LanguageKey("league_make_private_now_confirm",
                                            "Make this league private? It leaves the community list right away.");
    if (promise_.holds)
        return LanguageKey("league_publish_changes_confirm",
                           "Publish these changes? They go live when the current rotation ends.");
    if (wasPublic_) return {};
    return IsPublic() ? LanguageKey("league_make_public_confirm",
                                    "Make this league public? It appears in the community list right away.")
                      : LanguageKey("league_private_save_confirm", "Save these changes? They go live right away.");
}

// Shows the most important of the notes that apply.
void LeagueSettings::ShowNote() {
    LanguageKey note;
    if (NeedsLogo()) note = LogoRequired();
    else if (promise_.turnsPrivate) note = {"league_turns_private", "This league turns private when its season ends."};
    else if (wasPublic_)
        note = promise_.holds
                   ? LanguageKey("league_reset_note_published", "Changes to this league go live at the next reset.")
                   : LanguageKey(
                         "league_reset_note_open",
                         "This league resets once on the start date, then runs open-ended — edits go live immediately.");
    const std::string text = GetTranslation(note);
    root_->Find<doc::Label>("edit-reset-warning")->Set(text);
    ShowElement(*root_, "edit-reset-warning", !text.empty());
}

}  // namespace game
