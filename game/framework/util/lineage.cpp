#include "game/framework/util/lineage.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <ranges>

namespace game {

bool Lineage::Knows(std::string_view earlier) const {
    return !earlier.empty() && (state == earlier || std::ranges::count(past, earlier));
}

void Lineage::GoOnTo(std::string next) {
    if (next == state) return;
    if (!state.empty()) Note(past, state);
    state = std::move(next);
}

std::string Lineage::PastText() const { return fmt::format("{}", fmt::join(past, " ")); }

Lineage Lineage::FromTexts(std::string state, std::string_view past) {
    Lineage read{std::move(state), {}};
    for (const auto before : std::views::split(past, ' '))
        if (!before.empty()) read.past.emplace_back(before.begin(), before.end());
    return read;
}

void Lineage::Note(std::vector<std::string>& states, const std::string& state) {
    constexpr std::size_t kMost = 1000;
    std::erase(states, state);
    states.push_back(state);
    if (states.size() > kMost) states.erase(states.begin());
}

}  // namespace game
