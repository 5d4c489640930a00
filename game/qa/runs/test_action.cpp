#include "game/qa/runs/test_action.h"

#include "game/qa/automation/actions.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {
namespace {

bool IsMissing(const std::optional<Search>& target) {
    return target && target->index >= 0 && target->FindAll().size() <= std::size_t(target->index);
}

struct Tried {
    Value outcome;
    std::string failure;  // empty: it has worked
};
Task<Tried> Try(Json::Map request) {
    Tried tried;
    try {
        tried.outcome = (co_await DoAction({"POST", "/action", Json(std::move(request)).Serialize()})).outcome;
    } catch (const std::exception& error) {
        tried.failure = error.what();
    }
    co_return tried;
}

}  // namespace

Task<Value> Do(TestAction action) {
    const std::shared_ptr<TestRun> run = TestRun::Active();
    Tried tried;
    if (!run || run->IsParked()) {  // somebody mends the game
        tried = co_await Try(action.request);
        if (!tried.failure.empty()) throw TestFailure(action.text + " failed: " + tried.failure);
        co_return tried.outcome;
    }
    if (run->PausesNow() && !co_await run->Park({"pause", action.text, "breakpoint before " + action.text}))
        throw TestFailure("Test run stopped at a breakpoint");
    for (bool again = true; again;) {
        const TestRun::Record record = run->Begin(action.text);
        tried = co_await Try(action.request);
        co_await run->End(record, tried.failure, action.target);
        if (tried.failure.empty()) co_return tried.outcome;
        again = false;
        if (!IsMissing(action.target)) break;
        const auto next = co_await run->Park({"element", action.target->ToString(), tried.failure});
        // Whoever lets the test go on may have done the same by hand, after which the target is gone.
        if (next && next != TestRun::Directive::Retry && IsMissing(action.target)) co_return Value();
        again = next.has_value();
    }
    throw TestFailure(action.text + " failed: " + tried.failure);
}

}  // namespace game
