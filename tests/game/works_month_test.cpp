// Simulates makers of levels, leagues, game modes and packs of props for a month, in random order and with the real editor: they
// save, save drafts, publish, revert, test-drive, sign in and out, copy and restore folders, reinstall the game, and close the
// window at any time. The server hangs, can't be reached, or comes back as it was some days ago, and disks are full. In half
// of the months they answer each question with Enter. After each step, whatever the game has called saved must be in reach of its maker, on the machine or
// in the account, and nobody else may have changed it.
// tests/README.md says how to play new months.
// Several may run side by side. Their output belongs in a pipe, since a full disk takes no file.
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <sys/resource.h>

#include <csignal>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/random.h"
#include "engine/net/web.h"
#include "engine/scene/find.h"
#include "engine/types/codec.h"
#include "engine/ui/doc/text_field.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/undo/entity_commands.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/util/words.h"
#include "game/levels/files/level_copies.h"
#include "game/levels/files/level_pictures.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/saving/level_autosave.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/scripted/scripted_mode_data.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/panels/login_menu.h"
#include "game/online/backend/registration.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/community_level_prop.h"
#include "game/online/levels/kept_uploads.h"
#include "game/online/levels/level_lists.h"
#include "game/replay/library/replay_library.h"
#include "game/screens/levels/parse_save_menu.h"
#include "game/screens/levels/revisions_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "tests/engine/core/logged.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/engine_test.h"
#include "tests/game/month_pictures.h"
#include "tests/game/month_shared.h"
#include "tests/game/month_uploads.h"
#include "tests/game/online/cloud_stand_in.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;
using namespace game;
namespace fs = std::filesystem;

namespace {

// Something that the game has called saved, or that was open when the window was closed.
struct Saved {
    std::string player;  // as in Ownership
    ThingWords things;
    std::string how;
    bool isNoted = false;   // the player has given it a note, so no later save takes its place
    bool isUpload = false;  // a league, a game mode or a pack of props
};

// The content of a game's folder, as far as its players know it. When the folder is copied, this is copied, too.
struct Home {
    std::string player = Ownership::kMachine;
    std::vector<std::string> earlier = {};  // players who have played before, and haven't signed out
    std::vector<Saved> saved = {};
    std::vector<std::pair<std::string, std::string>> namedReplays = {};  // a player, and the replay's id
    MonthPictures pictures = {};
};

class WorksMonth {
public:
    WorksMonth(int seed, const Servers& servers, Path folder)
        : chance_(seed), servers_(servers), folder_(std::move(folder)), seed_(seed), pressesEnter_(seed % 2 == 0) {
        Start();
    }
    ~WorksMonth() { Stop(), ClearDisk(), Wake(); }

    void Step() {
        struct Choice {
            const char* name;
            int weight;
            void (WorksMonth::*play)();
            bool (*isPossible)() = [] { return true; };
        };
        static constexpr Choice kChoices[] = {
            {"begin a level", 8, &WorksMonth::Begin},
            {"open a level of this machine", 10, &WorksMonth::OpenHere, [] { return !LocalLevels::All().empty(); }},
            {"open a level of the account", 8, &WorksMonth::OpenOnline, &Ownership::IsSignedIn},
            {"build", 10, &WorksMonth::Build, &MayEdit},
            {"save", 14, &WorksMonth::Save, &MayEdit},
            {"save without building", 4, &WorksMonth::SaveAsItIs, &MayEdit},
            {"save a draft", 8, &WorksMonth::SaveDraft, &MayUpload},
            {"publish", 8, &WorksMonth::Publish, &MayUpload},
            {"go back to an older revision", 5, &WorksMonth::Revert, &MayUpload},
            {"begin or end a test drive", 6, &WorksMonth::Drive, &IsEditing},
            {"write a script", 6, &WorksMonth::WriteScript, &IsEditing},
            {"work on a league", 6, &WorksMonth::WorkOnLeague, [] { return !IsDriving(); }},
            {"write a game mode", 3, &WorksMonth::WriteMode, &MayEdit},
            {"upload a game mode", 4, &WorksMonth::UploadMode, &MayUpload},
            {"upload a game mode, and leave without saving", 3, &WorksMonth::UploadModeAndLeave, &MayUpload},
            {"export a pack of props", 4, &WorksMonth::ExportPack, &MayUpload},
            {"rename a pack, or delete it", 3, &WorksMonth::ChangePack, &Ownership::IsSignedIn},
            {"leave the editor", 5, &WorksMonth::LeaveEditor, &IsEditing},
            {"press EXIT at once", 4, &WorksMonth::Exit},
            {"take over a dozen levels from an older game", 1, &WorksMonth::TakeOverLevels},
            {"name a replay, and drive on", 2, &WorksMonth::NameReplay},
            {"delete a level from this machine", 2, &WorksMonth::DeleteHere, [] { return !IsEditing(); }},
            {"delete a level from the store", 1, &WorksMonth::DeleteOnline,
             [] { return !IsEditing() && Ownership::IsSignedIn(); }},
            {"sign in", 8, &WorksMonth::SignIn},
            {"sign out", 4, &WorksMonth::SignOut},
            {"close the window", 6, &WorksMonth::CloseWindow},
            {"look at no level for weeks", 2, &WorksMonth::PassWeeks},
            {"go to another machine", 5, &WorksMonth::ChangeMachine},
            {"copy the folder to another machine, and go there", 2, &WorksMonth::CopyFolder},
            {"reinstall", 2, &WorksMonth::Reinstall},
            {"lose the line, or find it", 4, &WorksMonth::ToggleLine},
            {"meet a server that hangs", 2, &WorksMonth::HangServer},
            {"fill the disk, or clear it", 2, &WorksMonth::ToggleDisk},
            {"the operator keeps a backup", 2, &WorksMonth::BackUpServer},
            {"the server is put back to that", 2, &WorksMonth::RestoreServer},
        };
        std::vector<Choice> possible;
        std::ranges::copy_if(kChoices, std::back_inserter(possible),
                             [](const Choice& choice) { return choice.isPossible(); });
        const Choice& choice = Draw(chance_, possible);
        story_ += fmt::format("{} machine {}, {}{}{}{}: {}\n", ++steps, machine_ + 1, NameOf(Now().player),
                              isOnline_ ? "" : " (offline)", isDiskFull_ ? " (disk full)" : "",
                              IsEditing() ? fmt::format(" in {}", fmt::join(Built(), ",")) : "", choice.name);
        (this->*choice.play)();
        if (chance_.Range(0, 4) == 0) return;  // and on at once
        Pass(20);
        Check();
    }

