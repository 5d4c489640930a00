// For tours about reports to testers:
//     throw "It broke" Showroom             an error in the middle of a frame; with an object, it is about that
//     report "It looks odd" "Behind me"     what a player writes
//     crash                                 the end of this game. Its tour says so: // ends in a crash
//     service away                          from now on the testers' service is out of reach
//     service back                          it answers again
//     ask from afar /scenes                 as a tester elsewhere does: see server/qa/ask. The tour goes on meanwhile
//     expect line                           the testers' service can reach this game
//     expect answer "Start"                 and this is what the tester gets
//     expect report "It broke" logs.log     it arrives with that file and tells no secrets
//     expect sent Replays.zip "a.replay"   what support asked the player for has arrived, with this in it, and tells no secrets
//     maker answers bug started "Which one?" to the one talk of this kind: see server/qa/answer
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <thread>

#include "engine/app/program.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/core/tour.h"
#include "engine/net/parse/client.h"
#include "engine/net/web.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/framework/qa/snagwire.h"
#include "game/online/backend/parse_cfg.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/remote/ide_tunnel.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

Task<> Throw(Words words) {
    if (words.empty() || words.size() > 2) throw ArgumentError("Say what went wrong, and perhaps an object");
    const SceneObject* const about = words.size() == 2 ? Find::ByName(words[1]) : nullptr;
    if (words.size() == 2 && !about) throw Error("There is no " + words[1]);
    Main::Post([text = words[0], about = Ref(about)] {
        try {
            throw Error(text);
        } catch (...) {
            Log::Exception(std::current_exception(), about.Get());
        }
    });
    co_await NextFrame();
}

Task<> Report(Words words) {
    if (words.size() != 2) throw ArgumentError("Say a title and a description");
    Snagwire::Report(words[0], words[1]);
    co_await NextFrame();
}

Task<> Crash(Words) {
    std::raise(SIGSEGV);
    co_return;
}

Subscription silence;

Task<> TakeServiceAway(Words) {
    static const std::string address = SnagwireConfig::Load()->HttpBaseUrl();
    silence = Web::Answer([](const WebRequest& request) -> std::optional<WebReply> {
        if (!request.url.starts_with(address)) return {};
        return WebReply{.end = WebEnd::NoAnswer, .status = 0, .error = "Taken away"};
    });
    co_return;
}

Task<> BringServiceBack(Words) {
    silence = {};
    co_return;
}

// ---- What has arrived

std::vector<std::string> Secrets() {
    std::vector<std::string> all{SnagwireConfig::Load()->apiKey, ParseCfg::GetConfigurationParams().key};
    if (const char* const masterKey = std::getenv("GRAVELMAW_BACKEND_MASTER_KEY")) all.push_back(masterKey);
    if (const auto user = Parse::Client::Current()) all.push_back(user->SessionToken());
    std::erase(all, "");
    return all;
}

std::optional<Path> Find(const std::string& title) {
    const char* const folder = std::getenv("GRAVELMAW_QA_REPORTS");
    if (!folder) throw Error("This tour has no service for testers");
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        if (entry.path().filename().string().contains(title)) return entry.path();
    return {};
}

void CheckForSecrets(const std::string& name, Span content) {
    for (const std::string& secret : Secrets())
        if (AsText(content).contains(secret)) throw Error(name + " holds a secret");
}

// The texts of all files in an archive, each after its name.
Bytes Unpacked(const Path& file) {
    const Bytes bytes = Files::Read(file).value_or(Bytes());
    if (file.extension() != ".zip") return bytes;
    Bytes all;
    ZipReader reader(bytes);
    while (const ZipEntry* const entry = reader.Next()) {
        std::ranges::copy(AsBytes(entry->name), std::back_inserter(all));
        std::ranges::copy(reader.ReadAll(), std::back_inserter(all));
    }
    return all;
}

Task<> ExpectSent(Words words) {
    const char* const reports = std::getenv("GRAVELMAW_QA_REPORTS");
    if (!reports || words.empty()) throw ArgumentError("Say the name of the file, and what is in it");
    std::optional<Path> found;
    for (const double latest = Time::Real() + 60; !found; co_await NextFrame()) {
        std::error_code failure;
        for (const auto& entry :
             std::filesystem::recursive_directory_iterator(Path(reports).parent_path() / "talks/sent", failure))
            if (entry.path().filename().string().ends_with(words[0])) found = entry.path();
        if (Time::Real() > latest) throw Error("It did not arrive");
    }
    const Bytes content = Unpacked(*found);
    CheckForSecrets(words[0], content);
    if (words.size() > 1 && !AsText(content).contains(words[1])) throw Error("It lacks " + words[1]);
}

