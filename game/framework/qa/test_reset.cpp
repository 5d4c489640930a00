#include "game/framework/qa/test_reset.h"

#include <exception>
#include <utility>

#include "engine/core/log.h"

using namespace engine;

namespace game {

static const SnagwireTestResetAttribute* first = nullptr;

SnagwireTestResetAttribute::SnagwireTestResetAttribute(std::string_view name, void (*reset)())
    : name_(name), reset_(reset), next_(std::exchange(first, this)) {}

SnagwireTestResetAttribute::Outcome SnagwireTestResetAttribute::InvokeAll() {
    Outcome outcome;
    for (const SnagwireTestResetAttribute* each = first; each; each = each->next_) try {
            each->reset_();
            outcome.called++;
            Log::Info("TestReset: called " + std::string(each->name_));
        } catch (const std::exception& failure) {
            outcome.errors += std::string(each->name_) + ": " + failure.what() + "; ";
        }
    return outcome;
}

}  // namespace game