    const std::string& Story() const { return story_; }
    int steps = 0;

private:
    static constexpr int kMachines = 2;
    static constexpr const char *kPeople[] = {"anna", "bert"}, *kClosed = "were building when the window closed";

    Home& Now() { return homes_[machine_]; }
    const Parse::BackendProcess& ServerNow() const { return *servers_[0]; }
    std::string NameOf(const std::string& player) const {
        const auto known = std::ranges::find(ids_, player, [](const auto& one) { return one.second; });
        return known == ids_.end() ? "nobody" : known->first;
    }
    Path FolderOf(int machine) const { return Files::In(folder_, std::to_string(machine)); }

    // ---- The machines

    void Start() {
        StartMachine(FolderOf(machine_), true);
        agrees = [this](const std::string& button) { return Agrees(button); };
        network_ = Web::Answer([this](const WebRequest& request) -> std::optional<WebReply> {
            if (isOnline_) return MonthPictures::Answer(request);
            if (isLooking_ || !HeaderOf(request.headers, "X-Looks").empty()) return {};
            return WebReply{.end = WebEnd::NoAnswer, .status = 0, .error = "The line is broken"};
        });
        const Parse::Server& server = ServerNow().server;
        ConnectTo(server.url, server.id, server.key);
        Settle();
    }
    void Stop() {
        Application::Stop();
        network_.End();
        agrees = {};
        Loop::SetDeterministic(false);
    }
    // Whoever closes the window in the middle of their work finds it again.
    void NoteOpenWork() {
        if (IsEditing() && Editor().IsDirty() && !isDiskFull_) Now().saved.push_back({Now().player, Built(), kClosed});
    }

