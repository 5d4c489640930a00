#include "tests/game/scripting/probe.h"

#include <time.h>

#include <chrono>
#include <thread>

#include "engine/core/error.h"
#include "engine/types/callback.h"
#include "engine/types/marks.h"
#include "engine/types/type.h"

namespace game::Tests {

using namespace engine;

void Describe(Type<Gear>& t) { t.Name("Testing.Gear").Value("Low", Gear::Low).Value("High", Gear::High); }

void Probe::DestroyAll() {
    for (const Ref<Probe>& probe : std::exchange(made, {})) DestroyNow(probe.Get());
}

void Probe::Describe(Type<Probe>& t) {
    t.Name("Testing.Probe").Base<Object>();
    t.Constructor<>();
    t.Field("count", &Probe::count);
    t.Field("hidden", &Probe::hidden).Private();
    t.Field("place", &Probe::place);
    t.Field("gear", &Probe::gear);
    t.Field("numbers", &Probe::numbers);
    t.Field("other", &Probe::other);
    t.Event("Pinged", &Probe::pinged);
    t.Indexer([](Probe& self, int i) { return self.count + i; },
              [](Probe& self, int i, int value) { self.count = value - i; });
    t.Method("Ping", [](Probe& self, int value) { self.pinged.Raise(value); });
    t.Method("Keep", [](Probe& self, std::function<int(int)> function) { self.kept = std::move(function); });
    t.Method("Take", [](Probe& self, Probe* other) { self.other = other; });
    t.Method("Named", +[](Probe& self, int times) { return self.count * times; }).Extension();
    t.Method("Secret", [](Probe&) { return 1; }).With(Protected{2, ""});
    t.Method("Pick", +[](int) { return std::string("int"); });
    t.Method("Pick", +[](double) { return std::string("double"); });
    t.Method("Pick", +[](std::string) { return std::string("text"); });
    t.Method("Sum", +[](int a, int b) { return a + b; }).Takes({"a", {"b", 10}});
    t.Method("Split", +[](int all, int& half, int& count) { half = all / 2, count++; }).Takes({"all", Out("half"), "count"});
    t.Method("Apply", +[](std::function<int(int)> function, int to) { return function ? function(to) : 0; });
    t.Method("Maybe", +[](bool some) { return some ? std::optional(4) : std::nullopt; });
    t.Method("Echo", +[](Value value) { return value; });
    t.Method("Reserve", +[](int) {}).Takes({"capacity"});
    t.Method("Fail", +[] { throw InvalidOperation("from the host"); });
    t.Method("Kill", +[](Probe* probe) { DestroyNow(probe); });
    // By the clock that budgets use for it: on a busy machine, real time passes while others have the processor.
    t.Method(
        "Calculate", +[](int ms) {
            const auto spent = [] {
                timespec now{};
                clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
                return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
            };
            for (const auto end = spent() + std::chrono::milliseconds(ms); spent() < end;) {
            }
        });
    t.Method("Sleep", +[](int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms & 127)); });
    t.Method("All", +[] { return made; });
}

}  // namespace game::Tests
