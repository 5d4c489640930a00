#include "game/editor/inspector/presets/parse_query_preset_options.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "game/framework/assets/resource_handle.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Inspector {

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
    if (_loading) {
        while (_loading) co_await NextFrame(cancel);
        co_return;
    }
    if (_className.empty()) co_return Log::Error("[ParseQueryPresetOptions] Configure ClassName before LoadAsync.");

    _loading = true;
    const auto loading = HoldUntil([this] { _loading = false; });  // also when the task is stopped
    try {
        co_await Fill(cancel);
    } catch (const Cancelled&) {
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("[ParseQueryPresetOptions] Query '{}' failed: {}", _className, failure.what()));
    }
}

Task<> ParseQueryPresetOptions::Fill(Cancel cancel) {
    Query query;
    query.Limit(_limit);
    if (_filter) _filter(query);
    const std::vector<Record> found = co_await _find(std::move(query), cancel);
    if (cancel.Requested()) co_return;

    _items.clear();
    _objectsByKey.clear();
    for (const Record& record : found) AddObject(record, false);
    co_await AddCurrentSelection(cancel);
    RaiseDataChanged();
}

Task<> ParseQueryPresetOptions::AddCurrentSelection(Cancel cancel) {
    const std::string key = CurrentSelectionKey ? CurrentSelectionKey() : "";
    if (key.empty() || GetObject(key)) co_return;
    try {
        const Record record = co_await _get(key, cancel);
        if (!cancel.Requested()) AddObject(record, true);
    } catch (const Cancelled&) {
    } catch (const std::exception& failure) {
        Log::Warning(
            fmt::format("[ParseQueryPresetOptions] Current selection '{}' was not available: {}", key, failure.what()));
    }
}

void ParseQueryPresetOptions::AddObject(const Record& record, bool inFront) {
    if (!record || record->Id().empty() || !_objectsByKey.emplace(record->Id(), record).second) return;
    std::string name = _nameField.empty() || !(*record)[_nameField] ? record->Id() : (*record)[_nameField].Text();
    if (name.find_first_not_of(" \t\r\n") == name.npos) name = "(no name)";
    _items.insert(inFront ? _items.begin() : _items.end(), {record->Id(), std::move(name), false});
}

ParseQueryPresetOptions::Record ParseQueryPresetOptions::GetObject(std::string_view id) const {
    const auto found = _objectsByKey.find(id);
    return found == _objectsByKey.end() ? nullptr : found->second;
}

void ParseQueryPresetOptions::Describe(Type<ParseQueryPresetOptions>& t) {
    t.Name("ParseQueryPresetOptions").Base<PresetPropertyOptions>();
}

}  // namespace VYRGames::RuntimeEditor::Inspector
