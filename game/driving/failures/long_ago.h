#pragma once

#include <utility>

namespace game {

// While one lives, what fails on trucks did so some time ago: it is broken or missing, but nobody sees or hears how it
// breaks, and what fell off has gone. For the main thread.
class LongAgo {
public:
    explicit LongAgo(bool isSo = true) : before_(std::exchange(is_, is_ || isSo)) {}
    ~LongAgo() { is_ = before_; }
    LongAgo(const LongAgo&) = delete;

    static bool Is() { return is_; }

private:
    static inline bool is_ = false;
    bool before_;
};

}  // namespace game
