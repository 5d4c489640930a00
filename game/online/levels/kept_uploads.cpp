#include "game/online/levels/kept_uploads.h"

#include <algorithm>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/net/parse/json.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/levels/community_level_prop.h"
#include "game/online/levels/leagues/kept_league.h"
#include "game/online/levels/store_calls.h"

using namespace engine;

namespace game::KeptUploads {
namespace {

constexpr std::string_view kLeague = "SaveLevelGroup";

// Each upload has a file of this form: {"function", "id", "states", "parameters"}, with more for leagues. `states` has those that this
// machine has seen, the last one at the end. If the server has given it another id, it moves to a file of that name, and an empty map stays, so that
// it isn't taken over from an earlier account once more.
Path FolderOf(const std::string& player) { return Files::In(Application::Info().persistent / "Uploads", player); }
Path FileOf(const std::string& player, const std::string& id) {
    if (!Files::IsPlainName(id)) throw ArgumentError("No upload has the id " + id, "id");
    return Files::In(FolderOf(player), id + ".json");
}

Parse::Map Read(const Path& file) {
    try {
        if (const auto text = Files::Read(file)) return Parse::ReadJson(AsText(*text)).value.Map();
    } catch (const std::exception& error) {
        Log::Warning("[Uploads] " + file.string() + " can't be read: " + error.what());
    }
    return {};
}
void Write(const Path& file, const Parse::Map& upload) {
    Bytes text;
    Parse::WriteJson(text, upload);
    Files::Replace(file, text);
}

Lineage LineageIn(const Parse::Map& upload) {
    Lineage lineage{"", TextsOf(upload["states"])};
    if (lineage.past.empty()) return lineage;
    lineage.state = lineage.past.back();
    lineage.past.pop_back();
    return lineage;
}

std::vector<Path> FilesOf(const std::string& player) {
    std::vector<Path> files;
    std::error_code none;
    for (const auto& file : std::filesystem::directory_iterator(FolderOf(player), none))
        if (file.path().extension() == ".json") files.push_back(file.path());
    return files;
}

// A server that was set up anew has given the account another id.
void TakeOverFromEarlierServer(const std::string& player) {
    for (const std::string& other : Ownership::OthersHere())
        if (Ownership::IsEarlierAccount(other))
            for (const Path& file : FilesOf(other)) {
                const Path own = FolderOf(player) / file.filename();
                if (!std::filesystem::exists(own)) Write(own, Read(file));
            }
}

// Where the server has it, or nothing.
Parse::Data Find(const Parse::Data& listed, const Parse::Map& upload) {
    const std::string &id = upload["id"].Text(), &ownId = upload["parameters"]["ownId"].Text();
    for (const Parse::Data& one : listed.List())
        if (one["id"].Text() == id || (!ownId.empty() && one["ownId"].Text() == ownId)) return one;
    return {};
}

// The machine that made a record has given it its `ownId`. Others that change it learn that from the server, so that one which is set up
// anew doesn't get a record from each machine. True: it was new.
bool LearnOwnId(Parse::Map& upload, const Parse::Map& server) {
    const std::string ownId = Find(server[upload["function"].Text()], upload)["ownId"].Text();
    Parse::Map parameters = upload["parameters"].Map();
    if (ownId.empty() || parameters["ownId"].Text() == ownId) return false;
    parameters.Set("ownId", ownId);
    upload.Set("parameters", std::move(parameters));
    return true;
}

// What to send so that the server has the upload again. Nothing: it has it, or something newer.
std::optional<Parse::Map> Lacking(const Parse::Map& upload, const Parse::Map& server) {
    const std::string& function = upload["function"].Text();
    const Lineage here = LineageIn(upload);
    const Parse::Data there = Find(server[function], upload);
    Parse::Map parameters = upload["parameters"].Map();
    const bool isLeague = function == kLeague;
    parameters.Set("basedOn", there["state"].Text());  // another machine may send it, too
    parameters.Remove("past");
    if (!there) {
        parameters.Remove("objectId"), parameters.Remove("levelGroupId");
        parameters.Set(isLeague ? "published" : "isPublished", false);
        return parameters;
    }
    const std::string& state = there["state"].Text();
    if (state == here.state || !here.Knows(state)) return std::nullopt;
    parameters.Set(isLeague ? "levelGroupId" : "objectId", there["id"]);
    if (isLeague) parameters.Remove("published");  // that stays as it is
    else parameters.Set("isPublished", there["isPublished"]);
    return parameters;
}

constexpr double kAskEvery = 300;  // real seconds
double askAfter = 0;
Subscription login;
const StartupHook begin{Startup::AfterFirstScene, [] {
                            askAfter = 0;
                            login = ParseAccountAPI::OnLogin.Add([] { askAfter = 0; });
                        }};

// While the server has the league, this machine gets what it needs to give it back.
Task<> CompleteLeague(Path file) {
    const Parse::Map upload = Read(file);
    if (upload["function"].Text() != kLeague) co_return;
    const auto completed = co_await KeptLeague::Completed(upload);
    if (completed && Read(file) == upload) Write(file, *completed);
}

// Ask again after each wait: somebody else may have signed in.
bool MaySend(const std::string& player) { return Ownership::Player() == player && Ownership::IsSignedIn(); }

Task<> Send(std::string player, Path file, Parse::Map upload, Parse::Map parameters) {
    const std::string function = upload["function"].Text();
    if (function == kLeague) {
        auto fit = co_await KeptLeague::ForThisServer(upload, std::move(parameters));
        if (!fit) {
            askAfter = 0;  // its levels are on their way
            co_return;
        }
        if (!MaySend(player)) co_return;
        parameters = *std::move(fit);
    }
    const auto answer = co_await CallWithin<Parse::Data>(kSlowCallSeconds, function, parameters);
    const Parse::Data there = answer.Value();
    const auto pack = there.As<CommunityLevelProp>();
    const std::string id = pack ? pack->Id() : there[function == kLeague ? "levelGroupId" : "objectId"].Text();
    if (!answer.Success() || there["changedSince"].Bool() || id.empty())
        co_return Log::Warning("[Uploads] The server has lost " + upload["id"].Text() +
                               ", and doesn't take it back: " + ParseUtil::WhyFailed(answer.Typeless()));
    Log::Info("[Uploads] The server had lost " + upload["id"].Text() + ", and has it again");
    if (id == upload["id"].Text()) co_return;
    upload.Set("id", id);
    Write(FileOf(player, id), upload);
    Write(file, {});
}

}  // namespace

void NameEdition(Parse::Map& parameters, const std::string& id, const std::string& basedOn) {
    Bytes text;
    Parse::WriteJson(text, parameters);  // so that what is sent again, since its answer was lost, has the same edition
    parameters.Set("edition", Sha256(AsBytes(basedOn + Sha256(text))).substr(0, 32));
    parameters.Set("basedOn", basedOn);
    parameters.Set("past", LineageOf(id, basedOn).PastText());
}

void Keep(const std::string& function, Parse::Map parameters, const std::string& id, const std::string& state,
          const Parse::Map& more) {
    const std::string player = Ownership::Player();
    try {
        Parse::Map upload = Read(FileOf(player, id));
        Lineage lineage = LineageIn(upload);
        const std::string& before = parameters["basedOn"].Text();
        if (!before.empty() && !lineage.Knows(before)) lineage.GoOnTo(before);  // that was uploaded by another machine
        lineage.GoOnTo(state);
        std::vector<Parse::Data> states(lineage.past.begin(), lineage.past.end());
        states.push_back(state);
        // A changed record keeps the id that it gave itself.
        if (const Parse::Data& own = upload["parameters"]["ownId"]; own && !parameters["ownId"])
            parameters.Set("ownId", own);
        if (parameters["ownId"].Text().empty()) parameters.Set("ownId", RandomId());
        upload.Set("function", function), upload.Set("id", id);
        upload.Set("states", std::move(states)), upload.Set("parameters", std::move(parameters));
        for (const auto& [name, value] : more) upload.Set(name, value);
        Write(FileOf(player, id), upload);
        CompleteLeague(FileOf(player, id)).Forget();
    } catch (const std::exception& error) {
        Log::Warning("[Uploads] No copy of " + id + " stays here: " + error.what());
    }
}

Lineage LineageOf(const std::string& id, const std::string& edition) {
    if (id.empty() || edition.empty()) return {};
    const std::vector<std::string> states = TextsOf(Read(FileOf(Ownership::Player(), id))["states"]);
    const auto found = std::ranges::find(states, edition);
    return {edition, found == states.end() ? std::vector<std::string>() : std::vector(states.begin(), found)};
}

void Rename(const std::string& id, const std::string& name, const std::string& state) {
    Parse::Map upload = Read(FileOf(Ownership::Player(), id));
    if (upload.empty()) return;  // another machine has it
    Parse::Map parameters = upload["parameters"].Map();
    parameters.Set("name", name);
    parameters.Set("edition", state);
    Keep(upload["function"].Text(), std::move(parameters), id, state);
}

void Forget(const std::string& id) {
    std::error_code none;
    std::filesystem::remove(FileOf(Ownership::Player(), id), none);
}

Task<> SendLost() {
    if (!Ownership::IsSignedIn() || Time::Real() < askAfter) co_return;
    askAfter = Time::Real() + kAskEvery;
    const std::string player = Ownership::Player();
    TakeOverFromEarlierServer(player);
    const std::vector<Path> files = FilesOf(player);
    if (files.empty()) co_return;
    const auto server = co_await CallWithin(kSlowCallSeconds, "ListUploads", {}, {}, CloudFuncOptions::NoRetry);
    if (!server.Success()) co_return;
    const std::vector<std::string> deleted = TextsOf(server.Value()["deleted"]);
    for (const Path& file : files) {
        Parse::Map upload = Read(file);
        if (upload.empty() || !MaySend(player)) continue;
        if (LearnOwnId(upload, server.Value())) Write(file, upload);
        if (std::ranges::count(deleted, upload["id"].Text())) Forget(upload["id"].Text());
        else if (auto parameters = Lacking(upload, server.Value()))
            co_await Send(player, file, upload, *std::move(parameters));
        else co_await CompleteLeague(file);
    }
}

}  // namespace game::KeptUploads
