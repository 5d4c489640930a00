#include "game/scripting/host/vector/icons.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#include "engine/assets/assets.h"
#include "engine/assets/data_asset.h"

namespace game::LucideIcons {
namespace {

using IconTable = std::map<std::string, std::string, std::less<>>;

IconTable ReadTable() {
    const auto* file = engine::Assets::Load<engine::TextAsset>("VyrLucide/lucide");
    if (!file) return {};
    const nlohmann::json all = nlohmann::json::parse(file->Text());
    const auto icons = all.find("icons");
    if (icons == all.end() || !icons->is_object()) return {};
    IconTable table;
    for (const auto& [id, markup] : icons->items()) table[id] = markup.is_string() ? markup.get<std::string>() : "";
    return table;
}

const IconTable& Table() {
    static const IconTable table = ReadTable();
    return table;
}

}  // namespace

std::optional<std::string> Svg(std::string_view id) {
    const auto found = Table().find(id);
    return found == Table().end() ? std::nullopt : std::optional(fmt::format("{}\n{}</svg>\n", Open, found->second));
}

bool Has(std::string_view id) { return Table().contains(id); }

std::vector<std::string> Ids() {
    std::vector<std::string> ids;
    for (const auto& [id, markup] : Table()) ids.push_back(id);
    return ids;
}

}  // namespace game::LucideIcons
