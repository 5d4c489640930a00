#include "game/qa/runs/test_action.h"

#include "game/qa/automation/actions.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

bool IsMissing(const std::optional<Search>& target) {
    return target && target->index >= 0 && target->FindAll().size() <= std::size_t(target->index);
}

// Returns why it failed, or an empty text.
Task<std::string> Try(Json::Map request) {
    std::string failure;
    try {
        co_await DoAction({"POST", "/action", Json(std::move(request)).Serialize()});
    } catch (const std::exception& error) {
        failure = error.what();
    }
    co_return failure;
}

}  // namespace

Task<Value> Do(TestAction action) {
    const std::shared_ptr<TestRun> run = TestRun::Active();
    std::string failure;
    if (!run || run->IsParked()) {  // somebody mends the game
        failure = co_await Try(action.request);
        if (!failure.empty()) throw TestFailure(action.text + " failed: " + failure);
        co_return Value();
    }
    if (run->PausesNow() && !co_await run->Park({"pause", action.text, "breakpoint before " + action.text}))
        throw TestFailure("Test run stopped at a breakpoint");
    for (bool again = true; again;) {
        const TestRun::Record record = run->Begin(action.text);
        failure = co_await Try(action.request);
        co_await run->End(record, failure, action.target);
        if (failure.empty()) co_return Value();
        again = false;
        if (!IsMissing(action.target)) break;
        const auto next = co_await run->Park({"element", action.target->ToString(), failure});
        // Whoever lets the test go on may have done the same by hand, after which the target is gone.
        if (next && next != TestRun::Directive::Retry && IsMissing(action.target)) co_return Value();
        again = next.has_value();
    }
    throw TestFailure(action.text + " failed: " + failure);
}

}  // namespace game