    void Frame() {
        for (PopupDialog* popup : Find::All<PopupDialog>())
            if (const auto field = popup->IsWired() ? popup->Root()->Find<doc::TextField>() : nullptr;
                field && field->Value().empty())
                field->Set(fmt::format("Level {}", ++names_));
        PassFrame();
        for (LoginMenu* menu : Find::All<LoginMenu>()) menu->Close();
    }
    void Pass(int frames) {
        while (frames-- > 0) Frame();
    }
    void Settle() {
        Frame();
        for (int frame = 0;
             !GameModeMachine::Instance() || GameModeMachine::loading || GameModeMachine::Instance()->ChangingMode();
             frame++) {
            if (frame > 100'000) throw std::runtime_error("The mode never changes");
            Frame();
        }
        Pass(20);
    }
    template <class T> T Await(Task<T> task) {
        std::optional<T> result;
        const Task<> keeping = KeepResult(std::move(task), &result);
        for (int frame = 0; !keeping.Done(); frame++) {
            if (frame > 100'000) throw std::runtime_error("It takes for ever");
            Frame();
        }
        return std::move(result).value();
    }

    // ---- The editor

    static SceneEditorSaveDataHelper& Editor() { return *SceneEditorSaveDataHelper::Instance(); }
    static bool IsEditing() { return SceneEditorSaveDataHelper::Instance() && RuntimeSceneEditor::IsRunning(); }
    static bool IsDriving() { return RuntimeEditorPlayMode::IsPlayModeActive(); }
    static bool MayEdit() { return IsEditing() && !IsDriving(); }
    static bool MayUpload() { return MayEdit() && Ownership::IsSignedIn(); }
    // Objects and scripts are named "thing1", "thing2" and so on. During a test drive, both stay as they are in the scene.
    static ThingWords In(const SceneEditData& level) { return ThingsIn(ToJson(level)); }
    static ThingWords Built() { return In({SavedEntityCollection::CreateDataFromSceneObjects()}); }

    bool Agrees(const std::string& button) {
        isAsked_ = true;
        if (pressesEnter_) return true;
        const bool agrees = chance_.Range(0, 2) == 0;
        story_ += fmt::format("    {}: {}\n", button, agrees ? "yes" : "no");
        if (!agrees && InCapitals(button) == "KEEP BOTH") uploads_.NoteReplaced();
        // Whoever turns unsaved work down for good doesn't miss it.
        if (!agrees && InCapitals(button) == "RECOVER UNSAVED CHANGES")
            std::erase_if(Now().saved, [](const Saved& saved) { return saved.how == kClosed; });
        return agrees;
    }

    // The player, and the id by which their account knows the level that is open.
    std::pair<std::string, std::string> IdOfOpen() {
        const PublishedLevel& draft = *Editor().DraftLevel();
        return {Now().player, draft.Id().empty() ? draft.ownId : draft["ownId"].Text()};
    }
    void Open(LevelPtr level) {
        if (!level) return;
        LeaveDrive();
        isAsked_ = false;
        const bool isAnswered = isOnline_ && !IsHanging();
        SceneEditorSaveDataHelper::LoadLevel(std::move(level));
        Settle();
        if (!IsEditing() || isAsked_ || isDiskFull_) return;
        const auto id = IdOfOpen();
        if (const auto named = newNames_.find(id); named != newNames_.end() && isAnswered && Ownership::IsSignedIn())
            Need(Editor().DraftLevel()->Name() == named->second,
                 fmt::format("the level is called {}, and not {}", named->second, Editor().DraftLevel()->Name()));
        const auto last = lastSaved_.find(id);
        if (last == lastSaved_.end()) return;
        const bool isHere = last->second.machines.contains(machine_);
        if (isHere || (last->second.isInAccount && isAnswered && Ownership::IsSignedIn()))
            Need(Built() == last->second.things, fmt::format("the level is as it was saved last, {}, and not {}",
                                                             fmt::join(last->second.things, ","), fmt::join(Built(), ",")));
    }
    void Begin() {
        const auto all = LocalLevels::Templates();
        Open(all[std::size_t(chance_.Range(0, int(all.size())))]);
        Build();
    }
    void OpenHere() {
        const auto all = LocalLevels::All();
        Open(all[std::size_t(chance_.Range(0, int(all.size())))]);
        Build();
    }
    void OpenOnline() {
        const auto listed = Await(std::make_shared<AllLevelQuery>()->Q({}, 100));
        if (!listed.Success() || listed.Value().data.empty()) return;
        const auto& all = listed.Value().data;
        Open(std::dynamic_pointer_cast<PublishedLevel>(all[std::size_t(chance_.Range(0, int(all.size())))]));
        Build();
    }
    void LeaveEditor() {
        if (!IsEditing()) return;
        LeaveDrive();
        GameModeMachine::Instance()->SetMode(std::make_shared<GameModeMainMenu>());
        Settle();
        if (isDiskFull_) return;
        const bool hasLine = isOnline_ && Ownership::IsSignedIn();
        Now().pictures.Check(Billboards(), hasLine);
        if (!hasLine) return;
        // Whoever stays in the main menu for some seconds finds all that they have saved on any machine.
        Pass(300);
        Await(Ended(LevelCopies::Compare()));
        Await(Ended(KeptUploads::SendLost()));
        for (const Saved& saved : Now().saved)
            if (saved.player == Now().player && saved.how != kClosed) inAccount_[saved.player].push_back(saved);
        for (auto& [level, last] : lastSaved_)
            last.isInAccount |= level.first == Now().player && last.machines.contains(machine_);
    }

    std::set<std::string> Billboards() {  // of all levels that the player has here
        std::set<std::string> pictures;
        for (const LevelPtr& level : LocalLevels::All()) {
            if (!LocalLevels::IsTheirs(*level)) continue;
            const SceneEditData content = Await(DeserializeLevel(Await(FetchLevelBytes(level, false)).Value()));
            for (const std::string& id : LevelPictures::In(content.sceneEntityData)) pictures.insert(CacheKeys::AiTex(id));
        }
        return pictures;
    }

    // The game names the levels that aren't in the account yet. If it names none, all must be there.
    void Exit() {
        if (IsEditing()) {
            LeaveDrive();
            GameModeMachine::Instance()->SetMode(std::make_shared<GameModeMainMenu>());
            Settle();
        }
        if (Ownership::IsSignedIn() && !isDiskFull_ && LevelCopies::NotInAccount().empty())
            for (const Saved& saved : Now().saved)
                if (saved.player == Now().player && saved.how != kClosed && !saved.isUpload)
                    inAccount_[saved.player].push_back(saved);
        CloseWindow();
    }

    void TakeOverLevels() {
        if (isDiskFull_) return;
        for (int i = 0; i < 12; i++) {
            auto crate = std::make_shared<PropEntityRestorationData>();
            crate->assetProxy = AssetProxy::FromResourcePath("Props/Obstacles/cone");
            crate->objectName = fmt::format("thing{}", ++names_);
            SceneEditData content;
            SavedEntity& billboard = content.sceneEntityData.entities.emplace_back();
            billboard.data = std::move(crate);
            billboard.propertyMaps = {{"ai_texture", {{"eventObjectId", std::to_string(names_)}}}};
            MonthPictures::Paint(CacheKeys::AiTex(std::to_string(names_)));
            const auto level = std::make_shared<PublishedLevel>();
            level->SetName(fmt::format("Level {}", ++names_));
            LocalLevels::Save(*level, content.ToBytes());
            Now().saved.push_back({Now().player, In(content), "had from an older game"});
        }
    }

    void NameReplay() {
        if (isDiskFull_) return;
        const std::string id = fmt::format("run{}", ++names_);
        const auto drive = [](const std::string& run) {
            Need(ReplayLibrary::Store(SampleRecording(20, run), {}).Success(), "a run is stored");
        };
        drive(id);
        ReplayLibrary::Rename(*ReplayLibrary::Find(id), "My best jump ever");
        Now().namedReplays.emplace_back(Now().player, id);
        for (std::size_t i = 0; i <= ReplayLibrary::RecentLimit; i++) drive(fmt::format("run{}", ++names_));
    }

    void Build() {
        if (!IsEditing() || IsDriving()) return;
        SceneObject& crate =
            SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath("Props/Obstacles/cone"), nullptr);
        crate.SetName(fmt::format("thing{}", ++names_));
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*crate.Get<RuntimeEditableEntity>()));
        Pass(2);
    }
    void Save() { Build(), SaveAsItIs(); }
    void SaveAsItIs() {
        bool isSaved = false;
        const Subscription saving = Editor().onSaved.Add([&] { isSaved = true; });
        Editor().OnSaveButtonPressed();
        Pass(60);
        if (isSaved) Note("saved");
    }
    void SaveDraft() { Upload(false); }
    void Publish() { Upload(true); }
    void Upload(bool publish) {
        Build();
        const Ref<ParseSaveMenu> form = OpenForm();
        if (!form) return;
        const auto name = form->Root()->Find<doc::TextField>("level-name");
        const bool isRenamed = !name->Value().empty() && chance_.Range(0, 3) == 0;
        if (isRenamed || name->Value().empty()) name->Set(fmt::format("Level {}", ++names_));
        form->Root()->Find<doc::TextField>("revision-note")->Set(fmt::format("Note {}", ++names_));
        form->Root()->Find<doc::Button>(publish ? "publish" : "save-draft")->clicked.Raise();
        for (int frame = 0; frame < 3000 && form && !form->IsClosing(); frame++) Frame();
        const bool isSaved = !form || form->IsClosing();
        if (form) form->Close();
        Pass(30);
        if (!isSaved) return;
        Note(publish ? "published" : "saved as a draft", true);
        if (isRenamed || newNames_.contains(IdOfOpen())) newNames_[IdOfOpen()] = Editor().DraftLevel()->Name();
    }
    void Note(std::string how, bool isNoted = false) {
        story_ += fmt::format("    {}: {}\n", how, fmt::join(Built(), ","));
        const Saved saved{Now().player, Built(), std::move(how), isNoted};
        Now().saved.push_back(saved);
        if (isNoted) inAccount_[Now().player].push_back(saved);
        const std::set<int> machines = isDiskFull_ ? std::set<int>() : std::set{machine_};
        lastSaved_.insert_or_assign(IdOfOpen(), LastSaved{Built(), machines, isNoted});
    }
    void Drive() {
        if (!IsEditing()) return;
        if (IsDriving()) return LeaveDrive();
        Editor().LocalAutosave();
        RuntimeEditorPlayMode::EnterPlayMode();
        Pass(10);
    }
    void WriteScript() {
        auto* const scripts = Find::First<ScriptedModeData>(Inactive::Include);
        ScriptEntry script;
        script.name = fmt::format("thing{}", ++names_);
        scripts->AddEntry(true, std::move(script));
        Pass(2);
    }

