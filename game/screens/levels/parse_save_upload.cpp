#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <ranges>

#include "engine/core/log.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/text_field.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/levels/files/level_copies.h"
#include "game/online/backend/request/command_runner.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/screens/levels/parse_save_menu.h"

using namespace engine;

namespace game {
namespace {

using FirebaseAnalyticsUtility::LogCurrentScreen;

constexpr int kShortestNote = 5;
constexpr float kTooSimilar = 0.95f;

// The revision of the template. Only the editor that began with it knows that; others take the latest one.
Task<std::shared_ptr<Revision>> TemplateOf(HeldLevel level) {
    if (const auto known = (*level)["BaseRevision"].As<Revision>()) co_return known;
    const auto base = (*level)["BaseLevel"].As<Parse::Record>();
    if (!base || base->Id().empty()) co_return nullptr;
    co_return (co_await Revision::GetLastPublishedByLevel(base->Id(), CloudFuncOptions::None)).Value();
}

// How similar the level is to its template; 0 if that can't be read, which must not stop a save.
Task<float> SimilarityTo(std::shared_ptr<Revision> base, SceneEditData level) {
    try {
        IFileReader reader = (co_await base->ReadData()).Value().reader;
        FileEntry first;
        if (!reader.Next(first)) co_return 0;
        co_return level.CalculateSimilarityTo(co_await DeserializeLevel(std::move(first.stream)));
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] Failed to calculate similarity: ") + error.what());
        co_return 0;
    }
}

LanguageKey SavedMessage(const PublishedLevel& level, bool published, float similarity) {
    const std::string name = EscapeRichText(level.Name());
    if (published && level.publishPending)
        return LanguageKey("lvl_saved_publish_pending",
                           "\"{0}\" saved.\n\n<color=yellow>Publish pending:</color> the level check is temporarily "
                           "unavailable. Your level will be published automatically once it has been checked.")
            .With(name);
    if (published && similarity >= kTooSimilar)
        return LanguageKey(
                   "lvl_saved_similar_to_base",
                   "\"{0}\" saved!\n\n<color=yellow>Note:</color> This level is very similar to its base template ({1} "
                   "match). It will only be visible via Search, not in the New tab. Add more unique content to appear in "
                   "browsing categories.")
            .With(name, FormatNumber(similarity, "P0"));
    return published ? LanguageKey("lvl_now_published", "\"{0}\" is published").With(name)
                     : LanguageKey("lvl_saved", "\"{0}\" saved").With(name);
}

}  // namespace

void ParseSaveMenu::SaveOrPublish(bool publish) {
    // The field has the keys after the message, so one can type at once.
    const auto ask = [this](std::string_view field, const LanguageKey& what) {
        Part(field).Focus();
        DialogUtil::ShowInfoDialog(what);
    };
    if (Trim(Typed("level-name")).empty()) return ask("level-name", {"lvl_enter_level_name", "Enter level name"});
    if (auto& note = Part<doc::TextField>("revision-note");
        !LevelCopies::HasRevisions(*draftLevel_) && Trim(note.Value()).empty())
        note.SetQuietly(Language::GetTranslation(kFirstVersion));
    if (CountLetters(Trim(Typed("revision-note"))) < kShortestNote)
        return ask("revision-note", {"lvl_revision_min_length", "Revisions must be at least 5 characters long"});
    const auto save = [self = Ref(this), publish] {
        if (self) self->StartRoutine(self->Save(publish));
    };
    if (!draftLevel_->Owner() || draftLevel_->IsOwnedByUser()) return save();
    DialogUtil::ShowConfirmationDialog(
        {"lvl_modifying_other_owner", "<color=red>WARNING:</color> You are modifying a level that is owned by another user"},
        save, {"lvl_continue_saving", "Continue Saving"});
}

Task<> ParseSaveMenu::Save(bool toPublish) {
    if (std::exchange(saving_, true)) co_return;
    UpdateButtons();
    if (toPublish && !co_await OnlineChat::MayPublish()) {
        saving_ = false;
        if (!IsGone()) UpdateButtons();
        co_return;
    }
    if (IsGone()) co_return;
    const PublishWords words = Words();
    const std::string kept = PublishWords::KeyFor(*draftLevel_);
    words.KeepAs(kept);  // until the server has them
    draftLevel_->SetName(std::string(Trim(words.name)));
    draftLevel_->SetDescription(words.description);
    draftLevel_->revisionText = Trim(words.note);
    if (toPublish) {
        const int setting = ChosenTemplateSetting();
        draftLevel_->Set("TemplateSetting", setting);
        draftLevel_->Set("IsTemplate", setting != 0);
        draftLevel_->Set("INTERNAL_USE", List<std::string>{IsToBeOriginal() ? std::string(kOriginalTemplate) : "TEST"});
    }
    bool saved = false;
    try {
        saved = co_await Upload(toPublish);
    } catch (const std::exception&) {
        DialogUtil::ShowReportableError(std::current_exception());
    }
    LogCurrentScreen(saved ? "saving_level_success" : "saving_level_fail");
    saving_ = false;
    if (saved) PublishWords::Forget(kept), isSaved_ = true;
    if (IsGone()) co_return;
    UpdateButtons();
    if (!saved) co_return;
    draftLevel_->ReleaseTextures();
    onSaved_();
    Close();
}

