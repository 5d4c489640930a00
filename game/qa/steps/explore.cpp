// Presses whatever can be pressed, as somebody who doesn't know the game:
//     explore 60 seed=7 but EXIT       for 60 s, by the dice of seed 7; without a seed, another way each time
//     explore 20 times pause=1         so many presses, with a second between them
//     explore until stuck stay         until three times nothing could be pressed; "stay": Escape leads nowhere back
//     explore 60 freely                also clicks and drags anywhere, and strikes keys, as in the level editor
#include "game/qa/steps/explore.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/types/shared.h"
#include "engine/ui/survey.h"
#include "game/qa/automation/chance.h"
#include "game/qa/automation/outcome.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

Task<> Step(const char* name, Words words) { return TourStep::Find(name)->run(std::move(words)); }

struct Plan {
    double seconds = 600;
    int presses = std::numeric_limits<int>::max();
    bool untilStuck = false, goesBack = true, freely = false;
    double pause = 0.5;
    int seed = Chance().Range(0, 1'000'000);  // another way each time. The clock shows the same in every tour
    Words spared;

    explicit Plan(Words words) {
        const auto but = std::ranges::find(words, "but");
        if (but != words.end()) spared.assign(but + 1, words.end());
        words.erase(but, words.end());
        std::erase_if(words, [this](const std::string& word) {
            if (word == "stay") return goesBack = false, true;
            if (word == "freely") return freely = true, true;
            if (word.starts_with("seed=")) return seed = std::stoi(word.substr(5)), true;
            if (word.starts_with("pause=")) return pause = std::clamp(std::stod(word.substr(6)), 0.0, 60.0), true;
            return false;
        });
        if (words == Words{"until", "stuck"}) untilStuck = true;
        else if (words.size() == 2 && words[1] == "times") presses = std::stoi(words[0]);
        else if (words.size() == 1) seconds = std::min(std::stod(words[0]), seconds);
        else throw ArgumentError("Say how many seconds, or how many times, or: until stuck");
    }
};

// A step that needs no button.
std::pair<const char*, Words> AnyMove(Random& dice) {
    constexpr const char* kKeys[] = {"Delete", "W", "E", "R", "F", "Q", "Return", "Space", "LeftArrow", "UpArrow", "Tab"};
    const auto place = [&dice] { return fmt::format("at={:.3f},{:.3f}", dice.Share(), dice.Share()); };
    switch (dice.Range(0, 5)) {
        case 0: return {"click", {place()}};
        case 1: return {"haul", {place(), place(), "with=right"}};
        case 2: return {"keys", {kKeys[dice.Range(0, int(std::size(kKeys)))]}};
        default: return {"haul", {place(), place()}};
    }
}

Task<> Explore(Words words) {
    const Plan plan(std::move(words));
    Log::Info(fmt::format("[UIAutomation] RandomSeed set to {}", plan.seed));
    Random dice(plan.seed);
    const double begun = Time::Real();
    int stuck = 0;
    const auto result = std::make_shared<SimpleExploreResult>();
    int& pressed = result->actionsPerformed;
    const auto isOver = [&] {
        using enum SimpleExploreStopCondition;
        result->timeElapsed = float(Time::Real() - begun);
        if (result->timeElapsed >= plan.seconds) return result->stopReason = Time, true;
        if (pressed >= plan.presses) return result->stopReason = ActionCount, true;
        return plan.untilStuck && stuck >= 3 && (result->stopReason = DeadEnd, true);
    };
    while (!isOver()) {
        std::vector<ui::Pressable> all = ui::FindPressables();
        std::erase_if(
            all, [&](const ui::Pressable& one) { return std::ranges::find(plan.spared, one.name) != plan.spared.end(); });
        if (plan.freely && dice.Share() < 0.4) {
            const auto [name, arguments] = AnyMove(dice);
            co_await Step(name, arguments);
            pressed++;
        } else if (all.empty()) {
            stuck++;
            if (plan.goesBack) co_await Step("keys", {"Escape"});
        } else {
            stuck = 0;
            const ui::Pressable& next = all[std::size_t(dice.Range(0, int(all.size())))];
            Log::Info(fmt::format("[explore] {}: {}", ++pressed, next.name));
            result->clickedElements.push_back(next.name);
            co_await Step("click", {std::to_string(next.place.x), std::to_string(next.place.y)});
        }
        co_await RealSeconds(plan.pause);
    }
    constexpr const char* kReasons[] = {"time limit", "action count", "dead end"};
    Log::Info(fmt::format("[explore] {} reached, {} actions in {:.1f}s", kReasons[int(result->stopReason)], pressed,
                          result->timeElapsed));
    Outcome() = engine::ValueOf(result);
}

const TourStep explore{"explore", &Explore};

}  // namespace

void Describe(Type<SimpleExploreStopCondition>& t) {
    using enum SimpleExploreStopCondition;
    t.Name("VYRGames.SnagwireSdk.SimpleExploreStopCondition");
    t.Value("Time", Time).Value("ActionCount", ActionCount).Value("DeadEnd", DeadEnd);
}

void SimpleExploreResult::Describe(Type<SimpleExploreResult>& t) {
    t.Name("VYRGames.SnagwireSdk.SimpleExploreResult");
    t.Field("ActionsPerformed", &SimpleExploreResult::actionsPerformed);
    t.Field("TimeElapsed", &SimpleExploreResult::timeElapsed);
    t.Field("ClickedElements", &SimpleExploreResult::clickedElements);
    t.Field("StopReason", &SimpleExploreResult::stopReason);
}

}  // namespace game