Task<> ExpectReport(Words words) {
    if (words.empty()) throw ArgumentError("Say its title, and its files");
    const auto hasAll = [&] {
        const std::optional<Path> found = Find(words[0]);
        return found && std::ranges::all_of(words.begin() + 1, words.end(), [&](const std::string& file) {
                   return std::filesystem::exists(Files::In(*found, file));
               });
    };
    for (const double latest = Time::Real() + 60; !hasAll(); co_await NextFrame())
        if (Time::Real() > latest) throw Error(Find(words[0]) ? "It lacks a file" : "It did not arrive");
    for (const auto& entry : std::filesystem::directory_iterator(*Find(words[0])))
        CheckForSecrets(entry.path().filename().string(), Files::Read(entry.path()).value_or(Bytes()));
}

// Answers a player as the game's maker does, with the same command.
Task<> MakerAnswers(Words words) {
    const char* const reports = std::getenv("GRAVELMAW_QA_REPORTS");
    if (!reports || words.size() < 2) throw ArgumentError("Say the kind of the talk, and what he answers");
    const Path folder = Path(reports).parent_path();
    std::string id;
    // waits, since a report is written before its talk
    for (const double latest = Time::Real() + 60; id.empty(); co_await NextFrame()) {
        for (const auto& entry : std::filesystem::directory_iterator(folder / "talks"))
            if (entry.path().filename().string().starts_with(words[0])) id = entry.path().stem();
        if (Time::Real() > latest) throw Error("There is no such talk");
    }
    std::vector<std::string> call{"server/qa/answer", folder, id};
    call.insert(call.end(), words.begin() + 1, words.end());
    const auto done = co_await Workers::Run([call] {
        constexpr std::chrono::milliseconds kUntilServed(1100);  // the service looks for answers once a second
        auto result = RunProgram(call);
        std::this_thread::sleep_for(kUntilServed);  // a tour's frames can be so fast that the screen has given up by then
        return result;
    });
    if (!done || done->exitCode) throw Error("He could not answer");
}

Task<> ExpectLine(Words) {
    // real time, since the connection has a thread of its own, and a tour's frames may be fast
    using Clock = std::chrono::steady_clock;
    for (const auto latest = Clock::now() + std::chrono::seconds(60); !IdeTunnel::IsConnected(); co_await NextFrame())
        if (Clock::now() > latest) throw Error("There is no line to the service");
}

std::optional<Promise<std::string>> question;

Task<> AskFromAfar(Words words) {
    const char* const reports = std::getenv("GRAVELMAW_QA_REPORTS");
    if (!reports || words.size() != 1) throw ArgumentError("Say the path that is asked for");
    const std::vector<std::string> call{"server/qa/ask", Path(reports).parent_path(), SnagwireHttp::DeviceId(), words[0]};
    question.emplace();
    // Uses a thread of its own: frames wait for workers, and the answer may need a player, and so frames.
    std::thread([call, answer = *question] {
        const auto done = RunProgram(call);
        answer.TrySet(done && !done->exitCode ? done->output : "Nobody answered");
    }).detach();
    co_return;
}

Task<> ExpectAnswerFromAfar(Words words) {
    if (words.size() != 1) throw ArgumentError("Say what must be in it");
    if (!question) throw Error("Nobody asked");
    const std::string answer = co_await *question;
    if (!answer.contains(words[0])) throw Error("The answer is: " + answer.substr(0, 200));
}

const TourStep maker{"maker answers", &MakerAnswers}, ask{"ask from afar", &AskFromAfar}, line{"expect line", &ExpectLine},
    answer{"expect answer", &ExpectAnswerFromAfar};
const TourStep throwStep{"throw", &Throw}, report{"report", &Report}, crash{"crash", &Crash};
const TourStep away{"service away", &TakeServiceAway}, back{"service back", &BringServiceBack},
    expectReport{"expect report", &ExpectReport}, expectSent{"expect sent", &ExpectSent};

}  // namespace
}  // namespace game
