#include "game/framework/util/lineage.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>
#include <ranges>

namespace game {

constexpr std::size_t kLongestText = 64 << 10;    // the backend cuts off the end of longer ones
constexpr std::size_t kMost = kLongestText / 17;  // a state is a digest of 16 letters, and stands behind a blank

bool Lineage::Knows(std::string_view earlier) const {
    return !earlier.empty() && (state == earlier || std::ranges::count(past, earlier));
}

void Lineage::GoOnTo(std::string next) {
    if (next == state) return;
    if (!state.empty()) Note(past, state);
    state = std::move(next);
}

void Lineage::GoOnFromBoth(const Lineage& other) {
    std::vector<std::string> both = other.past;
    if (!other.state.empty()) Note(both, other.state);
    for (const std::string& before : past) Note(both, before);
    std::erase(both, state);
    past = std::move(both);
}

std::string Lineage::PastText() const {
    auto first = past.end();
    for (std::size_t length = 0; first != past.begin(); first--)
        if (length += std::prev(first)->size() + 1; length > kLongestText) break;
    return fmt::format("{}", fmt::join(first, past.end(), " "));
}

Lineage Lineage::FromTexts(std::string state, std::string_view past) {
    Lineage read{std::move(state), {}};
    for (const auto before : std::views::split(past, ' '))
        if (!before.empty()) read.past.emplace_back(before.begin(), before.end());
    return read;
}

void Lineage::Note(std::vector<std::string>& states, const std::string& state) {
    std::erase(states, state);
    states.push_back(state);
    if (states.size() > kMost) states.erase(states.begin());
}

}  // namespace game