    ParseSaveMenu* OpenForm() {
        Editor().OnPublishButtonPressed();
        for (int frame = 0; frame < 600 && !Find::First<ParseSaveMenu>(); frame++) Frame();
        Pass(20);
        return Find::First<ParseSaveMenu>();
    }
    void Revert() {
        const Ref<ParseSaveMenu> form = OpenForm();
        if (!form) return;
        form->Root()->Find<doc::Button>("revert")->clicked.Raise();
        Pass(60);
        if (const Ref<RevisionsDialog> revisions = Find::First<RevisionsDialog>()) {
            const auto all = revisions->Root()->Find("entries")->Children();
            if (!all.empty())
                dynamic_cast<doc::Button&>(*all[std::size_t(chance_.Range(0, int(all.size())))]).clicked.Raise();
            revisions->Root()->Find<doc::Button>("apply-revision")->clicked.Raise();
            Pass(60);
            if (revisions) revisions->Close();
        }
        Pass(30);
        if (form) form->Close();
        story_ += fmt::format("    is back at: {}\n", fmt::join(Built(), ","));
    }
    void LeaveDrive() {
        if (IsDriving()) RuntimeEditorPlayMode::ExitPlayMode();
        Pass(5);
    }

    // ---- Leagues, game modes and packs

    void WorkOnLeague() {
        if (!isDiskFull_) Take(uploads_.WorkOnLeague(), "saved as a league");
    }
    void WriteMode() { uploads_.WriteMode(); }
    void UploadMode() { Take(uploads_.UploadMode(), "uploaded as a game mode"); }
    void UploadModeAndLeave() { UploadMode(), LeaveEditor(); }
    void ExportPack() { Take(uploads_.ExportPack(), "exported"); }
    void ChangePack() { Take(uploads_.ChangePack(), "renamed"); }
    void Take(const MonthsUploads::Changed& change, const char* how) {
        if (!change) return;
        const std::string player = Now().player;
        const auto isGivenUp = [&](const Saved& saved) {
            return saved.isUpload && saved.player == player && saved.things.contains(change->given) &&
                   !std::ranges::includes(change->things, saved.things);
        };
        for (Home& home : homes_) std::erase_if(home.saved, isGivenUp);
        std::erase_if(inAccount_[player], isGivenUp);
        story_ += fmt::format("    {}: {}{}\n", change->isOnlyOpen ? "open" : how, fmt::join(change->things, ","),
                              change->given.empty() ? "" : ", in place of " + change->given);
        if (change->things.empty()) return;
        const Saved saved{player, change->things, change->isOnlyOpen ? kClosed : how, !change->isOnlyOpen, true};
        if (change->isKeptHere) Now().saved.push_back(saved);
        if (!change->isOnlyOpen) inAccount_[player].push_back(saved);
    }

