#pragma once

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <functional>
#include <iostream>
#include <limits>
#include <memory>
#include <optional>
#include <set>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/assets/files.h"
#include "engine/core/loop.h"
#include "engine/core/random.h"
#include "engine/net/web.h"
#include "engine/scene/find.h"
#include "engine/ui/doc/basics.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/online/worlds/build_world_client.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/engine_test.h"

namespace game {

using Servers = std::vector<std::unique_ptr<engine::Parse::BackendProcess>>;

// ---- Whole months

// Starts the game without a window. All that it keeps lies in `own`, as if that were the machine's disk.
// firstScene: with what a player sees at the start; else the scene is empty.
void StartMachine(const engine::Path& own, bool firstScene = false);

// What each check plays. The same months each time, however busy the machine is: whoever changes something else shouldn't meet
// an old fault by chance.
struct Months {
    int count, steps;  // steps: of each month
    int servers;
};

// Plays the months one after another until something is wrong. GRAVELMAW_MONTH="4711 3600" plays other ones: that of seed 4711,
// and as many more as fit into an hour.
template <class Month> void PlayMonths(const Months& months) {
    using Clock = std::chrono::steady_clock;
    int seed = 1, last = months.count;
    auto end = Clock::time_point::max();
    if (const char* const wanted = std::getenv("GRAVELMAW_MONTH")) {
        double seconds = 0;
        std::istringstream(wanted) >> seed >> seconds;
        last = std::numeric_limits<int>::max();
        end = Clock::now() + std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(seconds));
    }

    const engine::Path folder = engine::Files::In(std::filesystem::temp_directory_path(), fmt::format("month_{}", getpid()));
    Servers servers;
    for (int i = 0; i < months.servers; i++)
        servers.push_back(std::make_unique<engine::Parse::BackendProcess>("tests/game/players_month.js"));
    int steps = 0;
    for (; seed <= last && Clock::now() < end && !testing::Test::HasFailure(); seed++) {
        std::filesystem::remove_all(folder);
        Month month(seed, servers, folder);
        try {
            while (Clock::now() < end && month.steps < months.steps) month.Step(), steps++;
        } catch (const std::exception& error) {
            ADD_FAILURE() << "Step " << month.steps << ": " << error.what() << "\n"
                          << month.Story() << "To play it again: GRAVELMAW_MONTH=\"" << seed << " 600\"";
        }
    }
    std::cout << steps << " steps, the last of seed " << seed - 1 << "\n";
    std::filesystem::remove_all(folder);
}

// ---- How time passes

// Decides whether the player agrees to a question by pressing this button. Empty: the player always agrees
inline std::function<bool(const std::string& button)> agrees;

// One frame, in which the player answers whatever the game asks. It waits for the servers: however busy the machine is, the
// player's patience doesn't end earlier.
void PassFrame();

// The server doesn't answer for half a minute of the game's time, whatever the player does next, or until it is woken.
void Hang(const engine::Parse::BackendProcess&);
void Wake();
bool IsHanging();

template <class T> engine::Task<> KeepResult(engine::Task<T> task, std::optional<T>* result) {
    result->emplace(co_await std::move(task));
}
template <class T> T AwaitInFrames(engine::Task<T> task) {
    std::optional<T> result;
    const engine::Task<> keeping = KeepResult(std::move(task), &result);
    for (int frame = 0; !keeping.Done(); frame++) {
        if (frame > 100'000) throw std::runtime_error("It takes for ever");
        PassFrame();
    }
    return std::move(result).value();
}

inline engine::Task<bool> Ended(engine::Task<> task) {
    co_await std::move(task);
    co_return true;
}

inline void Need(bool isSo, const std::string& what) {
    if (!isSo) throw std::runtime_error("Not so: " + what);
}

// ---- What people do

// Draws one of the choices. The greater its `weight`, the more often it comes.
template <class Choices> const auto& Draw(engine::Random& chance, const Choices& choices) {
    int all = 0;
    for (const auto& choice : choices) all += choice.weight;
    int drawn = chance.Range(0, all);
    auto choice = std::begin(choices);
    while ((drawn -= choice->weight) >= 0) ++choice;
    return *choice;
}

engine::Task<bool> SignsIn(std::string name, bool isNew);  // with the password "hunter2"

// Sends a request as if from another machine. A normal login would end the account's session on this one. Empty: the server
// has refused it.
engine::Task<engine::Parse::Map> AskElsewhere(engine::Parse::Server, std::string path, std::string session,
                                              engine::Parse::Map parameters);

// Things that several players share during a month: worlds, leagues, and runs on each other's levels. Whatever players do
// with their own things, those of others must stay as they are.
class SharedThings {
public:
    explicit SharedThings(engine::Random& chance) : chance_(chance) {}

    // these functions need a connection and a player who is signed in. `user` is that player's number in the test
    void Published(const std::string& level) { levels_.insert(level); }
    void Deleted(const std::string& level) { levels_.erase(level); }
    void Drive();
    void FoundWorld(int user, const std::string& name);
    void EnterWorld(int user);
    void BuildInWorld(int user);
    void ChangeWorld(int user);  // closes or hides the world, or gives it a password
    void FoundLeague(const std::string& name);

    void Check(int user);

private:
    using Bytes = engine::Bytes;
    struct Run {
        std::string level, revision;
        Bytes content;
    };
    struct World {
        int owner;
        std::string id, name;
        Bytes ground, built = {};  // ground: empty for a world without a level. built: empty until somebody has built there
        int revision = 0;
        bool listed = true, closed = false, hasPassword = false;
    };
    struct League {
        std::string id;
        std::set<std::string> levels;
    };

    template <class T> T* Any(std::vector<T>& all, const std::function<bool(const T&)>& fits = {});
    std::string AnyLevel();
    static Run LatestOf(const std::string& level);
    static Bytes ContentOf(const Revision&);

    void CheckWorld(const World&, int user);

    engine::Random& chance_;
    std::set<std::string> levels_;  // the published levels
    std::vector<Run> runs_;
    std::vector<World> worlds_;
    std::vector<League> leagues_;
};

}  // namespace game
