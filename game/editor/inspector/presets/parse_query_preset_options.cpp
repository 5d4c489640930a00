#include "game/editor/inspector/presets/parse_query_preset_options.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/core/log.h"
#include "game/framework/assets/resource_handle.h"

using namespace engine;

namespace game {

ParseQueryPresetOptions& ParseQueryPresetOptions::Create() {
    auto& options = static_cast<ParseQueryPresetOptions&>(*RecordOf<ParseQueryPresetOptions>().Make());
    options.SetLabel("Parse");
    return options;
}

ParseQueryPresetOptions::ConfigBuilder ParseQueryPresetOptions::Configure(std::string label) {
    SetLabel(std::move(label));
    return ConfigBuilder(*this);
}

Task<> ParseQueryPresetOptions::LoadAsync(Cancel cancel) {
    if (loading_) {
        while (loading_) co_await NextFrame(cancel);
        co_return;
    }
    if (className_.empty()) co_return Log::Error("[ParseQueryPresetOptions] Configure ClassName before LoadAsync.");

    loading_ = true;
    const auto loading = HoldUntil([this] { loading_ = false; });  // even if the task is stopped
    try {
        co_await Fill(cancel);
    } catch (const Cancelled&) {
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[ParseQueryPresetOptions] Query '{}' failed: {}", className_, failure.what()));
    }
}

Task<> ParseQueryPresetOptions::Fill(Cancel cancel) {
    std::vector<Record> found;
    for (std::size_t i = 0; i < std::max<std::size_t>(filters_.size(), 1); i++) {
        Query query;
        query.Limit(limit_);
        if (i < filters_.size()) filters_[i](query);
        std::ranges::move(co_await find_(std::move(query), cancel), std::back_inserter(found));
        if (cancel.Requested()) co_return;
    }

    items_.clear();
    objectsByKey_.clear();
    for (const Record& record : found) AddObject(record, false);
    co_await AddCurrentSelection(cancel);
    RaiseDataChanged();
}

Task<> ParseQueryPresetOptions::AddCurrentSelection(Cancel cancel) {
    const std::string key = currentSelectionKey ? currentSelectionKey() : "";
    if (key.empty() || GetObject(key)) co_return;
    try {
        const Record record = co_await get_(key, cancel);
        if (!cancel.Requested()) AddObject(record, true);
    } catch (const Cancelled&) {
    } catch (const std::exception& failure) {
        Log::Warning(
            fmt::format("[ParseQueryPresetOptions] Current selection '{}' was not available: {}", key, failure.what()));
    }
}

void ParseQueryPresetOptions::AddObject(const Record& record, bool inFront) {
    if (!record || record->Id().empty() || !objectsByKey_.emplace(record->Id(), record).second) return;
    const bool isNameless = nameField_.empty() || !(*record)[nameField_];
    std::string name = !isNameless      ? (*record)[nameField_].Text()
                       : nameOfNameless ? nameOfNameless(record->Id())
                                        : record->Id();
    if (name.find_first_not_of(" \t\r\n") == name.npos) name = "(no name)";
    items_.insert(inFront ? items_.begin() : items_.end(), {record->Id(), std::move(name), false});
}

ParseQueryPresetOptions::Record ParseQueryPresetOptions::GetObject(std::string_view id) const {
    const auto found = objectsByKey_.find(id);
    return found == objectsByKey_.end() ? nullptr : found->second;
}

void ParseQueryPresetOptions::Describe(Type<ParseQueryPresetOptions>& t) {
    t.Name("ParseQueryPresetOptions").Base<PresetPropertyOptions>();
}

}  // namespace game
