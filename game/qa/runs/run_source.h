#pragma once

#include <expected>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/error.h"
#include "engine/core/task.h"
#include "game/framework/io/json.h"

namespace game {

class TestRun;

// What a run plays, from its first line to its last: a script, or a tour.
class RunSource : public std::enable_shared_from_this<RunSource> {
public:
    virtual ~RunSource() = default;

    // Gives the result of the test as text. What it throws is why the run fails.
    virtual engine::Task<std::string> Play(TestRun&) = 0;
    // Plays more lines while the run waits, to mend what is wrong in the game.
    virtual engine::Task<Json> Help(std::string lines) = 0;
    virtual std::optional<Json::Map> Variables() const {
        return {};
    }  // what they hold now, as texts; none: it has no variables
    virtual bool IsTour() const = 0;
};

// An action of a test has failed, or it has waited in vain.
struct TestFailure : engine::Error {
    static constexpr const char* kName = "SnagwireTestFailureException";
    using Error::Error;
    std::string TypeName() const override { return kName; }
};

// Either is ready to be played, or says what is wrong with it: a list of {"line":3,"message":"..."}. Lines above `fromLine`
// don't run, except what later ones need.
using ReadSource = std::expected<std::shared_ptr<RunSource>, Json::List>;
engine::Task<ReadSource> ReadScript(std::string text, int fromLine = 0);
ReadSource ReadTour(const std::string& text, int fromLine = 0);

// Plays lines of script that are no test: {"ok":true,"output":"3"}, or {"ok":false,"errors":[{"line":3,"message":"..."}]}. Where
// something fails, they end.
engine::Task<Json> TryScript(std::string lines);

}  // namespace game
