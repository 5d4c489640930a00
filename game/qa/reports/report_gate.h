#pragma once

#include <array>
#include <string>
#include <string_view>

namespace game {

// Failures come in swarms: the same one in every frame, or many because of one. This lets each through once in 30 s, and any of
// them at most every 5 s.
class ReportGate {
public:
    enum class Verdict { Send, Drop, Defer };

    struct Passed {
        Verdict verdict;
        int repeats = 0;  // how many equal reports were dropped since the last one that was let through
    };

    Passed Judge(std::string_view title, double now);  // seconds
    bool MaySend(double now) const { return now - sent_ >= kSpacing; }
    void Sent(double now) { sent_ = now; }

private:
    static constexpr double kSpacing = 5, kSame = 30;

    struct Recent {
        std::string title;
        double at = -1e9;
        int dropped = 0;
    };
    std::array<Recent, 8> recent_;
    double sent_ = -1e9;
};

}  // namespace game
