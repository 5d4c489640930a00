#include "game/qa/runs/action_log.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/ui/survey.h"
#include "game/qa/runs/test_run.h"

using namespace engine;

namespace game {

// Seconds since the run began; 0 without a run.
static double Now() {
    const std::shared_ptr<TestRun> run = TestRun::Active();
    return run ? run->Elapsed() : 0;
}

// Text for a field that shows dots is kept out of the log.
static std::string_view Shown(std::string_view line) {
    return line.starts_with("type ") && ui::IsPasswordWritten() ? "type ***" : line;
}

void TestReport::Started(std::string_view line) {
    Log::Info(fmt::format("<color=#5599FF>START</color> [{:.2f}s] {}", Now(), Shown(line)));
}
void TestReport::Done(std::string_view line) {
    Log::Info(fmt::format("<color=#55CC55>DONE</color> [{:.2f}s] {}", Now(), Shown(line)));
}
void TestReport::Failed(std::string_view line, std::string_view reason) {
    Log::Error(fmt::format("<color=#FF5555>FAILED</color> [{:.2f}s] {} - {}", Now(), Shown(line), reason));
}

}  // namespace game
