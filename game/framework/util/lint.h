#pragma once

#include <algorithm>

namespace game {

// A number that goes round: after the largest comes the smallest. For menus that one steps through.
class lint {
public:
    // `initial` may lie outside the limits
    lint(int min, int max, int initial = 0) : min_(min), max_(max), value_(initial) {}

    int Value() const { return value_; }
    void SetValue(int value) { value_ = std::max(min_, std::min(value, max_)); }
    int Next() { return Step(value_ == max_ ? min_ : value_ + 1); }
    int Previous() { return Step(value_ == min_ ? max_ : value_ - 1); }

private:
    int Step(int value) {
        SetValue(value);
        return value_;
    }

    int min_, max_, value_;
};

}  // namespace game
