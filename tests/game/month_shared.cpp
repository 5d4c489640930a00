#include "tests/game/month_shared.h"

#include <fmt/format.h>

#include <csignal>

#include "engine/net/traffic.h"
#include "game/levels/files/local_levels.h"
#include "game/online/backend/registration.h"

using namespace engine;

namespace game {

void StartMachine(const Path& own, bool firstScene) {
    Loop::SetDeterministic(true);
    Application::Start({.content = {"content"},
                        .headless = true,
                        .pictures = false,
                        .firstScene = firstScene,
                        .persistent = own,
                        .cache = own / "cache",
                        .made = std::filesystem::current_path() / "build/made"});
}

static struct {
    const Parse::BackendProcess* server = nullptr;
    int frames = 0;  // for which it goes on
} hanging;

void Hang(const Parse::BackendProcess& server) {
    Wake();
    server.Signal(SIGSTOP);
    hanging = {&server, 30 * 60};
}
void Wake() {
    if (hanging.server) std::exchange(hanging.server, nullptr)->Signal(SIGCONT);
}
bool IsHanging() { return hanging.server; }

void PassFrame() {
    if (!hanging.server) engine::Traffic::Await();
    else if (--hanging.frames == 0) Wake();
    Loop::Step(1 / 60.0);
    for (PopupDialog* popup : Find::All<PopupDialog>()) {
        if (!popup->IsWired() || popup->IsClosing()) continue;
        const auto confirm = popup->Root()->Find<doc::Button>("confirm");
        if (confirm) popup->Press(!agrees || agrees(confirm->Get()) ? "confirm" : "deny");
        else popup->Close();
    }
}

static Bytes BytesOf(const std::string& text) {
    const Span bytes = AsBytes(text);
    return {bytes.begin(), bytes.end()};
}

static Task<Bytes> Fetch(std::string url) { co_return (co_await Web::Send({.url = std::move(url)})).body; }

Task<bool> SignsIn(std::string name, bool isNew) {
    if (!isNew) co_return (co_await ParseAccountAPI::LogInAsync(name, "hunter2", false)).Success();
    co_return (co_await ParseAccountAPI::RegisterNewUserAsync(name + "@example.org", name, "hunter2", false)).Success();
}

Task<Parse::Map> AskElsewhere(Parse::Server server, std::string path, std::string session, Parse::Map parameters) {
    WebRequest request = Parse::Command{.path = path, .session = std::move(session), .data = std::move(parameters)}.Build();
    request.url = Web::Join(server.url + "/", path);
    for (auto& [name, value] : request.headers) {
        if (name == "X-Parse-Installation-Id") value = "elsewhere";
        if (name == "X-Parse-Application-Id") value = server.id;
        if (name == "X-Parse-Windows-Key") value = server.key;
    }
    request.headers.emplace_back("X-Looks", "1");
    const WebReply reply = co_await Web::Send(std::move(request));
    try {
        co_return (co_await Parse::ReadAnswer(reply.status, reply.body)).data.value_or(Parse::Map());
    } catch (const Parse::Fault&) {
        co_return Parse::Map();
    }
}

template <class T> T* SharedThings::Any(std::vector<T>& all, const std::function<bool(const T&)>& fits) {
    std::vector<T*> fitting;
    for (T& one : all)
        if (!fits || fits(one)) fitting.push_back(&one);
    return fitting.empty() ? nullptr : fitting[std::size_t(chance_.Range(0, int(fitting.size())))];
}
std::string SharedThings::AnyLevel() {
    if (levels_.empty()) return "";
    return *std::next(levels_.begin(), chance_.Range(0, int(levels_.size())));
}

// ---- Runs

Bytes SharedThings::ContentOf(const Revision& revision) {
    LevelData data = AwaitInFrames(revision.ReadData()).Value();
    FileEntry file;
    Need(data.reader.Next(file), "the level can be read");
    return std::move(file.stream);
}
SharedThings::Run SharedThings::LatestOf(const std::string& level) {
    const auto latest = AwaitInFrames(Revision::GetLastPublishedByLevel(level));
    Need(latest.Value() != nullptr, "the level is in the store");
    return {level, latest.Value()->Id(), ContentOf(*latest.Value())};
}

void SharedThings::Drive() {
    if (const std::string level = AnyLevel(); !level.empty()) runs_.push_back(LatestOf(level));
}

// ---- Worlds

void SharedThings::FoundWorld(int user, const std::string& name) {
    const std::string level = chance_.Range(0, 3) ? AnyLevel() : "";
    const auto founded = AwaitInFrames(BuildWorldClient::CreateAsync(name, level.empty() ? "EMPTY" : level));
    Need(founded.Success() && !founded.Value().reopened, "the world is founded");
    worlds_.push_back({user, founded.Value().objectId, name, level.empty() ? Bytes() : LatestOf(level).content});
}

void SharedThings::EnterWorld(int user) {
    World* const world = Any<World>(worlds_, [&](const World& one) { return one.owner == user || !one.closed; });
    if (!world) return;
    const std::string password = world->owner != user && world->hasPassword ? "sesame" : "";
    const auto joined = AwaitInFrames(BuildWorldClient::JoinAsync(world->id, password));
    Need(joined.Success(), world->name + " lets the player in");
    const std::string& level = joined.Value().baseLevelId;
    Need((level.empty() ? Bytes() : LatestOf(level).content) == world->ground, world->name + " stands on its level");
    if (world->owner == user) world->closed = false;
}

void SharedThings::BuildInWorld(int user) {
    World* const world = Any<World>(worlds_, [&](const World& one) { return one.owner == user; });
    if (!world) return;
    world->built = BytesOf(fmt::format("{}, state {}", world->name, ++world->revision));
    Need(AwaitInFrames(BuildWorldClient::SaveStateAsync(world->id, world->built, world->revision)).Success(),
         "what was built is saved");
}

void SharedThings::ChangeWorld(int user) {
    World* const world = Any<World>(worlds_, [&](const World& one) { return one.owner == user; });
    if (!world) return;
    bool changed = false;
    switch (chance_.Range(0, 3)) {
        case 0:
            changed = AwaitInFrames(BuildWorldClient::CloseAsync(world->id)).Success();
            world->closed = true;
            break;
        case 1:
            world->listed = !world->listed;
            changed = AwaitInFrames(BuildWorldClient::SetListedAsync(world->id, world->listed)).Success();
            break;
        default:
            world->hasPassword = !world->hasPassword;
            changed =
                AwaitInFrames(BuildWorldClient::UpdateSettingsAsync(world->id, {}, world->hasPassword ? "sesame" : "", {}))
                    .Success();
    }
    Need(changed, "the world is changed");
}

void SharedThings::CheckWorld(const World& world, int user) {
    const auto page = AwaitInFrames(BuildWorldClient::ListAsync({}, 100));
    Need(page.Success(), "the worlds are listed");
    const auto listed = std::ranges::find(page.Value().worlds, world.id, &BuildWorldInfo::objectId);
    const bool isThere = listed != page.Value().worlds.end(), isHidden = world.closed || !world.listed;
    if (world.owner != user) return Need(!isThere || !isHidden, world.name + " is its owner's alone");
    Need(isThere, world.name + " is in its owner's list");
    Need(listed->closed == world.closed && listed->listed == world.listed && !listed->hasPassword, "it is as it was left");
    const auto settings = AwaitInFrames(BuildWorldClient::SetListedAsync(world.id, std::nullopt));
    Need(settings.Value().hasPassword == world.hasPassword, world.name + " has its password");
    const auto state = AwaitInFrames(BuildWorldClient::LoadStateAsync(world.id));
    Need(state.Success() && state.Value().revision == world.revision, world.name + " is in its latest state");
    if (!world.built.empty())
        Need(AwaitInFrames(Fetch(state.Value().stateUrl)) == world.built,
             "what was built in " + world.name + " stands there");
}

// ---- Leagues

void SharedThings::FoundLeague(const std::string& name) {
    std::set<std::string> levels;
    for (int i = 0; i < 3; i++)
        if (std::string level = AnyLevel(); !level.empty()) levels.insert(std::move(level));
    if (levels.empty()) return;
    const auto league = std::make_shared<LevelGroup>();
    league->Set("displayName", name);
    league->Set("published", true);
    const std::vector<std::string> modes(levels.size(), "FREESTYLE");
    const auto saved = AwaitInFrames(league->SaveLevelGroup({levels.begin(), levels.end()}, {modes.begin(), modes.end()}));
    Need(saved.Success(), "the league is founded");
    leagues_.push_back({league->Id(), std::move(levels)});
}

// ---- Checking that nothing is lost

void SharedThings::Check(int user) {
    if (const Run* const run = Any(runs_)) {
        const auto found = AwaitInFrames(Revision::GetById(run->level, run->revision, {}));
        Need(found.Value().size() == 1 && ContentOf(*found.Value()[0]) == run->content, "a run can be watched on its level");
    }
    if (const World* const world = Any(worlds_)) CheckWorld(*world, user);
    if (const League* const league = Any(leagues_)) {
        const auto answer =
            AwaitInFrames(ParseUtil::CallCloudFunc<Parse::Map>("GetLevelGroup_v3", {{"levelGroupId", league->id}}));
        std::set<std::string> levels;
        for (const Parse::Data& one : answer.Value()["revisions"].List())
            if (const auto revision = one.As<Revision>()) levels.insert((*revision)["levelId"].Text());
        Need(levels == league->levels, "the league has its levels");
    }
}

}  // namespace game
