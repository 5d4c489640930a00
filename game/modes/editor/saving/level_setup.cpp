#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/words.h"
#include "game/levels/files/level_copies.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/online/backend/ownership.h"
#include "game/online/generation/scene_pictures.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {
namespace {

using FirebaseAnalyticsUtility::LogCurrentScreen;

Promise<ConfirmDialogResult> AskToRecover(const LevelAutosave::Offer& offer, bool isTemplate, Cancel token) {
    const LanguageKey message =
        isTemplate ? LanguageKey("popup_options_recover_template_msg",
                                 "Recent unsaved changes using this template have been detected from this device")
                   : LanguageKey("popup_options_recover_msg",
                                 "Recent unsaved changes for this level have been detected from this device");
    std::string question = Language::GetTranslation(message) + "<br>";
    if (offer.isMachines) question += Ownership::NameOf(Ownership::kMachine) + "<br>";
    question += DateText(offer.file.LastWriteTimeUtc());
    if (offer.isOutdated)
        question += "<br><br>" + Language::GetTranslation({"popup_options_recover_outdated",
                                                           "The level has been saved since they were begun, here or on "
                                                           "another machine. They don't contain what changed there."});
    return ConfirmDialogBuilder::Create(LanguageKey::Raw(std::move(question)))
        .WithConfirmKey({"popup_options_load_autosave", "Recover Unsaved Changes"})
        .WithDenyKey(isTemplate ? LanguageKey("popup_options_start_new", "Start New")
                                : LanguageKey("popup_options_load_database", "Load Last Save"))
        .WithTwoWaysOn()
        .BuildAwaitResult(nullptr, std::move(token));
}

// The player's level has changed on this machine and on another one. Whichever they choose, the other one stays.
Task<bool> AskForOther(LevelPtr here, DateTime changed, Cancel token) {
    const LanguageKey question("lvl_which_copy",
                               "\"{0}\" has changed here, and on another machine on {1}. Which one do you want to go on "
                               "with? The other one is kept.");
    const auto answer =
        co_await ConfirmDialogBuilder::Create(LanguageKey(question).With(EscapeRichText(here->Name()), DateText(changed)))
            .WithConfirmKey({"lvl_other_copy", "The other machine's"})
            .WithDenyKey({"lvl_this_copy", "This machine's"})
            .WithTwoWaysOn()
            .BuildAwaitResult(nullptr, token);
    if (answer == ConfirmDialogResult::ClosedWithoutDecision || token.Requested()) throw Cancelled();
    co_return answer == ConfirmDialogResult::Confirmed;
}

// The player's level as it was saved last, on whatever machine. Without a server, it is the one that is here. All others open as
// they are.
Task<LevelPtr> LatestCopyOf(LevelPtr level, Cancel token) {
    const bool isOnline = !level->Id().empty();
    const bool isTheirs = isOnline ? level->IsOwnedByUser() : LocalLevels::IsLocal(*level) && LocalLevels::IsTheirs(*level);
    if (level->useForTemplateOrPlay || !isTheirs || !Ownership::IsSignedIn()) co_return level;
    const LevelPtr here = isOnline ? LevelCopies::OnThisMachine(*level) : level;
    std::shared_ptr<LevelCopies::InAccount> there;
    {
        const ScopedSpinner spinner({"LOADING...", "LOADING..."});
        there = (co_await LevelCopies::Find(level)).Value();
        if (there && here) co_await LevelCopies::TakeNewName(there, here);
    }
    if (!there) co_return here ? here : level;
    const Lineage account = there->revision->States();
    if (here && here->lineage.HasGoneOnFrom(account)) co_return here;
    const DateTime changed = there->revision->Updated().value_or(DateTime());
    if (here && !account.HasGoneOnFrom(here->lineage) && !co_await AskForOther(here, changed, token)) {
        co_await LevelCopies::GoOnWith(here, there);
        co_return here;
    }
    try {
        const ScopedSpinner spinner({"popup_downloading_level", "Downloading level..."});
        co_return co_await LevelCopies::Fetch(there, here);
    } catch (const std::exception& error) {
        Log::Warning(std::string("[LEVELEDITOR] The latest copy can't be had: ") + error.what());
    }
    DialogUtil::ShowInfoDialog(
        {"mp_load_level_fail", "Failed to load level. Please check your internet connection and try again."});
    co_return here ? here : level;
}

// Puts the scene back as it was before any level. Its own objects keep their poses and data, since every level sets those.
void RemoveWhatWasPlaced() {
    Selection::ClearSelection();
    const auto entities = SerializationHelper::FindAllEntities();
    const std::vector<Ref<RuntimeEntityBase>> before(entities.begin(), entities.end());
    for (const auto& entity : before)
        if (entity && entity->Get<RuntimeEditableEntity>() &&
            !RuntimeEditableEntity::GetPredefinedObjectIdOrNull(&entity->GetObject()))
            SceneObjectUtils::DestroyObject(&entity->GetObject(), false);
    for (DeletedObjectLink* link : Find::All<DeletedObjectLink>(Inactive::Include))
        if (!link->IsDestroyed()) link->RestoreDeletedObject(false);
    UndoManager::ClearBuffers();
}

struct Raised {
    explicit Raised(bool& flag) : flag(flag) { flag = true; }
    ~Raised() { flag = false; }
    bool& flag;
};

}  // namespace

