#include "game/screens/levels/level_details_display.h"

#include <algorithm>

#include "engine/types/type.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/backend/why_not_listed.h"
#include "game/online/community/likes.h"
#include "game/online/community/views/report_controller.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/level_query.h"
#include "game/online/levels/user_level_rating.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/screens/levels/level_review_dialog.h"

using namespace engine;

namespace game {
namespace {

constexpr int kReviewsAPage = 20;
constexpr const char* kFavorites = "favoriteLevels";

bool IsFeaturedTemplate(const PublishedLevel& level) {
    return level.TemplateSetting() == int(LevelQuery::TemplateSetting::FEATURED);
}

void AddLevelCommentItem(doc::Element& list, const UserLevelRating& review) {
    doc::Element& row = AddBox(list, "entry");
    doc::Element& head = AddBox(row, "row");
    AddStars(head, float(review.Rating()));
    AddLabel(head, review.OwnerUsername(), "small accent grow line");
    AddLabel(head, DateText(review.CreationDate()), "small muted");
    if (!review.Text().empty()) AddLabel(row, review.Text(), "words");
}

// What the moderators will read: one of these reasons, or the player's own words. Empty: the player has changed their mind.
Promise<std::string> AskWhatIsWrong() {
    static const std::pair<const char*, LanguageKey> kReasons[] = {
        {"Offensive", {"lvl_report_offensive", "It is offensive"}},
        {"Copied", {"lvl_report_copied", "It is copied from somebody"}},
        {"Broken", {"lvl_report_broken", "It cannot be played"}},
        {"Spam", {"lvl_report_spam", "It is spam"}}};
    const Promise<std::string> reason;
    const auto saying = [reason](std::string text) { return [reason, text] { reason.TrySet(text); }; };
    std::vector<ListSelectionItem> choices;
    for (const auto& [name, words] : kReasons) choices.push_back({Language::GetTranslation(words), saying(name)});
    const auto write = [reason, saying] {
        DialogUtil::ShowTextInputDialog({"lvl_report_why", "What is wrong with this level?"},
                                        [reason](const std::string& text) { reason.TrySet(text); },
                                        {.confirmKey = {"Send", "Send"}, .cancelAction = saying("")});
    };
    choices.push_back({Language::GetTranslation({"lvl_report_other", "Something else..."}), write});
    DialogUtil::ShowListSelectionDialog({"lvl_report_title", "REPORT"}, {"lvl_report_why", "What is wrong with this level?"},
                                        std::move(choices), {}, saying(""));
    return reason;
}

}  // namespace

LevelDetailsDisplay& LevelDetailsDisplay::Create(HeldLevel level, LanguageKey openCaption, Opened onOpen) {
    auto& display = Spawn<LevelDetailsDisplay>();
    display.level_ = std::move(level);
    display.openCaption_ = std::move(openCaption);
    display.onOpen_ = std::move(onOpen);
    return display;
}

void LevelDetailsDisplay::Fill() {
    using Self = LevelDetailsDisplay;
    static constexpr std::pair<std::string_view, Change> kChanges[] = {{"favorite", &Self::ToggleFavorite},
                                                                       {"rate", &Self::Rate},
                                                                       {"report", &Self::Report},
                                                                       {"hide", &Self::ToggleHidden},
                                                                       {"delete", &Self::Delete},
                                                                       {"feature", &Self::ToggleFeatured},
                                                                       {"feature-template", &Self::ToggleFeaturedTemplate}};
    for (const auto& [button, change] : kChanges) OnClick(button, [this, change] { StartRoutine(Apply(change)); });
    OnClick("back-to-list", [this] { Close(); });
    OnClick("more-levels", [this] { ShowMoreLevels(); });
    OnClick("use-in-level", [this] { StartRoutine(UseInLevelAsync()); });
    OnClick("open-level", [this] { onOpen_(level_), Close(); });
    OnClick("tab-reviews", [this] { listing_ = ListReviews(0); });
    OnClick("more-reviews", [this] { listing_ = ListReviews(reviewPage_ + 1); });
    OnClick("tab-history", [this] {
        BeginList("tab-history");
        listing_ = GetUpdateHistory(kRevisionsShown);
    });
    TrackUnwire([this] { listing_.Stop(), picture_.Clear(); });

    picture_.Show(Part<doc::Image>("picture"), level_->GetImageSource(false, level_->wantsToUseUnpublishedData));
    Write("open-level", openCaption_);
    ShowPart("open-level", bool(onOpen_));
    ShowLevel();
    listing_ = ListReviews(0);
    Part(level_->NeedsNewerEditor() || !onOpen_ ? "back-to-list" : "open-level").Focus();
}

void LevelDetailsDisplay::ShowLevel() {
    WriteRaw("title", level_->Name());
    WriteRaw("author", AuthorText(*level_));
    WriteRaw("plays", PlaysText(*level_));
    WriteRaw("modes", ModesText(*level_));
    WriteRaw("description", OnlineChat::Passed(level_->Description()));
    Part("rating").Clear();
    AddStars(Part("rating"), level_->AverageRating());
    ShowScripts();
    ShowPart("too-new", level_->NeedsNewerEditor());
    Part("open-level").Enable(!level_->NeedsNewerEditor());
    ShowButtons();
}

// ---- The community's modes and mods in the level

// Each name once: a level can hold the same mode twice, its maker's own and what came of it in the community.
static std::string Credited(const PublishedLevel& level, const std::vector<std::string>& names, bool mods) {
    const auto credits = level.ScriptCredits();
    std::string all;
    for (auto at = names.begin(); at != names.end(); ++at) {
        if (std::find(names.begin(), at, *at) != at) continue;
        const std::string& name = *at;
        const auto credit = std::ranges::find_if(credits, [&](const PublishedLevel::ScriptCredit& each) {
            return each.IsMod() == mods && each.name == name && !each.ownerName.empty();
        });
        all +=
            (all.empty() ? "" : ", ") +
            (credit == credits.end()
                 ? name
                 : Language::GetTranslation(LanguageKey("level_gamemode_by", "{0} by @{1}").With(name, credit->ownerName)));
    }
    return all;
}

void LevelDetailsDisplay::ShowScripts() {
    const auto modes = level_->ScriptedModeNames(), mods = level_->ModNames();
    const int trucks = std::max(0, level_->GameModeData()["SCRIPTED"].Int() - 1);
    const bool known = !level_->ScriptCredits().empty();
    ShowPart("scripts", !modes.empty() || !mods.empty());
    WriteRaw("script-mode", modes.empty() ? Language::GetTranslation({"level_gamemode_classic", "Classic"})
                                          : Credited(*level_, modes, false));
    WriteRaw("script-mods", Credited(*level_, mods, true));
    ShowPart("script-mods-row", !mods.empty());
    Write("script-info", modes.empty()
                             ? LanguageKey("level_gamemode_online", "Online")
                             : LanguageKey("level_gamemode_ai_trucks_online", "{0} AI trucks · Online").With(trucks));
    ShowPart("more-levels", known);
    ShowPart("use-in-level", known && EditedLevelScripts::way && EditedLevelScripts::way->exists());
}

void LevelDetailsDisplay::ShowMoreLevels() {
    const auto credits = level_->ScriptCredits();
    const auto mode = std::ranges::find_if_not(credits, &PublishedLevel::ScriptCredit::IsMod);
    const auto& credit = mode == credits.end() ? credits.front() : *mode;
    Opened open;
    if (opensOthers && onOpen_)
        open = [self = Ref(this), open = onOpen_](HeldLevel chosen) {
            if (self) self->Close();
            open(std::move(chosen));
        };
    StepAsideFor(LevelBrowserController::CreateForScript(credit.id, credit.name, std::move(open), openCaption_));
}

Task<> LevelDetailsDisplay::UseInLevelAsync() {
    if (std::exchange(busy_, true)) co_return;
    Response<> result = Response<>::Successful();
    {
        const ScopedSpinner spinner({"LOADING...", "LOADING..."});
        for (const auto& credit : level_->ScriptCredits()) {
            const auto script = co_await CommunityGameMode::FetchAsync(credit.id, Life());
            if (IsGone()) co_return;
            result = script.Typeless();
            if (!script.Success()) break;
            EditedLevelScripts::way->take(*script.Value());
        }
    }
    busy_ = false;
    if (!result.Success()) co_return DialogUtil::ShowErrorDialog(result);
    DialogUtil::ShowInfoDialog({"level_gamemode_added_to_level", "Added to your level."});
}

void LevelDetailsDisplay::ShowButtons() {
    using enum PublishedContentStateFlags;
    const bool admin = ParseAccountAPI::UserHasAdminPrivileges(), manages = admin || level_->IsOwnedByUser();
    ShowPart("rate", level_->IsPublished() && !level_->IsOwnedByUser());
    ShowPart("report", level_->IsPublished() && !manages);
    ShowPart("hide", manages && (level_->IsHidden() || Has(level_->PublishState(), CanBeHidden)));
    ShowPart("delete", manages && Has(level_->PublishState(), CanBeDeleted));
    ShowPart("feature", admin);
    ShowPart("feature-template", admin && level_->TemplateSetting() > 0);
    Part("favorite").Class("lit", IsFavorite());
    Part("hide").Class("lit", level_->IsHidden());
    Part("feature").Class("lit", level_->IsFeatured());
    Part("feature-template").Class("lit", IsFeaturedTemplate(*level_));
}

// ---- Reviews and history

void LevelDetailsDisplay::BeginList(std::string_view tab) {
    for (const std::string_view each : {"tab-reviews", "tab-history"}) Part(each).Class("chosen", each == tab);
    Part("entries").Clear();
    Write("list-note", {"LOADING...", "LOADING..."});
    ShowPart("list-note", true);
}

void LevelDetailsDisplay::EndList(const Response<>& answer, const LanguageKey& whenEmpty) {
    Write("list-note", answer.Success() ? whenEmpty : WhyNotListed(answer));
    ShowPart("list-note", !answer.Success() || Part("entries").Children().empty());
}

Task<> LevelDetailsDisplay::ListReviews(int page) {
    if (page == 0) BeginList("tab-reviews");
    ShowPart("more-reviews", false);
    const auto reviews = co_await UserLevelRating::GetAllByLevel(level_->Id(), kReviewsAPage, page, {}, {});
    if (IsGone()) co_return;
    reviewPage_ = page;
    for (const auto& review : reviews.Value()) AddLevelCommentItem(Part("entries"), *review);
    ShowPart("more-reviews", std::ssize(reviews.Value()) == kReviewsAPage);
    EndList(reviews, {"lvl_no_reviews", "Nobody has reviewed this level yet."});
}

Task<> LevelDetailsDisplay::GetUpdateHistory(int count) {
    ShowPart("more-reviews", false);
    auto asking = level_->wantsToUseUnpublishedData ? level_->GetRevisions(count) : level_->GetPublishedRevisions(count);
    const auto history = co_await std::move(asking);
    if (IsGone()) co_return;
    AddRevisionItems(Part("entries"), history.Value(), "");
    AddOlderRevisions(Part("entries"), history.Value(), count, [this](int more) { listing_ = GetUpdateHistory(more); });
    EndList(history, {"lvl_no_previous_saves", "No previous saves found"});
}

// ---- Changes

Task<> LevelDetailsDisplay::Apply(Change change) {
    if (std::exchange(busy_, true)) co_return;
    Response<> result;
    if (const bool signedIn = co_await SignIn(); signedIn) result = co_await (this->*change)();
    busy_ = false;
    if (result.Success()) {
        ParseUtil::ClearLocalCache();
        if (onChanged) onChanged();
    }
    if (level_->HasBeenDeletedByUser()) Close();
    else if (!IsGone()) ShowLevel();
}

bool LevelDetailsDisplay::IsFavorite() const {
    return ParseAccountAPI::IsUserSessionValidated() && ContentLikesUtil::GetLiked(kFavorites, level_->Id()).Value();
}

Task<Response<>> LevelDetailsDisplay::ToggleFavorite() {
    return ContentLikesUtil::SetLiked(kFavorites, level_->Id(), !IsFavorite(), true);
}
Task<Response<>> LevelDetailsDisplay::ToggleHidden() {
    const bool hide = !level_->IsHidden();
    const auto question =
        hide ? LanguageKey("lvl_hide_confirm",
                           "Hide \"{0}\" from everybody else? Its leaderboards and reviews stay, and you can "
                           "show it again at any time.")
             : LanguageKey("lvl_unhide_confirm", "Show \"{0}\" to everybody again?");
    if (const bool sure = co_await Confirm(question.With(EscapeRichText(level_->Name())), Life()); !sure)
        co_return Response<>::Failure();
    const Response<> result = co_await level_->SetHidden(hide, Life());
    if (result.Success())
        DialogUtil::ShowInfoDialog(hide ? LanguageKey("content_hidden", "Content hidden")
                                        : LanguageKey("content_unhidden", "Content removed from hidden"));
    co_return result;
}
Task<Response<>> LevelDetailsDisplay::ToggleFeatured() {
    return ToResponse(level_->ToggleFeaturedLevel(!level_->IsFeatured(), CloudFuncOptions::ErrorPopup));
}
Task<Response<>> LevelDetailsDisplay::ToggleFeaturedTemplate() {
    return ToResponse(level_->SetFeaturedTemplate(!IsFeaturedTemplate(*level_), CloudFuncOptions::ErrorPopup));
}

Task<Response<>> LevelDetailsDisplay::Rate() {
    if (const bool sent = co_await LevelReviewDialog::OpenReviewSubmission(level_); !sent) co_return Response<>::Failure();
    if (const auto now = co_await PublishedLevel::GetById(level_->Id()); now.Value())
        level_->SetAsServer("AverageRating", now.Value()->AverageRating());
    if (!IsGone()) listing_ = ListReviews(0);
    co_return Response<>::Successful();
}

Task<Response<>> LevelDetailsDisplay::Report() {
    const std::string reason = co_await AskWhatIsWrong();
    const bool sent = !reason.empty() && co_await SendContentReport(level_, {reason});
    co_return sent ? Response<>::Successful() : Response<>::Failure();
}

Task<Response<>> LevelDetailsDisplay::Delete() {
    const auto question =
        LanguageKey("lvl_delete_confirm", "Delete \"{0}\" for good? Its leaderboards and reviews are deleted, too.")
            .With(EscapeRichText(level_->Name()));
    if (const bool sure = co_await ConfirmLoss(question, Life()); !sure) co_return Response<>::Failure();
    const ScopedSpinner spinner({"LOADING...", "LOADING..."});
    co_return co_await level_->Delete(Life());
}

void LevelDetailsDisplay::Describe(Type<LevelDetailsDisplay>& t) {
    t.Name("KRB.OnlineLevelStore.LevelDetailsDisplay").Base<StoreDialog>();
}

}  // namespace game
