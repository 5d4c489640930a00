#include "game/framework/qa/debug_tool.h"

#include <algorithm>
#include <tuple>

namespace game {

static const DebugTool* first = nullptr;  // tools are made before main, in any order

DebugTool::DebugTool(std::string_view category, std::string_view name) : category(category), name(name), next_(first) {
    first = this;
}
DebugTool::DebugTool(std::string_view category, std::string_view name, void (*press)()) : DebugTool(category, name) {
    this->press = press;
}
DebugTool::DebugTool(std::string_view category, std::string_view name, bool (*isOn)(), void (*set)(bool))
    : DebugTool(category, name) {
    toggle = {isOn, set};
}
DebugTool::DebugTool(std::string_view category, std::string_view name, double least, double most, double (*now)(),
                     void (*set)(double))
    : DebugTool(category, name) {
    slider = {least, most, now, set};
}

std::vector<const DebugTool*> DebugTool::All() {
    std::vector<const DebugTool*> all;
    for (const DebugTool* tool = first; tool; tool = tool->next_) all.push_back(tool);
    std::ranges::sort(all, {}, [](const DebugTool* tool) { return std::tie(tool->category, tool->name); });
    return all;
}

const DebugTool* DebugTool::Find(std::string_view name) {
    for (const DebugTool* tool = first; tool; tool = tool->next_)
        if (tool->name == name) return tool;
    return nullptr;
}

}  // namespace game
