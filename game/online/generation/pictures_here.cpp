#include "game/online/generation/pictures_here.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <sstream>

#include "engine/assets/preferences.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::PicturesHere {

constexpr std::size_t kMost = 200;  // of a kind, for each player

static std::string KeyOf(std::string_view owner, std::string_view kind) {  // preference: ids with spaces between
    return fmt::format("PICTURES {} {}", kind, owner);
}

std::vector<std::string> Of(std::string_view owner, std::string_view kind) {
    std::istringstream kept(Preferences::Text(KeyOf(owner, kind)));
    return {std::istream_iterator<std::string>(kept), {}};
}

void Note(const AIGenericEvent& event) {
    const auto maker = event["user"].As<Parse::Record>();
    const std::string kind = event["targetKey"].Text();
    if (!maker || !Ownership::IsTheirs(maker->Id())) return;
    std::vector<std::string> ids = Of(maker->Id(), kind);
    if (std::ranges::count(ids, event.Id())) return;
    ids.insert(ids.begin(), event.Id());
    if (ids.size() > kMost) ids.pop_back();
    Preferences::Set(KeyOf(maker->Id(), kind), std::string_view(fmt::format("{}", fmt::join(ids, " "))));
}

std::vector<std::string> Makers(std::string_view kind) {
    std::vector<std::string> makers = Ownership::OthersHere();
    std::erase_if(makers, [kind](const std::string& owner) { return Of(owner, kind).empty(); });
    return makers;
}

}  // namespace game::PicturesHere
