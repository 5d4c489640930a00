#include <algorithm>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/editor/entities/deleted_object_link.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/viewport/selection.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/core/time_scale.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/online/backend/ownership.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {
namespace {

using FirebaseAnalyticsUtility::LogCurrentScreen;

constexpr const char* kOldAutosaveIdentifier = "000000_local.bytes";

constexpr int kForever = 0;

CacheEntry AutosaveUnder(std::string_view identifier) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraft(identifier), kForever);
}

// Which save a draft began from. Clocks don't tell: they are set, and those of servers differ.
CacheEntry BaseOf(const CacheEntry& draft) {
    return FileCache::Get(CacheTier::Persistent, CacheKeys::LevelDraftBase(draft.key), kForever);
}

constexpr const char* kNobody = "";  // the maker of what older versions of the game left. It is everybody's

// Each player has two autosaves of a level. One keeps what they have turned down once, while the other takes what they make next.
std::array<CacheEntry, 2> AutosavesUnder(const std::string& identifier, const std::string& maker) {
    const std::string name = maker == kNobody ? identifier : identifier + "_by_" + maker;
    return {AutosaveUnder(name), AutosaveUnder(name + "_2")};
}

// The last save of a local level. Empty: there is none.
std::string LocalSave(const PublishedLevel& level) {
    const auto bytes = Files::Read(LocalLevels::Folder() / (LocalLevels::IdOf(level) + ".bytes"));
    return bytes ? Sha256(*bytes) : "";
}

// The last save of a level, also from another machine. Empty: that can't be known now.
Task<std::string> LatestSave(LevelPtr level) {
    if (LocalLevels::IsLocal(*level)) co_return LocalSave(*level);
    const auto latest = (co_await level->GetLatestRevision()).Value();
    co_return latest ? latest->Id() : "";
}

