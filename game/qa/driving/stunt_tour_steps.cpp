// Lets tours practise tricks with keys. Needs a freestyle run.
//     stunt "BACK FLIP" at=18,-47 turn=90 run=40 speed=60 keys=W1.2,S0.4     until it scores; stuntman.h says what the words mean
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "game/qa/driving/stuntman.h"

using namespace engine;

namespace game {
namespace {

constexpr int kTries = 20;

// The first try is the one that is known to work. Later ones are a little faster or slower, as after a change to trucks. Tricks
// that were landed on the way to others need none.
Task<> Land(std::vector<std::string> words) {
    static std::set<std::string> landed;  // a program plays one tour
    if (words.size() < 2) throw ArgumentError("Say a trick and how to do it");
    const std::string wanted = words[0];
    const Stunt stunt = Stunt::Read({words.begin() + 1, words.end()});
    for (int tries = 0; !landed.contains(wanted); tries++) {
        if (tries == kTries) throw Error(wanted + " is not landed");
        Stunt again = stunt;
        again.speed += float(tries % 2 ? (tries + 1) / 2 : -tries / 2);
        co_await TourStep::Find("leave seconds")->run({"90"});  // or the run ends on the way
        const StuntOutcome outcome = co_await Perform(again);
        landed.insert(outcome.tricks.begin(), outcome.tricks.end());
        Log::Info(fmt::format("{}, try {}: {}; {}", wanted, tries + 1, fmt::join(outcome.tricks, ", "),
                              outcome.stands ? "stands" : "lies"));
    }
}

const TourStep land{"stunt", &Land};

}  // namespace
}  // namespace game