SceneEditorSaveDataHelper* SceneEditorSaveDataHelper::Instance() { return Find::First<SceneEditorSaveDataHelper>(); }

Task<LevelPtr> SceneEditorSaveDataHelper::SetupLevel(LevelPtr level, bool canEdit, Cancel token) {
    canWrite = true;
    isSetUp_ = false;
    LogCurrentScreen("setting_up_level");
    if (level) level = co_await LatestCopyOf(level, token);
    if (token.Requested() || IsDestroyed()) throw Cancelled();
    const bool isTemplate = level && level->useForTemplateOrPlay;
    draftLevel_ = isTemplate ? PublishedLevel::CreateFromTemplate(level)
                  : level    ? level
                             : std::make_shared<PublishedLevel>();
    templateName_ = isTemplate ? level->Name() : "";
    otherMaker_ = LocalLevels::MakerOf(*draftLevel_);
    autosave_.Begin();
    isSetUp_ = !level;
    if (!level) co_return draftLevel_;

    bool isRecovered = false;
    std::vector<LevelAutosave::Offer> turnedDown;
    for (const LevelAutosave::Offer& offer : co_await autosave_.FindOffers(level, canEdit)) {
        const auto answer =
            offer.isChosen ? ConfirmDialogResult::Confirmed : co_await AskToRecover(offer, isTemplate, token);
        // closed without an answer: the player is asked again next time
        const bool isLeftOpen = answer == ConfirmDialogResult::ClosedWithoutDecision;
        if (isLeftOpen || token.Requested() || IsDestroyed()) throw Cancelled();
        if (answer == ConfirmDialogResult::Denied) turnedDown.push_back(offer);
        else if (isRecovered = co_await TryRecover(offer.file.ReadBytes().value_or(Bytes()), token); isRecovered) {
            if (!isTemplate) level->activeRevision = nullptr;
            if (offer.isOutdated) draftLevel_->lineage = {};  // what was saved since must not be lost by the next save
            autosave_.GoOnWith(offer);
            break;
        }
    }
    if (!isRecovered) {
        const bool loaded = co_await LoadFromSource(level, token);
        if (!loaded && !isTemplate)
            turnedDown.clear();  // the level itself can't be loaded, so the recovery must be offered again
        autosave_.GoOnWithout(turnedDown);
    }
    isSetUp_ = true;
    LogCurrentScreen("level_setup_complete");
    co_return draftLevel_;
}

Task<bool> SceneEditorSaveDataHelper::TryRecover(Bytes draft, Cancel token) {
    try {
        co_await LoadLevelModifications(std::move(draft), token);
        dirty_ = true;  // recovered changes are not saved yet
        co_return true;
    } catch (const FormatError& error) {
        Log::Warning(std::string("[LEVELEDITOR] The autosave cannot be read: ") + error.what());
        DialogUtil::ShowInfoDialog({"lvl_autosave_damaged", "The unsaved changes could not be recovered."});
        co_return false;
    }
}