    // ---- Deleting

    // A level and all that it has ever been.
    void GiveUp(const ThingWords& things, bool isForAll) {
        const std::string player = Now().player;
        const auto isGivenUp = [&](const Saved& saved) {
            return saved.player == player && !saved.isUpload && (isForAll || !saved.isNoted) &&
                   std::ranges::any_of(saved.things, [&](const std::string& thing) { return things.contains(thing); });
        };
        for (Home& home : homes_) std::erase_if(home.saved, isGivenUp);
        std::erase_if(inAccount_[player], isGivenUp);
        std::erase_if(lastSaved_, [&](const auto& level) {
            return std::ranges::any_of(level.second.things, [&](const std::string& one) { return things.contains(one); });
        });
    }
    void DeleteHere() {
        std::vector<LevelPtr> all = LocalLevels::All();
        std::erase_if(all, [](const LevelPtr& level) { return !LocalLevels::IsTheirs(*level); });
        if (all.empty() || isDiskFull_) return;
        const LevelPtr level = all[std::size_t(chance_.Range(0, int(all.size())))];
        GiveUp(In(SceneEditData::FromBytes(Await(FetchLevelBytes(level, false)).Value())), false);
        LevelAutosave::Discard(*level);
        LocalLevels::Delete(*level);
    }
    void DeleteOnline() {
        const auto listed = Await(std::make_shared<AllLevelQuery>()->Q({}, 100));
        if (!listed.Success() || listed.Value().data.empty()) return;
        const auto& all = listed.Value().data;
        const auto level = std::dynamic_pointer_cast<PublishedLevel>(all[std::size_t(chance_.Range(0, int(all.size())))]);
        const auto bytes = Await(FetchLevelBytes(level, false));
        if (!bytes.Success() || !Await(level->Delete({})).Success()) return;
        GiveUp(In(SceneEditData::FromBytes(bytes.Value())), true);
    }

