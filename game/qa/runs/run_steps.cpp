// Lines of tours that only a run knows (see test_run.h); elsewhere they do nothing, or say so:
//     step "Drive to the ramp"         what follows belongs to it: in reports, and for pauseAt
//     pause "Is the paint right?"      until somebody has said how it goes on
//     await goal "A race can be lost" 30 [optional]    until it is reached
// And for several games at once, which server/qa/party connects:
//     share code 1234                  tells the others. Or: share code of "name=room-code", what stands there
//     hear code 60                     until one of them has told it; then ${code} stands for it in later lines
//     barrier "all are in the room" 120    until all have come this far
#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "game/qa/automation/search.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;
using Run = std::shared_ptr<TestRun>;

std::string WordAt(const Words& words, std::size_t n, const char* what) {
    if (n >= words.size() || words[n].empty()) throw ArgumentError(std::string("Say ") + what);
    return words[n];
}
double SecondsAt(const Words& words, std::size_t n, double otherwise) {
    return n < words.size() ? std::max(std::stod(words[n]), 0.0) : otherwise;
}

Task<> BeginStep(Words words) {
    if (const Run run = TestRun::Active()) run->BeginStep(WordAt(words, 0, "what it is called"));
    co_return;
}

Task<> Pause(Words words) {
    const Run run = TestRun::Active();
    if (run && !co_await run->Park({"pause", "", words.empty() ? "" : words[0]})) throw Error("Test run stopped at a pause");
}

Task<> AwaitGoal(Words words) {
    const bool isOptional = !words.empty() && words.back() == "optional";
    if (isOptional) words.pop_back();
    const std::string id = WordAt(words, 0, "the key of the goal");
    const double seconds = SecondsAt(words, 1, 30);
    const Run run = TestRun::Active();
    if (!run) co_return Log::Warning("[Snagwire.ScriptTestRun] ExpectGoal(\"" + id + "\") outside a test run is ignored");
    if (!co_await run->WaitForGoal(id, seconds, !isOptional) && !isOptional)
        throw Error(fmt::format("goal not confirmed by the server within {:.0f}s", seconds));
}

Task<> Share(Words words) {
    const std::string key = WordAt(words, 0, "under which name");
    std::string value = WordAt(words, 1, "what the others shall know");
    if (words.size() == 3 && value == "of") {
        const std::optional<Search> search = Search::Read(words[2]);
        constexpr double kPatience = 10;
        const std::optional<Sight> found = search ? co_await Find(*search, kPatience) : std::nullopt;
        const Words texts = found ? found->Texts() : Words();
        if (texts.empty()) throw Error("Nothing can be read there");
        value = texts[0];
    }
    if (const Run run = TestRun::Active()) run->party.Share(key, value);
    else Log::Warning("[Snagwire.ScriptTestRun] Share(\"" + key + "\") outside a test run is ignored");
}

Task<> Hear(Words words) {
    const std::string key = WordAt(words, 0, "the name of what is shared");
    co_await TestRun::For("Shared", key)->Hear(key, SecondsAt(words, 1, 60));
}

Task<> Barrier(Words words) {
    const std::string name = WordAt(words, 0, "what it is called");
    co_await TestRun::For("Barrier", name)->MeetAt(name, SecondsAt(words, 1, 120));
}

const TourStep step{"step", &BeginStep}, pause{"pause", &Pause}, awaitGoal{"await goal", &AwaitGoal}, share{"share", &Share},
    hear{"hear", &Hear}, barrier{"barrier", &Barrier};

}  // namespace
}  // namespace game
