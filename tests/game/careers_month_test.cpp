// Simulates players for a month, in random order: they register, visit each other, copy and restore folders, reinstall the
// game, lose the connection and close the window. In half of the months they answer each question with Enter. The game saves
// only by itself. After each step, the test looks from outside with nothing but the account: every career that its player
// has seen in the main menu for ten seconds, while the server was there, must still be available, or one that continues it.
// tests/README.md says how to play new months.
#include <fmt/format.h>

#include <csignal>
#include <map>

#include "engine/assets/files.h"
#include "engine/core/random.h"
#include "engine/net/web.h"
#include "engine/scene/find.h"
#include "game/data/livery/livery_restore.h"
#include "game/data/livery/truck_rewards.h"
#include "game/data/records/database_assets.h"
#include "game/data/store/careers.h"
#include "game/data/store/cloud_archive.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/data/store/trucks.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/online/backend/account_platform.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/panels/login_menu.h"
#include "game/online/backend/registration.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/engine_test.h"
#include "tests/game/month_pictures.h"
#include "tests/game/month_shared.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;
using namespace game::Database;
namespace fs = std::filesystem;

namespace {

// The content of a game's folder, as far as its players know it. When the folder is copied, this is copied, too.
struct Home {
    std::string player = Ownership::kMachine;
    std::vector<std::string> earlier = {};         // players who have played before, and haven't signed out
    std::map<std::string, CareerFacts> left = {};  // by player: the state of the career when they last left
    std::vector<CareerFacts> machines = {};        // careers that were played without an account
    MonthPictures pictures = {};
};

class CareersMonth {
public:
    CareersMonth(int seed, const Servers& servers, Path folder)
        : chance_(seed), servers_(servers), folder_(std::move(folder)), seed_(seed), pressesEnter_(seed % 2 == 0) {
        agrees = [this](const std::string& button) { return Agrees(button); };
        Start();
        SetUnlockedTruck(5), SaveProfile();
        Settle();
    }
    ~CareersMonth() {
        Stop();
        Wake();
        agrees = {};
    }

    void Step() {
        struct Choice {
            const char* name;
            int weight;
            void (CareersMonth::*play)();
        };
        static constexpr Choice kChoices[] = {
            {"win cash", 12, &CareersMonth::Win},
            {"buy a truck", 6, &CareersMonth::Buy},
            {"have its tyres painted", 4, &CareersMonth::PaintTyres},
            {"play for weeks", 1, &CareersMonth::PlayForWeeks},
            {"save now", 3, &CareersMonth::SaveNow},
            {"sign in", 14, &CareersMonth::SignIn},
            {"sign out", 8, &CareersMonth::SignOut},
            {"sign out, and go on with a copy", 3, &CareersMonth::SignOutWithCopy},
            {"load a saved game", 4, &CareersMonth::Load},
            {"delete a saved game", 3, &CareersMonth::DeleteSave},
            {"close the window", 6, &CareersMonth::CloseWindow},
            {"drive other trucks for weeks", 4, &CareersMonth::PassWeeks},
            {"go to another machine", 8, &CareersMonth::ChangeMachine},
            {"copy the folder to another machine, and go there", 4, &CareersMonth::CopyFolder},
            {"keep a copy of the folder", 3, &CareersMonth::BackUp},
            {"restore the folder", 3, &CareersMonth::Restore},
            {"reinstall", 4, &CareersMonth::Reinstall},
            {"lose the line, or find it", 6, &CareersMonth::ToggleLine},
            {"be signed out from elsewhere", 3, &CareersMonth::EndSession},
            {"meet a server that hangs", 2, &CareersMonth::HangServer},
            {"go to a friend's server, or come back", 3, &CareersMonth::ChangeServer},
        };
        const Choice& choice = Draw(chance_, kChoices);
        const bool isHurried = chance_.Range(0, 4) == 0;
        story_ +=
            fmt::format("{} machine {} at server {}, {}{}, ${}: {}{}\n", ++steps, machine_ + 1, server_ + 1,
                        NameOf(Now().player), isOnline_ ? ParseAccountAPI::User() ? "" : " (no session)" : " (offline)",
                        profile->cash(), choice.name, isHurried ? ", and on at once" : "");
        (this->*choice.play)();
        if (isHurried) return;
        Settle();
        Check();
    }

