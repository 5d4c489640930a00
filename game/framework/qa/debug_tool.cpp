#include "game/framework/qa/debug_tool.h"

#include <algorithm>
#include <tuple>

#include "game/framework/qa/tester_role.h"

namespace game {

static const DebugTool* first = nullptr;  // tools are made before main, in any order

DebugTool::DebugTool(std::string category, std::string name)
    : category(std::move(category)), name(std::move(name)), next_(first) {
    first = this;
}
DebugTool::DebugTool(std::string category, std::string name, std::function<void()> press, std::string description)
    : DebugTool(std::move(category), std::move(name)) {
    this->press = std::move(press), this->description = std::move(description);
}
DebugTool::DebugTool(std::string category, std::string name, std::function<bool()> isOn, std::function<void(bool)> set,
                     std::string description)
    : DebugTool(std::move(category), std::move(name)) {
    toggle = {std::move(isOn), std::move(set)}, this->description = std::move(description);
}
DebugTool::DebugTool(std::string category, std::string name, double least, double most, std::function<double()> now,
                     std::function<void(double)> set)
    : DebugTool(std::move(category), std::move(name)) {
    slider = {least, most, std::move(now), std::move(set)};
}
DebugTool::DebugTool(std::string category, std::string name, Number number)
    : DebugTool(std::move(category), std::move(name)) {
    this->number = std::move(number);
}
DebugTool::DebugTool(std::string category, std::string name, std::function<std::string()> now,
                     std::function<void(std::string)> set)
    : DebugTool(std::move(category), std::move(name)) {
    text = {std::move(now), std::move(set)};
}

static bool MayUse(const DebugTool& tool) { return !tool.forTeam || RoleState::IsInternal(); }

std::vector<const DebugTool*> DebugTool::All() {
    std::vector<const DebugTool*> all;
    for (const DebugTool* tool = first; tool; tool = tool->next_)
        if (MayUse(*tool)) all.push_back(tool);
    std::ranges::sort(all, {}, [](const DebugTool* tool) { return std::tie(tool->category, tool->name); });
    return all;
}

void DebugTool::Withdraw() const {
    const DebugTool** place = &first;
    while (*place && *place != this) place = &(*place)->next_;
    if (*place) *place = next_;
}

const DebugTool* DebugTool::Find(std::string_view name, std::string_view category) {
    for (const DebugTool* tool = first; tool; tool = tool->next_)
        if (MayUse(*tool) && tool->name == name && (category.empty() || tool->category == category)) return tool;
    return nullptr;
}

}  // namespace game