Promise<ConfirmDialogResult> AskToRecover(bool isTemplate, const std::string& what, bool isOutdated, Cancel token) {
    const LanguageKey message =
        isTemplate ? LanguageKey("popup_options_recover_template_msg",
                                 "Recent unsaved changes using this template have been detected from this device")
                   : LanguageKey("popup_options_recover_msg",
                                 "Recent unsaved changes for this level have been detected from this device");
    std::string question = Language::GetTranslation(message) + "<br>" + what;
    if (isOutdated)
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

// Notes which draft the player has turned down. They may think better of it, so they are asked once more, the next time. The
// draft goes after that, or once they have saved others.
std::string TurnedDownPreference(const CacheEntry& draft) { return "LEVEL_DRAFT_TURNED_DOWN " + draft.key; }
std::string MarkOf(const CacheEntry& draft) { return std::to_string(draft.LastWriteTimeUtc().ticks); }
bool WasTurnedDown(const CacheEntry& draft) { return Preferences::Text(TurnedDownPreference(draft)) == MarkOf(draft); }

void LetGo(const CacheEntry& draft) {
    draft.Delete();
    BaseOf(draft).Delete();
    Preferences::Delete(TurnedDownPreference(draft));
}
void TurnDown(const CacheEntry& draft) {
    if (WasTurnedDown(draft)) LetGo(draft);
    else Preferences::Set(TurnedDownPreference(draft), std::string_view(MarkOf(draft)));
}

// A draft of the machine stays for whoever plays without an account. A player who is signed in is asked about it once.
std::string AskedPreference(const CacheEntry& draft) { return TurnedDownPreference(draft) + " " + Ownership::Player(); }
bool WasAsked(const CacheEntry& draft) { return Preferences::Text(AskedPreference(draft)) == MarkOf(draft); }
void NoteAsked(const CacheEntry& draft) { Preferences::Set(AskedPreference(draft), std::string_view(MarkOf(draft))); }

// Back to the scene as it came, but for the poses and data of its own objects: every level brings those.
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

std::string SceneEditorSaveDataHelper::kAutosaveIdentifier() const {
    const auto base = (*draftLevel_)["BaseLevel"].As<PublishedLevel>();
    return base ? LocalLevels::IdOf(*base) + "_new_local.bytes" : "scene_editor_local.bytes";
}

std::array<CacheEntry, 2> SceneEditorSaveDataHelper::AutosaveFiles(const std::string& maker) const {
    const std::string id = LocalLevels::IdOf(*draftLevel_);
    return AutosavesUnder(id.empty() ? kAutosaveIdentifier() : id, maker);
}
CacheEntry SceneEditorSaveDataHelper::AutosaveFile() const { return AutosaveFiles(maker_)[autosaveSlot_]; }

// The autosave slot that nothing is kept in, or else the older one.
std::size_t SceneEditorSaveDataHelper::FreeSlot() const {
    const auto files = AutosaveFiles(maker_);
    return files[1].LastWriteTimeUtc() < files[0].LastWriteTimeUtc() ? 1 : 0;
}

void SceneEditorSaveDataHelper::DiscardAutosave(const PublishedLevel& level) {
    for (const std::string& maker : {Ownership::Player(), std::string(kNobody)})
        for (const CacheEntry& file : AutosavesUnder(LocalLevels::IdOf(level), maker)) LetGo(file);
}

// What was recovered keeps its base until it is saved.
void SceneEditorSaveDataHelper::NoteBase(const CacheEntry& autosave) const {
    if (isRecovered_ && autosave.Exists()) return;
    const auto& revision = draftLevel_->activeRevision;
    const std::string base = LocalLevels::IsLocal(*draftLevel_) ? LocalSave(*draftLevel_) : revision ? revision->Id() : "";
    if (base.empty()) BaseOf(autosave).Delete();
    else BaseOf(autosave).WriteBytes(AsBytes(base));
}

// From now on, what was recovered is this player's own draft.
void SceneEditorSaveDataHelper::TakeOver(const Offer& offer) {
    autosaveSlot_ = FreeSlot();
    try {
        const CacheEntry own = AutosaveFile();
        if (const auto base = BaseOf(offer.autosave).ReadBytes()) BaseOf(own).WriteBytes(*base);
        else BaseOf(own).Delete();
        own.WriteBytes(offer.autosave.ReadBytes().value());
        if (offer.isMachines) NoteAsked(offer.autosave);
        else LetGo(offer.autosave);
    } catch (const std::exception& error) {  // it is offered again, then
        Log::Warning(std::string("[LEVELEDITOR] The autosave cannot be copied: ") + error.what());
    }
}

Task<LevelPtr> SceneEditorSaveDataHelper::SetupLevel(LevelPtr level, bool canEdit, Cancel token) {
    canWrite = true;
    isSetUp_ = false;
    maker_ = Ownership::Player();
    LogCurrentScreen("setting_up_level");
    const bool isTemplate = level && level->useForTemplateOrPlay;
    draftLevel_ = isTemplate ? PublishedLevel::CreateFromTemplate(level)
                  : level    ? level
                             : std::make_shared<PublishedLevel>();
    templateName_ = isTemplate ? level->Name() : "";
    isSetUp_ = !level;
    if (!level) co_return draftLevel_;

    std::vector<Offer> turnedDown;
    isRecovered_ = false;
    recoveredFrom_.clear();
    for (const Offer& offer : co_await FindAutosavesToOffer(level, canEdit)) {
        const CacheEntry& autosave = offer.autosave;
        std::string what = DateText(autosave.LastWriteTimeUtc());
        if (offer.isMachines) what = Ownership::NameOf(Ownership::kMachine) + "<br>" + what;
        const auto answer = co_await AskToRecover(isTemplate, what, offer.isOutdated, token);
        const bool isLeftOpen = answer == ConfirmDialogResult::ClosedWithoutDecision;  // asked again next time
        if (isLeftOpen || token.Requested() || IsDestroyed()) throw Cancelled();
        if (answer == ConfirmDialogResult::Denied) turnedDown.push_back(offer);
        else if (isRecovered_ = co_await TryRecover(autosave.ReadBytes().value_or(Bytes()), token); isRecovered_) {
            if (!isTemplate) level->activeRevision = nullptr;
            if (!level->Id().empty()) recoveredFrom_ = AsText(BaseOf(autosave).ReadBytes().value_or(Bytes()));
            const auto own = AutosaveFiles(maker_);
            const auto slot = std::ranges::find(own, autosave.key, &CacheEntry::key);
            if (slot == own.end()) TakeOver(offer);
            else autosaveSlot_ = std::size_t(slot - own.begin());
            break;
        }
    }
    if (!isRecovered_) {
        const bool loaded = co_await LoadFromSource(level, token);
        if (loaded || isTemplate)
            for (const Offer& offer : turnedDown) offer.isMachines ? NoteAsked(offer.autosave) : TurnDown(offer.autosave);
        autosaveSlot_ = FreeSlot();
    }
    isSetUp_ = true;
    LogCurrentScreen("level_setup_complete");
    co_return draftLevel_;
}

Task<std::vector<SceneEditorSaveDataHelper::Offer>> SceneEditorSaveDataHelper::FindAutosavesToOffer(LevelPtr level,
                                                                                                    bool canEdit) const {
    const bool isTemplate = level->useForTemplateOrPlay;
    const bool isOwn = isTemplate ? canEdit : LocalLevels::IsLocal(*level) || level->IsOwnedByUser();
    std::vector<Offer> offers;
    for (const std::string& maker : {maker_, std::string(kNobody), std::string(Ownership::kMachine)}) {
        const bool isMachines = maker == Ownership::kMachine && maker != maker_;
        if (!isOwn || !offers.empty()) break;
        for (const CacheEntry& file : AutosaveFiles(maker))
            if (file.Exists() && !(isMachines && WasAsked(file))) offers.push_back({file, isMachines});
    }
    std::ranges::sort(offers, std::greater(), [](const Offer& offer) { return offer.autosave.LastWriteTimeUtc(); });
    const CacheEntry old = AutosaveUnder(kOldAutosaveIdentifier);
    if (offers.empty() && isTemplate && canEdit && old.Exists()) offers.push_back({old});
    if (offers.empty() || isTemplate) co_return offers;

    const std::string latest = co_await LatestSave(level);
    for (Offer& offer : offers) {
        const std::string base(AsText(BaseOf(offer.autosave).ReadBytes().value_or(Bytes())));
        offer.isOutdated = !base.empty() && !latest.empty() && base != latest;
    }
    std::erase_if(offers, [](const Offer& offer) {
        const bool isGivenUp = offer.isOutdated && !offer.isMachines && WasTurnedDown(offer.autosave);
        if (isGivenUp) LetGo(offer.autosave);
        return isGivenUp;
    });
    co_return offers;
}

Task<bool> SceneEditorSaveDataHelper::TryRecover(Bytes draft, Cancel token) {
    try {
        co_await LoadLevelModifications(std::move(draft), token);
        dirty_ = true;  // what was recovered is still not saved
        co_return true;
    } catch (const FormatError& error) {
        Log::Warning(std::string("[LEVELEDITOR] The autosave cannot be read: ") + error.what());
        DialogUtil::ShowInfoDialog({"lvl_autosave_damaged", "The unsaved changes could not be recovered."});
        co_return false;
    }
}

// Without a connection the editor opens on the bare scene. A file of this machine that cannot be read is an error.
Task<bool> SceneEditorSaveDataHelper::LoadFromSource(LevelPtr level, Cancel token) {
    Response<Bytes> fetched = Response<Bytes>::Failure();
    {
        const ScopedSpinner spinner({"popup_downloading_level", "Downloading level..."});
        fetched = co_await FetchLevelBytes(level, false);
    }
    if (!fetched.Success() && !LocalLevels::IsLocal(*level)) {
        draftLevel_ = std::make_shared<PublishedLevel>();  // or the bare scene could be published in the level's place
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
    UndoManager::ClearBuffers();
    if (root) added.sceneEntityData.ImportAsChildren(*root);
    else co_await std::move(added.sceneEntityData).LoadEntitiesToScene();
    dirty_ = true;
    Quality::AssignSceneryLayers();
}

LanguageKey SceneEditorSaveDataHelper::Title() const {
    if (!draftLevel_) return {};
    if (draftLevel_->Name().empty() && draftLevel_->Id().empty()) return LanguageKey::FromData(templateName_);
    const std::string& name = draftLevel_->Name().empty() ? templateName_ : draftLevel_->Name();
    if (draftLevel_->Id().empty()) return LanguageKey::Raw(name);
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