// The account is full, and only the player can say which drafts they can do without.
Task<bool> ParseSaveMenu::MayDropDrafts() {
    constexpr std::size_t kMostNamed = 5;
    const auto& drafts = draftLevel_->inTheWay;
    std::string names;
    for (const PublishedLevel::DraftInTheWay& draft : drafts | std::views::take(kMostNamed))
        names += "\n" + EscapeRichText(draft.level + ": " + draft.note);
    if (drafts.size() > kMostNamed) names += "\n...";
    return ConfirmLoss(
        LanguageKey("lvl_drops_drafts", "Your account is full. These old drafts are deleted to make room:{0}").With(names),
        Life());
}

Task<bool> ParseSaveMenu::Upload(bool toPublish) {
    const HeldLevel level = draftLevel_;
    if (beforeUpload) co_await beforeUpload();
    if (IsGone()) co_return false;
    const bool skipReview = Part<doc::Toggle>("skip-review").Value();
    const auto spinner = std::make_shared<ScopedSpinner>(LanguageKey("lvl_gathering_changes", "Gathering changes"));
    const auto tell = [shown = std::weak_ptr(spinner)](const LanguageKey& message) {
        if (const auto still = shown.lock()) still->SetMessage(message);
    };
    LogCurrentScreen("saving_level");
    SceneEditData data{SavedEntityCollection::CreateDataFromSceneObjects()};
    const int objectCount = data.sceneEntityData.EntityCount();
    float similarity = 0;
    if (const auto base = co_await TemplateOf(level)) {
        tell({"lvl_checking_originality", "Checking originality..."});
        similarity = co_await SimilarityTo(base, data);
    }
    const auto onStage = [tell](std::string_view stage) { tell(LanguageKey::Raw(std::string(stage))); };
    Parse::Map parameters = co_await level->GenerateLevelSaveParameters(std::move(data), toPublish, onStage);
    parameters.Set("objectCount", objectCount);
    parameters.Set("similarityToBase", similarity);
    parameters.Set("skipReview", skipReview);

    const auto Report = [tell](float share) {
        tell(LanguageKey("lvl_uploading_percent", "Uploading {0}%").With(int(std::nearbyint(share * 100))));
    };
    Response<> result = co_await level->Save(parameters, Report, Life());
    if (!result.Success() && !level->inTheWay.empty()) {
        if (!co_await MayDropDrafts()) co_return false;
        parameters.Set("dropsDrafts", true);
        result = co_await level->Save(std::move(parameters), Report, Life());
    }
    if (!result.Success()) {
        const std::string id = level->Id().empty() ? "new" : level->Id();
        const std::string name = EscapeRichText(level->Name());
        ShowUploadFailure(result, LanguageKey("lvl_save_aborted", "Saving \"{0}\" aborted").With(name),
                          LanguageKey("lvl_name_exists", "A level with name \"{0}\" already exists").With(name),
                          fmt::format("SaveLevel_v6 level {}, publish {}, objects {}", id, toPublish, objectCount));
        co_return false;
    }
    ParseUtil::ClearLocalCache();  // the level's maker will look for it at once
    co_await ApplyLeaderboardSeasons();
    DialogUtil::ShowInfoDialog(SavedMessage(*level, toPublish, similarity));
    co_return true;
}

Task<> ParseSaveMenu::ApplyLeaderboardSeasons() {
    const auto cadence = IsGone() ? std::nullopt : SelectedSeasonCadence();
    if (!cadence || (season_.seasonal && season_.cadence == *cadence)) co_return;
    const List<std::string> ids{draftLevel_->Id()};
    const auto answer = co_await Leaderboards::SetLevelLeaderboardSeasons(ids, *cadence);
    if (!answer.Success())
        DialogUtil::ShowReportableError(
            {"lb_rollover_save_failed", "Couldn't update the leaderboard settings. Please try again later."},
            answer.Typeless(), fmt::format("SetLevelLeaderboardSeasons {} -> {}", draftLevel_->Id(), WireTextOf(*cadence)));
    else if (!answer.Value().empty()) draftLevel_->ApplySavedSeason(answer.Value().front());
}

}  // namespace game
