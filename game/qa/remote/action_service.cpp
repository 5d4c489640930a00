// Lets programs play the game as a person does. Each action becomes one or more steps of a tour.
//     POST /action {"action":"click","text":"PLAY"}        {"action":"holdkey","key":"W","seconds":2}
//     POST /action {"action":"slider","adjacent":"Music","value":0.5}      by what it stands beside: see search.h
//     POST /action {"action":"dropdown","name":"quality","option":2}
//     POST /action {"action":"step","line":"expect mode GameModeGarage"}
// What was done so far is kept as lines of a test: GET /run-test/recorded.
#include "engine/core/time.h"
#include "game/qa/automation/actions.h"
#include "game/qa/automation/script_line.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/runs/test_run.h"
#include "game/qa/steps/input_visualizer.h"

using namespace engine;

namespace game {
namespace {

Task<RemoteReply> Execute(RemoteRequest request) {
    const double begun = Time::Real();
    const Path picture = TestRunFolder() / "failed.png";
    std::error_code missing;
    std::filesystem::remove(picture, missing);  // left from an earlier action
    std::string failure;
    const InputVisualizer::Meanwhile shown;
    try {
        ActionDone done = co_await DoAction(request);
        TestRun::Keep({ScriptLineOf(Json::ParseObject(request.body)), std::move(done.steps)});
    } catch (const std::exception& error) {
        failure = error.what();
    }
    Json::Map reply{{"ok", failure.empty()}};
    if (!failure.empty()) reply.Set("error", failure);
    if (!failure.empty() && std::filesystem::exists(picture, missing)) reply.Set("picture", picture.string());
    else if (request.Text("action") == "screenshot") reply.Set("picture", (TestRunFolder() / "action.jpg").string());
    co_return {reply.Set("elapsedMs", int64_t((Time::Real() - begun) * 1000)), failure.empty() ? 200 : 422};
}

const RemoteRoute action{"POST /action", &Execute};

}  // namespace
}  // namespace game
