#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/date_time.h"
#include "game/framework/qa/snagwire_runtime.h"

namespace game {

// What Snagwire notes, and SnagwireRuntime reads. Only for use in this folder.
struct RuntimeNotes {
    static constexpr std::size_t kSteps = 128;
    // How many of them may be about memory. Each truck leaves a dozen, which would push out all other steps
    static constexpr std::ptrdiff_t kMemoryMarks = 24;

    struct Step {
        int64_t at;  // Unix milliseconds
        std::string category, message, data, scene;
    };
    using Texts = std::map<std::string, std::string>;

    static RuntimeNotes& Get();

    template <class F> void Change(const F& change) {
        const std::lock_guard lock(mutex);
        change(*this);
        version++;
    }
    Json StepList() const;
    Json AccountList() const;

    std::mutex mutex;  // protects everything below
    std::atomic<uint64_t> version = 0;
    const engine::DateTime since = engine::DateTime::Now();
    std::string scene, userId, linkedSession;
    Texts tags, context, linkedTags;
    std::map<std::string, std::pair<std::string, std::string>> accounts;  // by provider: name, address
    std::deque<Step> steps;
    std::vector<SnagwireAttachmentRule> rules;
    Texts variables;
    int64_t clockOffset = 0, clockTrip = -1;  // ms; -1: nobody has compared the clocks
};

}  // namespace game