    // ---- What else people do

    void SignIn() {
        if (!isOnline_ || isDiskFull_) return;
        const std::string person = kPeople[chance_.Range(0, int(std::size(kPeople)))], name = person + std::to_string(seed_);
        Need(Await(SignsIn(name, !ids_.contains(person))), person + " signs in");
        const std::string id = ParseAccountAPI::User()->Id();
        ids_[person] = id;
        Home& home = Now();
        std::erase(home.earlier, id);
        if (home.player != id && home.player != Ownership::kMachine) home.earlier.push_back(home.player);
        home.player = id;
        Settle();
    }
    void SignOut() {
        if (Now().player == Ownership::kMachine || isDiskFull_) return;
        Need(Await(ParseAccountAPI::LogoutAsync()).Success(), "they sign out");
        Home& home = Now();
        home.player = home.earlier.empty() ? Ownership::kMachine : home.earlier.back();
        if (!home.earlier.empty()) home.earlier.pop_back();
        Settle();
    }

    void CloseWindow() { NoteOpenWork(), Stop(), ClearDisk(), Start(); }
    void PassWeeks() {
        NoteOpenWork(), Stop(), ClearDisk();
        MonthPictures::PassWeeks(FolderOf(machine_));
        Start();
    }
    void ChangeMachine() { NoteOpenWork(), Stop(), ClearDisk(), machine_ = 1 - machine_, Start(); }
    void CopyFolder() {
        NoteOpenWork();
        Stop();
        ClearDisk();
        const int to = 1 - machine_;
        Duplicate(FolderOf(machine_), FolderOf(to));
        homes_[to] = Now();
        for (auto& [level, last] : lastSaved_)
            last.machines.contains(machine_) ? void(last.machines.insert(to)) : void(last.machines.erase(to));
        machine_ = to;
        Start();
    }
    void Reinstall() {
        Stop();
        ClearDisk();
        fs::remove_all(FolderOf(machine_));
        for (auto& [level, last] : lastSaved_) last.machines.erase(machine_);
        Now() = {};
        Start();
    }

    void ToggleLine() { isOnline_ = !isOnline_; }
    void HangServer() { Hang(ServerNow()); }
    // The window is closed meanwhile, since a game that meets another state under its feet is asked to log in again.
    void BackUpServer() {
        NoteOpenWork(), Stop(), ClearDisk(), Wake();
        servers_[0]->Restart([this] { Duplicate(ServerNow().folder, BackupFolder()); });
        backedUp_ = ids_;
        Start();
    }
    void RestoreServer() {
        if (backedUp_.empty() || backedUp_ != ids_) return;  // nobody may have registered since
        NoteOpenWork(), Stop(), ClearDisk(), Wake();
        servers_[0]->Restart([this] { Duplicate(BackupFolder(), ServerNow().folder); });
        sessions_.clear(), inAccount_.clear(), newNames_.clear();
        for (auto& [level, last] : lastSaved_) last.isInAccount = false;
        Start();
    }
    Path BackupFolder() const { return folder_ / "server"; }
    static void Duplicate(const Path& from, const Path& to) {
        fs::remove_all(to);
        // The server's database belongs to a user of its own.
        Need(std::system(fmt::format("cp -a '{}' '{}'", from.string(), to.string()).c_str()) == 0, "a folder is copied");
    }

    // Nothing can be written any more. What lies there can be read.
    void ToggleDisk() { isDiskFull_ ? ClearDisk() : FillDisk(); }
    void FillDisk() { isDiskFull_ = true, LimitFiles(0); }
    void ClearDisk() { isDiskFull_ = false, LimitFiles(RLIM_INFINITY); }
    static void LimitFiles(rlim_t longest) {
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit limit{};
        getrlimit(RLIMIT_FSIZE, &limit);
        limit.rlim_cur = longest;
        setrlimit(RLIMIT_FSIZE, &limit);
    }

    // ---- Checking that nothing is lost

    struct Copy {
        std::string where;
        std::vector<std::string> makers;
        ThingWords things;
        std::string digest;
    };