    const std::string& Story() const { return story_; }
    int steps = 0;

private:
    static constexpr int kMachines = 3;
    static constexpr const char* kPeople[] = {"anna", "bert", "carl"};

    Home& Now() { return homes_[machine_]; }
    const Parse::BackendProcess& ServerNow() const { return *servers_[std::size_t(server_)]; }
    std::string NameOf(const std::string& player) const {
        const auto known = std::ranges::find(ids_, player, [](const auto& one) { return one.second; });
        return known == ids_.end() ? "nobody" : known->first;
    }
    Path FolderOf(int machine) const { return Files::In(folder_, std::to_string(machine)); }
    static std::string Told(const CareerFacts& career) {
        return fmt::format("${} and {} trucks, {}", career.cash, career.trucks, career.state);
    }

    // ---- The machines

    void Start() {
        StartMachine(FolderOf(machine_));
        network_ = Web::Answer([this](const WebRequest& request) -> std::optional<WebReply> {
            if (isOnline_) return MonthPictures::Answer(request);
            if (!HeaderOf(request.headers, "X-Looks").empty()) return {};
            return WebReply{.end = WebEnd::NoAnswer, .status = 0, .error = "The line is broken"};
        });
        NativePlatform::ofGame = &platform_;
        CloudSaveController::mayAutoSave = [](bool) { return true; };  // saving is always allowed, as in the main menu
        const Task<> opening = OpenAsync();
        while (!opening.Done()) Frame();
        const Parse::Server& server = ServerNow().server;
        ConnectTo(server.url, server.id, server.key);
        Follow(true);  // as when the main menu opens
    }
    void Stop() {
        Application::Stop();
        network_.End();
        NativePlatform::ofGame = nullptr;
        CloudSaveController::mayAutoSave = {};
        Loop::SetDeterministic(false);
    }
    static void Frame() {
        PassFrame();
        for (LoginMenu* menu : Find::All<LoginMenu>()) menu->Close();
    }
    template <class T> static T Await(Task<T> task) {
        std::optional<T> result;
        const Task<> keeping = KeepResult(std::move(task), &result);
        for (int frame = 0; !keeping.Done(); frame++) {
            if (frame > 100'000) throw std::runtime_error("It takes for ever");
            Frame();
        }
        return std::move(result).value();
    }

    // Returns true if another career has opened.
    bool Follow(bool atOnce) {
        stateLeft_.clear();
        const bool isOther = Await(Careers::FollowPlayer(atOnce));
        Need(stateLeft_.empty() || CareerHere()->state != stateLeft_, "whoever chooses the other career gets it");
        return isOther;
    }

    // Opens the main menu, where the player stays for ten seconds.
    void Settle() {
        while (Follow(true)) {
        }
        SendWaitingSaves().Forget();
        CloudSaveController::AutoSaveToCloud();
        while (Follow(false)) CloudSaveController::AutoSaveToCloud();
        ReconcileLiveryTrucksOnStartupAsync().Forget();
        for (int i = 0; i < 600 && (i < 70 || CloudSaveController::Reached() != CloudSaveController::InAccount::Now); i++)
            Frame();
    }

    // ---- What people do

    bool Agrees(const std::string& button) {
        const bool isCareers =
            button == "It's mine" || button == "My account's" || button == "The other one" || button == "The open one";
        const bool agrees = pressesEnter_ || !isCareers || chance_.Range(0, 2) == 0;
        isFreelyChosen_ |= isCareers && !pressesEnter_;
        if (button == (agrees ? "The other one" : "The open one")) stateLeft_ = CareerHere()->state;
        return agrees;
    }

    void Win() { EarnCash(chance_.Range(1, 100'000), "month"); }
    void Buy() {
        const auto& all = DatabaseAssets::AllTrucks;
        SetUnlockedTruck(all[std::size_t(chance_.Range(0, int(all.size())))]->oid);
        SpendCash(chance_.Range(1, 1000), "truck", "truck", "truck");
    }
    void PaintTyres() {
        const std::string id = std::to_string(++pictures_);
        MonthPictures::Paint(CacheKeys::AiKtx2(id));
        SaveTruckReward(5, ToBinary(PropertyMaps{{"ai_tyre", {{"eventObjectId", id}}}}), false);
        Save();
    }
    // Each career has its own tyres, and an older one may come back.
    static std::set<std::string> TyresNow() {
        const auto look = GetTruckReward(5);
        if (!look) return {};
        return {CacheKeys::AiKtx2(FromAuto<PropertyMaps>(look->data)["ai_tyre"]["eventObjectId"].Text())};
    }

    // More often than a copy remembers.
    void PlayForWeeks() {
        constexpr int kWins = 1100;
        for (int i = 0; i < kWins; i++) EarnCash(1, "month"), Careers::NoteState();
    }
    void SaveNow() {
        const bool hasLine = isOnline_ && HasSession() && Careers::IsPlayers();
        const bool isSaved = Await(CloudSaveController::ManualSaveToCloudAsync());
        if (isSaved && hasLine) savedByHand_[Now().player] = CareerHere()->state;
    }

    void SignIn() {
        const std::string person = kPeople[chance_.Range(0, int(std::size(kPeople)))];
        const std::string who = fmt::format("{} of server {}", person, server_ + 1), name = person + std::to_string(seed_);
        const bool isNew = !ids_.contains(who);
        Leave();
        // The game has told the player that the session has ended.
        if (isOnline_ && !HasSession()) ParseAccountAPI::ForceInvalidateCurrentUser();
        const bool isIn = Await(SignsIn(name, isNew));
        Need(isIn || !isOnline_, who + " signs in");
        if (!isIn) return;
        const std::string id = ParseAccountAPI::User()->Id();
        ids_[who] = id;
        Home& home = Now();
        std::erase(home.earlier, id);
        if (home.player != id && home.player != Ownership::kMachine) home.earlier.push_back(home.player);
        home.player = id;
    }
    void SignOut() {
        if (Now().player == Ownership::kMachine) return;
        Leave();
        Need(Await(ParseAccountAPI::LogoutAsync()).Success(), "they sign out");
        Home& home = Now();
        home.player = home.earlier.empty() ? Ownership::kMachine : home.earlier.back();
        if (!home.earlier.empty()) home.earlier.pop_back();
    }
    void SignOutWithCopy() {
        const std::string before = Now().player;
        if (before == Ownership::kMachine || !Now().earlier.empty()) return;
        SignOut();
        Await(Ended(CloudSaveController::GoOnWithCopyOf(before)));
        Now().left.erase(Ownership::kMachine);
    }
    void Load() {
        const auto all = Await(CloudSaveController::ListAsync());
        if (all.empty()) return;
        Await(CloudSaveController::RestoreAsync(all[std::size_t(chance_.Range(0, int(all.size())))]));
        Now().left.erase(Now().player);
    }

    // Deletes a saved game on purpose. Nothing else may be lost by that.
    void DeleteSave() {
        const bool hasLine = isOnline_ && HasSession();
        const auto all = Await(CloudSaveController::ListAsync());
        for (const CloudSaveMetadata& save : all) {
            if (CloudSaveController::IsCareer(save) || !Ownership::IsTheirs(CloudSaveController::OwnerOf(save))) continue;
            if (!save.isLatest || chance_.Range(0, 2)) continue;
            Await(CloudSaveController::DeleteAsync(save.name));
            break;
        }
        std::erase_if(Now().machines, [](const CareerFacts& career) { return !IsHere(career); });
        if (!hasLine) return;
        const std::string player = Now().player;
        std::vector<CareerFacts>& seen = seen_[player];
        seen.clear();
        savedByHand_.erase(player);
        for (const Parse::Data& save :
             Ask(server_, "functions/ListSavedGames", SessionOf(player), {})["result"]["saves"].List())
            if (save["isLatest"] == Parse::Data(true))
                if (const auto career = Fetch(player, save["name"].Text())) Note(seen, *career);
    }

    void CloseWindow() { Stop(), Start(); }
    void PassWeeks() {
        Stop();
        MonthPictures::PassWeeks(FolderOf(machine_));
        Start();
    }
    void ChangeMachine() { Stop(), machine_ = Another(), Start(); }
    int Another() { return (machine_ + chance_.Range(1, kMachines)) % kMachines; }
    void Put(const Path& from, const Path& to) {
        fs::remove_all(to);
        fs::copy(from, to, fs::copy_options::recursive);
    }
    void CopyFolder() {
        Leave();
        Stop();
        const int to = Another();
        Put(FolderOf(machine_), FolderOf(to));
        homes_[to] = Now();
        machine_ = to;
        Start();
    }
    void BackUp() {
        Leave();
        Stop();
        Put(FolderOf(machine_), folder_ / "backup");
        backup_ = Now();
        Start();
    }
    void Restore() {
        if (!backup_) return;
        Stop();
        Put(folder_ / "backup", FolderOf(machine_));
        Now() = *backup_;
        Start();
    }
    void Reinstall() {
        Stop();
        fs::remove_all(FolderOf(machine_));
        Now() = {};
        Start();
    }

    void ToggleLine() { isOnline_ = !isOnline_; }
    void EndSession() {
        if (isOnline_ && ParseAccountAPI::User()) Ask(server_, "logout", ParseAccountAPI::User()->SessionToken(), {});
    }
    void HangServer() { Hang(ServerNow()); }
    void ChangeServer() {  // the other server doesn't know this session
        Stop();
        server_ = 1 - server_;
        Start();
    }

    // ---- Checking that nothing is lost

    void Leave() {
        Careers::NoteState();  // copies of the folder that are made now contain the same state
        if (const auto here = CareerHere(); here && Careers::IsPlayers()) Now().left.insert_or_assign(Now().player, *here);
    }

    void Check() {
        Wake();
        Home& home = Now();
        Need(Ownership::Player() == home.player, NameOf(home.player) + " plays, and not " + NameOf(Ownership::Player()));
        Need(Careers::IsPlayers(), "the open career is that of whoever plays");
        const CareerFacts here = CareerHere().value();
        const auto left = home.left.find(home.player);
        const bool isFreelyChosen = std::exchange(isFreelyChosen_, false);
        if (left != home.left.end() && !isFreelyChosen)
            Need(here.HasGoneOnFrom(left->second),
                 fmt::format("{} has gone on from what they left, {}", Told(here), Told(left->second)));
        home.left.insert_or_assign(home.player, here);
        home.pictures.Check(TyresNow(), isOnline_ && HasSession());
        if (!here.IsPlayed()) return;
        if (home.player == Ownership::kMachine) {
            Note(home.machines, here);
        } else if (isOnline_ && HasSession()) {
            Note(seen_[home.player], here);
        }
        for (const auto& [player, careers] : seen_)
            for (const CareerFacts& career : careers)
                Need(IsInAccount(player, career), fmt::format("{} finds {} in the account", NameOf(player), Told(career)));
        for (const auto& [player, state] : savedByHand_) {
            const Parse::Map listed = Ask(ServerOf(player), "functions/ListSavedGames", SessionOf(player), {});
            const auto isIt = [&](const Parse::Data& save) {
                return save["name"].Text().starts_with("MANUAL") && save["state"].Text() == state;
            };
            Need(std::ranges::any_of(listed["result"]["saves"].List(), isIt),
                 fmt::format("what {} saved by hand stays until they do so again", NameOf(player)));
        }
        for (const CareerFacts& career : home.machines)
            Need(IsHere(career), fmt::format("what was played without an account is here, {}", Told(career)));
    }
    static void Note(std::vector<CareerFacts>& seen, const CareerFacts& career) {
        std::erase_if(seen, [&](const CareerFacts& earlier) { return career.HasGoneOnFrom(earlier); });
        seen.push_back(career);
    }

    Parse::Map Ask(int server, std::string path, std::string session, Parse::Map parameters) const {
        return Await(
            AskElsewhere(servers_[std::size_t(server)]->server, std::move(path), std::move(session), std::move(parameters)));
    }
    // Whether the account is still signed in here. A login from a copy of this folder ends this session.
    bool HasSession() const {
        return Ownership::IsSignedIn() &&
               Ask(server_, "functions/ListSavedGames", ParseAccountAPI::User()->SessionToken(), {})["result"];
    }
    std::string SessionOf(const std::string& player) {
        std::string& session = sessions_[player];
        if (session.empty())
            session = Ask(ServerOf(player), "functions/LogInAsyncCaseInsensitive", "",
                          {{"emailOrUsername", NameOf(player).substr(0, 4) + std::to_string(seed_)},
                           {"password", "hunter2"}})["result"]
                          .Text();
        return session;
    }
    int ServerOf(const std::string& player) const { return NameOf(player).back() - '1'; }
    // Loads a saved game from the server. Empty: it has another name now, because the game has just saved.
    std::optional<CareerFacts> Fetch(const std::string& player, const std::string& name) {
        const Parse::Map loaded = Ask(ServerOf(player), "functions/LoadSavedGame", SessionOf(player), {{"name", name}});
        const auto data = loaded["result"]["data"].To<Bytes>();
        return data ? Await(LookIntoArchive(*data)) : std::nullopt;
    }
    bool IsInAccount(const std::string& player, const CareerFacts& career) {
        for (int tries = 0; tries < 3; tries++) {
            const Parse::Map listed =
                Ask(ServerOf(player), "functions/ListSavedGames", SessionOf(player), {{"state", career.state}});
            const std::vector<Parse::Data> saves = listed["result"]["saves"].List();
            const auto found =
                std::ranges::find_if(saves, [](const Parse::Data& save) { return save["hasGoneOn"] == Parse::Data(true); });
            if (found == saves.end()) return false;
            if (const auto facts = Fetch(player, (*found)["name"].Text()); facts && facts->HasGoneOnFrom(career))
                return true;
        }
        return false;
    }
    static bool IsHere(const CareerFacts& career) {
        const auto hasGoneOn = [&](const std::optional<CareerFacts>& one) { return one && one->HasGoneOnFrom(career); };
        if (hasGoneOn(CareerHere())) return true;
        for (const CareerFacts& waiting : Careers::Waiting())
            if (hasGoneOn(waiting)) return true;
        for (const CloudSaveMetadata& save : Await(NativePlatformNone().GetCloudSaves()))
            if (hasGoneOn(Await(LookIntoArchive(*Await(NativePlatformNone().LoadFromCloud(save.name, {})))))) return true;
        return false;
    }

    Random chance_;
    const Servers& servers_;
    const Path folder_;
    const int seed_;
    const bool pressesEnter_;
    std::string story_;

    NativePlatform platform_{std::make_shared<AccountPlatform>()};
    Subscription network_;

    int machine_ = 0, server_ = 0, pictures_ = 0;
    bool isOnline_ = true, isFreelyChosen_ = false;
    std::string stateLeft_;  // the state of the career that the player has just left for another one
    Home homes_[kMachines];
    std::optional<Home> backup_;
    std::map<std::string, std::string> ids_;  // the accounts' ids by the players' names
    // By the account's id: sessions with which the test looks at saved games.
    std::map<std::string, std::string> sessions_;
    // By the account's id: the latest state of each career that the player has seen.
    std::map<std::string, std::vector<CareerFacts>> seen_;
    std::map<std::string, std::string> savedByHand_;  // by the account's id: the state in which its player has saved last
};

TEST(RealCareersMonth, WhoeverHasAnAccountFindsTheirCareerThere) {
    PlayMonths<CareersMonth>({.count = 2, .steps = 50, .servers = 2});
}

}  // namespace
