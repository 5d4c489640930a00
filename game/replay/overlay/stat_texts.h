#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "game/framework/localization/language.h"
#include "game/replay/edit/replay_meta.h"

// Texts for the facts of a run, as graphics show them.
namespace game::overlays {

inline std::string Loc(KeyText key, KeyText english) { return Language::GetTranslation(LanguageKey(key, english)); }

std::string Grouped(int64_t);          // "12,500"
std::string ClockText(float seconds);  // "1:23.46"
std::string TenthsText(int tenths);    // "1:15.3"
std::string VenueName(const ReplayMeta&);
std::string InOneLine(std::span<const std::string> facts);  // "By Anna  ·  0:24  ·  3 views"

struct Stat {
    std::string label, value;  // no value: there is nothing to say
};
Stat StatParts(const ReplayMeta&, std::string_view stat);
std::string StatText(const ReplayMeta&, std::string_view stat);  // the parts joined to one line

// Turns progress, from 0 to 1, into the text of a number that counts up. Empty: it doesn't count.
using Counter = std::function<std::string(float)>;
Counter StatCounter(const ReplayMeta&, std::string_view stat);
Counter TypedCounter(const ReplayOverlay&);  // for a "score" whose text is a number

}  // namespace game::overlays
