#include "game/screens/levels/parse_save_menu.h"

#include <algorithm>

#include "engine/app/desktop.h"
#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/levels/files/level_copies.h"
#include "game/online/backend/account.h"
#include "game/online/levels/level_query.h"
#include "game/screens/levels/leaderboards/season_labels.h"
#include "game/screens/levels/revisions_dialog.h"
#include "game/screens/levels/screenshot_share_dialog.h"
#include "game/screens/levels/screenshot_ui.h"

using namespace engine;

namespace game {
namespace {

using enum RolloverCadence;
using Language::GetTranslation;

}  // namespace

ParseSaveMenu& ParseSaveMenu::Create(HeldLevel level, std::function<void()> onSaved,
                                     std::function<void(std::string)> onRevert) {
    ScreenshotUI::Abandon();
    auto& menu = Spawn<ParseSaveMenu>();
    menu.draftLevel_ = std::move(level);
    menu.onSaved_ = std::move(onSaved);
    menu.onRevert_ = std::move(onRevert);
    return menu;
}

void ParseSaveMenu::Fill() {
    words_ = PublishWords::Of(PublishWords::KeyFor(*draftLevel_), {draftLevel_->Name(), draftLevel_->Description()});
    Part<doc::TextField>("level-name").SetQuietly(words_.name);
    Part<doc::TextField>("level-description").SetQuietly(words_.description);
    Part<doc::TextField>("revision-note").SetQuietly(words_.note);
    if (!LevelCopies::HasRevisions(*draftLevel_))
        Part<doc::TextField>("revision-note").placeholder = GetTranslation(kFirstVersion);
    WriteRaw("modes", ModesText(*draftLevel_));
    ShowPart("no-modes", ModesText(*draftLevel_).empty());
    ShowPart("skip-review", ParseAccountAPI::UserHasAdminPrivileges());
    ShowPart("revert", LevelCopies::HasRevisions(*draftLevel_));
    FillTemplateChoice();
    FillSeasonChoice();
    LoadAndShowScreenshot();
    TrackUnwire([this] { picture_.Clear(); });
    if (LevelCopies::HasRevisions(*draftLevel_)) StartRoutine(LoadAndShowRevisionHistory(kRevisionsShown));

    OnClick("cancel-save", [this] { Close(); });
    OnClick("save-draft", [this] { SaveOrPublish(false); });
    OnClick("publish", [this] { SaveOrPublish(true); });
    OnClick("new-picture",
            [this] { ScreenshotUI::Open(*this, [level = draftLevel_] { ScreenshotUI::TakeScreenshot(*level); }); });
    OnClick("share-picture", [this] { StepAsideFor(ScreenshotShareDialog::Open(draftLevel_, Typed("level-name"))); });
    OnClick("revert", [this] { ManageRevisions(); });
    Part(words_.name.empty() ? "level-name" : "revision-note").Focus();
}

void ParseSaveMenu::OnShow() { LoadAndShowScreenshot(); }

bool ParseSaveMenu::ConfirmClose() {
    KeepWords();
    return true;
}

PublishWords ParseSaveMenu::Words() const {
    PublishWords words = words_;
    words.name = Typed("level-name"), words.description = Typed("level-description"), words.note = Typed("revision-note");
    return words;
}
void ParseSaveMenu::KeepWords() const {
    if (IsWired() && !isSaved_) Words().KeepAs(PublishWords::KeyFor(*draftLevel_));
}

const std::string& ParseSaveMenu::Typed(std::string_view field) const { return Part<doc::TextField>(field).Value(); }

void ParseSaveMenu::LoadAndShowScreenshot() {
    auto& image = Part<doc::Image>("picture");
    ShowPart("share-picture", (draftLevel_->screenshotLocal || !draftLevel_->Id().empty()) && Desktop::CanShareFiles());
    if (draftLevel_->screenshotLocal) picture_.Show(image, *draftLevel_->screenshotLocal);
    else picture_.Show(image, draftLevel_->GetImageSource(false, true));
}

// ---- Revisions

Task<> ParseSaveMenu::LoadAndShowRevisionHistory(int count) {
    const Revision::List history = (co_await draftLevel_->GetRevisions(count)).Value();
    if (IsGone()) co_return;
    hasRevisions_ |= !history.empty();
    AddRevisionItems(Part("entries"), history, draftLevel_->activeRevision ? draftLevel_->activeRevision->Id() : "");
    AddOlderRevisions(Part("entries"), history, count, [this](int more) { StartRoutine(LoadAndShowRevisionHistory(more)); });
    ShowPart("list-note", !hasRevisions_);
}

void ParseSaveMenu::ManageRevisions() {
    if (!hasRevisions_) return DialogUtil::ShowInfoDialog({"lvl_no_previous_saves", "No previous saves found"});
    const auto revert = [self = Ref(this), onRevert = onRevert_](std::string id) {
        if (self) self->Close();
        onRevert(std::move(id));
    };
    StepAsideFor(RevisionsDialog::Create(draftLevel_, {"Revert", "Revert"}, true, true, revert));
}

// ---- As a template

void ParseSaveMenu::FillTemplateChoice() {
    auto& choice = Part<doc::Dropdown>("template");
    std::vector<std::string> names{GetTranslation({"No", "No"}), GetTranslation({"lvl_template_own", "For me"}),
                                   GetTranslation({"lvl_template_featured", "Offer it to everybody"})};
    const bool isOriginal =
        std::ranges::count((*draftLevel_)["INTERNAL_USE"].List(), kOriginalTemplate, &Parse::Data::Text) > 0;
    if (ParseAccountAPI::UserHasAdminPrivileges())
        names.push_back(GetTranslation({"lvl_template_original", "One of the game's own"}));
    const int now = isOriginal ? int(names.size()) - 1 : std::clamp(draftLevel_->TemplateSetting(), 0, 2);
    choice.SetChoices(std::move(names));
    choice.SetQuietly(choice.Choices()[std::size_t(now)]);
    WireValueChanged<std::string>(FindElement("template"), [this](auto&) { UpdateButtons(); });
}

bool ParseSaveMenu::IsToBeOriginal() const { return Part<doc::Dropdown>("template").Index() == 3; }

// A template that has been featured stays featured.
int ParseSaveMenu::ChosenTemplateSetting() const {
    // an original is found by its internal use, not as a template
    if (IsToBeOriginal()) return int(LevelQuery::TemplateSetting::PRIVATE);
    const int chosen = Part<doc::Dropdown>("template").Index();
    const bool offered = chosen == int(LevelQuery::TemplateSetting::SUBMITTED_FOR_FEATURING);
    return offered ? std::max(chosen, draftLevel_->TemplateSetting()) : chosen;
}

// Only publishing makes a level a template.
void ParseSaveMenu::UpdateButtons() {
    const int chosen = ChosenTemplateSetting();
    Part("publish").Enable(!saving_);
    Part("save-draft").Enable(!saving_ && (chosen == 0 || chosen == draftLevel_->TemplateSetting()));
}

// ---- The seasons of its leaderboard

void ParseSaveMenu::FillSeasonChoice() {
    season_ = RolloverSettings::FromLevel(*draftLevel_);
    seasonWasClassic_ = LevelCopies::HasRevisions(*draftLevel_) && !season_.seasonal;
    seasonChoices_ = {Monthly, Quarterly, Yearly, Unlimited};
    if (seasonWasClassic_) seasonChoices_.insert(seasonChoices_.begin(), std::nullopt);
    if (ParseAccountAPI::UserHasAdminPrivileges() || season_.cadence == Hourly) seasonChoices_.push_back(Hourly);
    std::vector<std::string> names;
    for (const auto& cadence : seasonChoices_) names.push_back(GetTranslation(NameOf(cadence)));
    Part<doc::Dropdown>("season").SetChoices(std::move(names));
    ShowStoredSeason();
    WireValueChanged<std::string>(FindElement("season"), [this](auto&) { OnLeaderboardSeasonToggled(); });
}

void ParseSaveMenu::ShowStoredSeason() {
    const auto stored = seasonWasClassic_ ? std::nullopt : std::optional(season_.cadence);
    Part<doc::Dropdown>("season").SetQuietly(GetTranslation(NameOf(stored)));
}

std::optional<RolloverCadence> ParseSaveMenu::SelectedSeasonCadence() const {
    return seasonChoices_.at(std::size_t(Part<doc::Dropdown>("season").Index()));
}

void ParseSaveMenu::OnLeaderboardSeasonToggled() {
    const auto cadence = SelectedSeasonCadence();
    if (!cadence) return;
    const auto takeBack = [self = Ref(this)] { self ? self->ShowStoredSeason() : void(); };
    const LanguageKey cancel("menu_cancel", "Cancel");
    if (seasonWasClassic_) {
        const LanguageKey question(
            "lb_rollover_switch_confirm",
            "Switch {0} to a seasonal leaderboard? This can't be undone. Current scores stay viewable "
            "as the All-time board.");
        DialogUtil::ShowLossDialog(
            question.With(EscapeRichText(Typed("level-name"))), [] {}, {"lb_rollover_switch", "SWITCH TO SEASONAL"}, cancel,
            takeBack);
    } else if (season_.EndsSeasonNow(*cadence)) {
        DialogUtil::ShowLossDialog(
            {"lb_rollover_cadence_ends_season_confirm", "Changing this will end the current season now. Continue?"}, [] {},
            {}, cancel, takeBack);
    }
}

void ParseSaveMenu::Describe(Type<ParseSaveMenu>& t) { t.Name("KRB.OnlineLevelStore.ParseSaveMenu").Base<StoreDialog>(); }

}  // namespace game
