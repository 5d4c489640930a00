#include <algorithm>
#include <charconv>

#include "engine/assets/hash.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/spinner.h"
#include "game/framework/util/random_id.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/published_level.h"
#include "game/run/scripts/environment.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/levels/community_modes/game_mode_upload_dialog.h"
#include "game/screens/levels/level_details_display.h"
#include "game/scripting/describe/notes.h"

using namespace engine;

namespace game {

// How an entry refers to the record from which it came: "id:version".
static std::string ReferenceTo(const std::string& objectId, int version) { return objectId + ":" + std::to_string(version); }
static int VersionIn(const std::string& reference) {
    int version = 0;
    if (const std::size_t colon = reference.find(':'); colon != reference.npos)
        std::from_chars(reference.data() + colon + 1, reference.data() + reference.size(), version);
    return version;
}

static TextMap FilesOf(const CommunityGameMode& record) {
    const auto files = record.Files();
    return {files.begin(), files.end()};
}

static ScriptedModeData* Edited() {
    return BaseInspectableData::IsEditing() && ModSystem::Unlocked()
               ? engine::Find::First<ScriptedModeData>(Inactive::Include)
               : nullptr;
}
static const EditedLevelScripts kTakes{[] { return Edited() != nullptr; },
                                       [](const CommunityGameMode& script) {
                                           if (auto* const data = Edited()) data->ApplyCommunity(script);
                                       }};

ScriptedModeData::Id ScriptedModeData::ApplyCommunity(const CommunityGameMode& record, bool enabled,
                                                      const std::string& name) {
    const auto oneStep = UndoManager::BeginAggregationScope();
    ScriptEntry entry;
    entry.name = name.empty() ? record.Name() : name;
    entry.enabled = enabled;
    entry.source = record.Source();
    entry.files = FilesOf(record);
    entry.modeRef = ReferenceTo(record.Id(), record.Version());
    entry.edition = record.Edition();
    if (record.IsMod()) entry.scope = record.Scope().empty() ? std::string(ModScopes::Global) : record.Scope();
    else entry.aiTrucks = std::clamp(record.AiTrucks(), 0, MaxAiTrucks);
    const Id id = AddEntry(record.IsMod(), std::move(entry));
    if (!record.IsMod() && enabled) PickMode(id);
    CommunityGameMode::IncrementUsedAsync(record.Id()).Forget();
    return id;
}

void ScriptedModeData::DescribeIn(PublishedLevel& level) const {
    using Texts = List<std::string>;
    Texts modeNames, modeIds, modNames, modIds;
    level.scriptFiles.clear();
    const auto file = [&](const std::string& path, const std::string& source) {
        level.scriptFiles.push_back(Parse::Map{{"path", path}, {"source", source}});
    };
    for (const ScriptEntryPtr& entry : All()) {
        if (!entry->enabled || !entry->IsValid(ScriptEnvironment::EntryContext())) continue;
        (IsMod(entry) ? modNames : modeNames).push_back(entry->name);
        (IsMod(entry) ? modIds : modeIds).push_back(entry->ModeRefId().value_or(""));
        file(entry->path, entry->source);
        const std::string folder = entry->path.substr(0, entry->path.rfind('.')) + "/";
        for (const auto& [name, text] : entry->files) file(folder + name, text);
    }
    level.Set("ScriptedModeNames", modeNames);
    level.Set("ScriptedModeIds", modeIds);
    level.Set("ModNames", modNames);
    level.Set("ModIds", modIds);
}

// ---- Newer versions

int ScriptedModeData::VersionOf(const ScriptEntry& entry) { return VersionIn(entry.modeRef); }

int ScriptedModeData::UpdateAvailable(const ScriptEntry& entry) const {
    const auto latest = latestVersions_.find(entry.ModeRefId().value_or(""));
    return latest != latestVersions_.end() && latest->second > VersionIn(entry.modeRef) ? latest->second : 0;
}

void ScriptedModeData::RefreshLatestVersions() {
    constexpr double kEvery = 60;
    std::vector<std::string> ids;
    for (const ScriptEntryPtr& entry : All())
        if (const auto id = entry->ModeRefId(); id && !std::ranges::count(ids, *id)) ids.push_back(*id);
    if (ids.empty() || Time::Unscaled() < nextVersionCheck_) return;
    nextVersionCheck_ = Time::Unscaled() + kEvery;
    StartRoutine(CheckLatestVersions(std::move(ids)));
}

Task<> ScriptedModeData::CheckLatestVersions(std::vector<std::string> ids) {
    const auto latest = co_await CommunityGameMode::LatestVersionsAsync(std::move(ids));
    if (IsDestroyed() || !latest.Success()) co_return;
    latestVersions_ = latest.Value();
    nextValidate_ = 0;  // at once: rows that differ now are made anew
}

void ScriptedModeData::PullUpdate() {
    const ScriptEntryPtr entry = Selected();
    const int version = entry ? UpdateAvailable(*entry) : 0;
    if (!version) return;
    DialogUtil::ShowConfirmationDialog(
        LanguageKey("gamemode_update_confirm",
                    "Update {0} to version {1}? Its script and UI files are replaced; your property values are kept.")
            .With(entry->name, version),
        [self = Ref(this), id = entry->id] { self ? void(self->StartRoutine(self->PullUpdate(id))) : void(); },
        {"gamemode_update_button", "UPDATE"});
}

Task<> ScriptedModeData::PullUpdate(Id id) {
    const auto objectId = Find(id) ? Find(id)->ModeRefId() : std::nullopt;
    if (!objectId) co_return;
    const auto spinner = ThreadsafeSpinner::Create({"LOADING...", "LOADING..."}, SpinnerOptions{});
    const auto found = co_await CommunityGameMode::FetchAsync(*objectId);
    spinner->Dispose();
    if (IsDestroyed()) co_return;
    if (!found.Success()) co_return DialogUtil::ShowErrorDialog(found.Typeless());
    ApplyUpdate(id, *found.Value());
}

ScriptedModeData::Refusal ScriptedModeData::ApplyUpdate(const Id& id, const CommunityGameMode& record) {
    const ScriptEntryPtr entry = Find(id);
    if (!entry) return "It isn't in this level any more.";
    Record([&](Lists&) {
        entry->source = record.Source();
        entry->files = FilesOf(record);
        entry->modeRef = ReferenceTo(record.Id(), record.Version());
        entry->edition = record.Edition();
    });
    latestVersions_[record.Id()] = record.Version();
    return std::nullopt;
}

// ---- The player's own mods: who sees them

std::optional<bool> ScriptedModeData::IsPublic(const ScriptEntry& entry) const {
    const auto known = visibility_.find(entry.ModeRefId().value_or(""));
    return known == visibility_.end() ? std::nullopt : std::optional(known->second);
}

void ScriptedModeData::ToggleModMore() {
    modMore_ = !modMore_;
    const ScriptEntryPtr mod = Selected();
    if (const auto id = mod ? mod->ModeRefId() : std::nullopt; id && modMore_ && !IsPublic(*mod))
        StartRoutine(FetchVisibility(*id));
    RebuildPanel();
}

Task<> ScriptedModeData::FetchVisibility(std::string objectId) {
    const auto found = co_await CommunityGameMode::FetchAsync(objectId);
    if (IsDestroyed() || !found.Success() || !found.Value()->IsOwnedByCurrentUser()) co_return;
    visibility_[objectId] = found.Value()->IsPublished();
    RebuildPanel();
}

void ScriptedModeData::ToggleModVisibility() {
    const ScriptEntryPtr mod = Selected();
    if (const auto isPublic = mod ? IsPublic(*mod) : std::nullopt)
        StartRoutine(SetVisibility(*mod->ModeRefId(), !*isPublic));
}

Task<> ScriptedModeData::SetVisibility(std::string objectId, bool isPublic) {
    const auto spinner = ThreadsafeSpinner::Create({"LOADING...", "LOADING..."}, SpinnerOptions{});
    const auto answer = co_await CommunityGameMode::SetPublicAsync(objectId, isPublic);
    spinner->Dispose();
    if (IsDestroyed()) co_return;
    if (!answer.Success()) co_return DialogUtil::ShowErrorDialog(answer.Typeless());
    visibility_[objectId] = isPublic;
    DialogUtil::ShowInfoDialog(
        isPublic ? LanguageKey("gamemode_visibility_reviewing", "Checking your script...")
                 : LanguageKey("gamemode_visibility_now_private", "It's private now: only you can see it."));
    RebuildPanel();
}

// ---- To the community

// The same whenever this script of this level is uploaded for the first time.
static std::string OwnIdOf(const ScriptEntry& entry) {
    const auto* const editor = SceneEditorSaveDataHelper::Instance();
    if (!editor) return RandomId();
    PublishedLevel& level = *editor->DraftLevel();
    return Sha256(AsBytes((level.Id().empty() ? LocalLevels::OwnIdOf(level) : level.Id()) + entry.id)).substr(0, 32);
}

void ScriptedModeData::UploadSelected() {
    const ScriptEntryPtr entry = Selected();
    if (!entry) return;
    const auto context = ScriptEnvironment::EntryContext();
    if (const auto error = entry->CompileError(context)) return DialogUtil::ShowInfoDialog(LanguageKey::Raw(*error));
    GameModeUploadDialog::Open({.id = entry->id,
                                .name = entry->name,
                                .source = entry->source,
                                .scope = entry->scope,
                                .files = AiNotes::WithoutRecent(entry->files),
                                .settings = entry->Properties(context),
                                .uploadedId = entry->ModeRefId(),
                                .uploadedVersion = VersionOf(*entry),
                                .edition = entry->edition,
                                .ownId = OwnIdOf(*entry),
                                .aiTrucks = entry->aiTrucks,
                                .isMod = IsMod(entry)},
                               [self = Ref(this), id = entry->id](CommunityGameMode::Saved saved, std::string name) {
                                   const ScriptEntryPtr uploaded = self ? self->Find(id) : nullptr;
                                   if (!uploaded) return;
                                   self->Record([&](Lists&) {
                                       uploaded->modeRef = ReferenceTo(saved.objectId, saved.version);
                                       uploaded->edition = saved.edition;
                                       uploaded->name = name;
                                   });
                                   self->visibility_.erase(saved.objectId);
                               });
}

}  // namespace game