    // All that lies on this machine, saved or not.
    std::vector<Copy> CopiesHere() const {
        std::vector<Copy> copies;
        const Path own = FolderOf(machine_);
        for (const auto& file :
             fs::directory_iterator(LocalLevels::Folder(), fs::directory_options::skip_permission_denied)) {
            if (file.path().extension() != ".bytes") continue;
            const Bytes bytes = Files::Read(file.path()).value();
            const auto info =
                nlohmann::json::parse(AsText(Files::Read(Path(file.path()).replace_extension(".json")).value()));
            copies.push_back({file.path().stem(), info.value("makers", std::vector<std::string>()),
                              In(SceneEditData::FromBytes(bytes)), Sha256(bytes)});
        }
        for (const std::string& key : FileCache::KeysFrom("levelDraft_")) {
            const auto by = key.find("_by_");
            const std::string maker = key.substr(by + 4, key.find('_', by + 4) - by - 4);
            if (const auto bytes = FileCache::Get(CacheTier::Persistent, key, 0).ReadBytes())
                copies.push_back({key, {maker}, In(SceneEditData::FromBytes(*bytes)), ""});
        }
        for (const std::string& key : FileCache::KeysFrom("leagueDraft_"))
            if (const auto bytes = FileCache::Get(CacheTier::Persistent, key, 0).ReadBytes())
                copies.push_back({key, {key.substr(12, key.find('_', 12) - 12)}, ThingsIn(AsText(*bytes)), ""});
        std::error_code none;
        for (const auto& file : fs::recursive_directory_iterator(own / "Uploads", none))
            if (const auto bytes = file.is_regular_file() ? Files::Read(file.path()) : std::nullopt)
                copies.push_back({file.path(), {file.path().parent_path().filename()}, ThingsIn(AsText(*bytes)), ""});
        return copies;
    }

    void Check() {
        Wake();
        uploaded_.clear();
        const struct Room {  // the test itself needs some
            explicit Room(bool isFull) : isFull(isFull) { LimitFiles(RLIM_INFINITY); }
            ~Room() { LimitFiles(isFull ? 0 : RLIM_INFINITY); }
            const bool isFull;
        } room(isDiskFull_);
        Home& home = Now();
        Need(Ownership::Player() == home.player, NameOf(home.player) + " plays, and not " + NameOf(Ownership::Player()));
        std::error_code none;
        if (!fs::exists(LocalLevels::Folder(), none)) fs::create_directories(LocalLevels::Folder(), none);
        for (const auto& [player, replay] : home.namedReplays)
            Need(player != home.player || ReplayLibrary::Contains(replay), "a replay that was named stays: " + replay);
        const std::vector<Copy> copies = CopiesHere();
        for (const Saved& saved : home.saved) {
            const bool isHere = std::ranges::any_of(copies, [&](const Copy& copy) {
                const bool isTheirs = std::ranges::count(copy.makers, saved.player) > 0;
                // Whoever signs in while a level is open finds its unsaved changes as those of the machine.
                // An open league stays with whoever began it.
                const bool isOffered =
                    saved.how == kClosed && (saved.isUpload || std::ranges::count(copy.makers, Ownership::kMachine) > 0);
                return (isTheirs || isOffered) && std::ranges::includes(copy.things, saved.things);
            });
            Need(isHere || IsInAccount(saved),
                 fmt::format("{} finds what they {}: {}", NameOf(saved.player), saved.how, fmt::join(saved.things, ",")));
        }
        for (const auto& [player, all] : inAccount_)
            for (const Saved& saved : all)
                Need(IsInAccount(saved), fmt::format("{} finds what they {} in the account: {}", NameOf(player), saved.how,
                                                     fmt::join(saved.things, ",")));
    }

