#pragma once

#include <functional>
#include <memory>

#include "engine/core/cancel.h"
#include "game/framework/localization/language_key.h"

namespace game {

// The text that players see while a picture is being made: the remaining time, and after that, encouragement.
LanguageKey CountdownText(int totalSeconds, int elapsedSeconds);

// The player waits for a picture that the backend makes, behind a spinner with a countdown. They may stop waiting: then the
// token fires, and the picture is found in the history later. It ends with its scope.
class GenerationWait {
public:
    explicit GenerationWait(std::function<void()> skipped);
    GenerationWait(const GenerationWait&) = delete;
    ~GenerationWait();

    const engine::Cancel& Token() const;
    bool Skipped() const { return Token().Requested(); }

private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace game
