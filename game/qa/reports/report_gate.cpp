#include "game/qa/reports/report_gate.h"

#include <algorithm>
#include <utility>

namespace game {

ReportGate::Passed ReportGate::Judge(std::string_view title, double now) {
    auto place = std::ranges::find(recent_, title, &Recent::title);
    if (place != recent_.end() && now - place->at < kSame) return place->dropped++, Passed{Verdict::Drop};
    if (place == recent_.end()) {
        place = std::ranges::min_element(recent_, {}, &Recent::at);
        *place = {std::string(title)};
    }
    place->at = now;
    const Passed passed{MaySend(now) ? Verdict::Send : Verdict::Defer, std::exchange(place->dropped, 0)};
    if (passed.verdict == Verdict::Send) Sent(now);
    return passed;
}

}  // namespace game