    Parse::Data Ask(std::string path, std::string session, Parse::Map parameters) {
        return Await(AskElsewhere(ServerNow().server, std::move(path), std::move(session), std::move(parameters)))["result"];
    }
    const std::string& SessionOf(const std::string& player) {
        std::string& session = sessions_[player];
        if (session.empty())
            session = Ask("functions/LogInAsyncCaseInsensitive", "",
                          {{"emailOrUsername", NameOf(player) + std::to_string(seed_)}, {"password", "hunter2"}})
                          .Text();
        return session;
    }
    // The player's leagues, game modes and packs, as the account has them.
    const std::vector<ThingWords>& UploadsOf(const std::string& player) {
        const auto [known, isNew] = uploaded_.try_emplace(player);
        if (!isNew) return known->second;
        const std::string session = SessionOf(player);
        const Parse::Data all = Ask("functions/ListUploads", session, {});
        for (const Parse::Data& one : all["SaveLevelGroup"].List()) {
            const auto league = Ask("functions/GetLevelGroup_v3", session, {{"levelGroupId", one["id"]}, {"forEdit", true}});
            known->second.push_back(ThingsIn(league["displayName"].Text() + league["description"].Text()));
        }
        for (const Parse::Data& one : all["SaveCommunityGameMode"].List()) {
            const auto mode =
                Ask("functions/GetCommunityGameMode", session, {{"objectId", one["id"]}}).As<CommunityGameMode>();
            known->second.push_back(ThingsIn(mode->Name() + mode->Source()));
        }
        const Parse::Data packs =
            Ask("functions/GetOwnedCommunityLevelProps", session, {{"returnCount", 100}, {"search", ""}});
        for (const Parse::Data& one : packs["props"].List())
            known->second.push_back(ThingsIn(one.As<CommunityLevelProp>()->Name()));
        return known->second;
    }
    bool IsInAccount(const Saved& saved) {
        if (saved.player == Ownership::kMachine) return false;
        if (saved.isUpload)
            return std::ranges::any_of(UploadsOf(saved.player), [&](const ThingWords& things) {
                return std::ranges::includes(things, saved.things);
            });
        isLooking_ = true;
        const std::string session = SessionOf(saved.player);
        bool found = false;
        const auto levels = Ask("functions/GetLevels_v7", session, LevelsOfPlayer());
        for (const Parse::Data& level : levels["levels"].List()) {
            const auto record = level.As<PublishedLevel>();
            const Parse::Data revisions =
                Ask("functions/GetRevisions", session,
                    {{"level", record->Id()}, {"publishedOnly", false}, {"limit", 100}, {"levelEditorVersion", 8}});
            // What was saved without a note is in no list.
            std::vector<Parse::Data> all = revisions.List();
            all.push_back(Ask("functions/GetLevelCopy", session, {{"level", record->Id()}, {"ownId", ""}})["revision"]);
            for (const Parse::Data& one : all) {
                const auto revision = one.As<Revision>();
                if (!revision) continue;
                auto& things = revisions_[saved.player];
                if (!things.contains(revision->Id())) {
                    LevelData data = Await(revision->ReadData()).Value();
                    FileEntry file;
                    Need(data.reader.Next(file), "a revision can be read");
                    things[revision->Id()] = In(SceneEditData::FromBytes(file.stream));
                }
                found |= std::ranges::includes(things[revision->Id()], saved.things);
            }
        }
        isLooking_ = false;
        if (!found)
            story_ +=
                fmt::format("    in the account of {}: {} levels\n", NameOf(saved.player), levels["levels"].List().size());
        return found;
    }
    static Parse::Map LevelsOfPlayer() {
        return {{"returnCount", 100},
                {"sortColumnName", "updatedAt"},
                {"filterOwner", true},
                {"gameModes", std::vector<Parse::Data>(5, "any")},
                {"scriptFilter", "any"}};
    }

    Random chance_;
    MonthsUploads uploads_{{.chance = chance_,
                            .newThing = [this] { return fmt::format("thing{}", ++names_); },
                            .pass = [this](int frames) { Pass(frames); }}};
    const Servers& servers_;
    const Path folder_;
    const int seed_;
    const bool pressesEnter_;
    std::string story_;

    Subscription network_;

    int machine_ = 0, names_ = 0;
    bool isOnline_ = true, isDiskFull_ = false, isLooking_ = false, isAsked_ = false;
    Home homes_[kMachines];
    struct LastSaved {
        ThingWords things;
        std::set<int> machines;  // that have it in their folder
        bool isInAccount = false;
    };
    std::map<std::pair<std::string, std::string>, LastSaved> lastSaved_;  // by the account's id, and the level's own
    // By the same: the names that levels have got since they were begun, and that the account knows.
    std::map<std::pair<std::string, std::string>, std::string> newNames_;
    std::map<std::string, std::string> backedUp_;          // the accounts that were there when the server was copied
    std::map<std::string, std::string> ids_;               // the accounts' ids by the players' names
    std::map<std::string, std::string> sessions_;          // by the account's id: with which the test looks at levels
    std::map<std::string, std::vector<Saved>> inAccount_;  // by the account's id
    std::map<std::string, std::map<std::string, ThingWords>> revisions_;  // by the account's id, then by the revision's
    std::map<std::string, std::vector<ThingWords>> uploaded_;             // by the account's id, as of this check
};

TEST(RealWorksMonth, WhatTheGameHasCalledSavedStaysWithItsMaker) {
    const Logged expected;  // of broken lines and full disks
    PlayMonths<WorksMonth>({.count = 4, .steps = 50, .servers = 1});
}

}  // namespace