// Loads the level. Without a connection, the editor opens with the bare scene. But if a file of this machine can't be read,
// that is an error.
Task<bool> SceneEditorSaveDataHelper::LoadFromSource(LevelPtr level, Cancel token) {
    const auto owner = level->Owner();
    ScenePictures::maker = owner ? owner->Id() : "";
    Response<Bytes> fetched = Response<Bytes>::Failure();
    {
        const ScopedSpinner spinner({"popup_downloading_level", "Downloading level..."});
        fetched = co_await FetchLevelBytes(level, false);
    }
    if (!fetched.Success() && !LocalLevels::IsLocal(*level)) {
        // a new level, or the bare scene could be published in place of the real one
        draftLevel_ = std::make_shared<PublishedLevel>();
        DialogUtil::ShowInfoDialog(
            {"mp_load_level_fail", "Failed to load level. Please check your internet connection and try again."});
        co_return false;
    }
    loadFailed_ = true;
    if (!fetched.Success()) std::rethrow_exception(fetched.Exception());
    co_await LoadLevelModifications(fetched.Value(), token);
    if (level->useForTemplateOrPlay && level->activeRevision) draftLevel_->Set("BaseRevision", level->activeRevision);
    co_return true;
}

Task<> SceneEditorSaveDataHelper::LoadLevelModifications(Bytes bytes, Cancel token) {
    const Raised loading(isLoading_);
    LogCurrentScreen("loading_level_modifications");
    const ScopedSpinner spinner({"lvl_deserializing", "Deserializing level..."});
    LogCurrentScreen("deserialzing_level");
    SceneEditData level = co_await DeserializeLevel(std::move(bytes));
    if (token.Requested() || IsDestroyed()) throw Cancelled();

    spinner.SetMessage({"lvl_loading_objects", "Loading objects..."});
    LogCurrentScreen("loading_objects");
    const auto stopped = Timescale::Set(0);
    loadFailed_ = true;
    RemoveWhatWasPlaced();
    co_await std::move(level.sceneEntityData).LoadEntitiesToScene();
    loadFailed_ = dirty_ = false;
    Quality::AssignSceneryLayers();
    LogCurrentScreen("level_modifications_loaded");
}

Task<> SceneEditorSaveDataHelper::AddModificationsToScene(Bytes bytes, Ref<Transform> root) {
    const ScopedSpinner spinner({"lvl_deserializing", "Deserializing level..."});
    SceneEditData added = co_await DeserializeLevel(std::move(bytes));
    if (IsDestroyed()) throw Cancelled();

    spinner.SetMessage({"lvl_loading_objects", "Loading objects..."});
    const auto stopped = Timescale::Set(0);
    if (root) added.sceneEntityData.ImportAsChildren(*root);
    else UndoManager::ClearBuffers(), co_await std::move(added.sceneEntityData).LoadEntitiesToScene();
    dirty_ = true;
    Quality::AssignSceneryLayers();
}

LanguageKey SceneEditorSaveDataHelper::Title() const {
    if (!draftLevel_) return {};
    if (draftLevel_->Name().empty() && draftLevel_->Id().empty()) return LanguageKey::FromData(templateName_);
    const std::string& name = draftLevel_->Name().empty() ? templateName_ : draftLevel_->Name();
    if (draftLevel_->Id().empty()) return LanguageKey::Raw(otherMaker_.empty() ? name : name + "  ·  " + otherMaker_);
    const auto owner = draftLevel_->Owner();
    return LanguageKey("runtimeeditor_levelbyuser", "{0} by {1}")
        .With(name.empty() ? "level unknown" : name, owner && !owner->Name().empty() ? owner->Name() : "unknown");
}

void SceneEditorSaveDataHelper::Describe(Type<SceneEditorSaveDataHelper>& t) {
    t.Name("KRB.RuntimeEditor.SceneEditorSaveDataHelper").Base<Behaviour>();
    t.Field("canWrite", &SceneEditorSaveDataHelper::canWrite);
    t.Method("SetDirty", &SceneEditorSaveDataHelper::SetDirty);
}

}  // namespace game
