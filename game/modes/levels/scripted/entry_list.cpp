#include "game/modes/levels/scripted/entry_list.h"

#include <nlohmann/json.hpp>

#include "game/framework/util/random_id.h"

namespace game::EntryList {
namespace {

using Json = nlohmann::ordered_json;

// A member that is missing or null keeps its default.
template <class T> void Take(const nlohmann::json& object, const char* member, T& into) {
    if (const auto found = object.find(member); found != object.end() && !found->is_null()) into = found->get<T>();
}

ScriptEntryPtr EntryOf(const nlohmann::json& object) {
    const auto entry = std::make_shared<ScriptEntry>();
    Take(object, "id", entry->id);
    Take(object, "enabled", entry->enabled);
    Take(object, "name", entry->name);
    Take(object, "source", entry->source);
    Take(object, "properties", entry->values);
    Take(object, "aiTrucks", entry->aiTrucks);
    Take(object, "modeRef", entry->modeRef);
    Take(object, "edition", entry->edition);
    Take(object, "template", entry->templateName);
    Take(object, "scope", entry->scope);
    Take(object, "files", entry->files);
    return entry;
}

Json JsonOf(const ScriptEntry& entry) {
    const auto orNull = [](const std::string& text) { return text.empty() ? Json() : Json(text); };
    Json object{{"id", entry.id},
                {"enabled", entry.enabled},
                {"name", entry.name},
                {"source", entry.source},
                {"properties", entry.values},
                {"aiTrucks", entry.aiTrucks},
                {"modeRef", orNull(entry.modeRef)},
                {"template", orNull(entry.templateName)},
                {"scope", entry.scope}};
    if (!entry.edition.empty()) object["edition"] = entry.edition;
    if (!entry.files.empty()) object["files"] = entry.files;
    return object;
}

}  // namespace

std::optional<ScriptEntries> Parse(std::string_view text) try {
    ScriptEntries entries;
    if (text.empty()) return entries;
    const auto list = nlohmann::json::parse(text);
    if (!list.is_array()) return std::nullopt;
    for (const auto& object : list) {
        if (!object.is_object()) return std::nullopt;
        entries.push_back(EntryOf(object));
    }
    return entries;
} catch (const Json::exception&) {
    return std::nullopt;
}

std::string Format(const ScriptEntries& entries) {
    Json list = Json::array();
    for (const ScriptEntryPtr& entry : entries) list.push_back(JsonOf(*entry));
    return list.dump(-1, ' ', false, Json::error_handler_t::replace);
}

TextMap ParseValues(std::string_view text) try {
    return nlohmann::json::parse(text).get<TextMap>();
} catch (const Json::exception&) {
    return {};
}

std::string NewId() { return RandomId(); }  // kept for ever, since scripts store their values under it

}  // namespace game::EntryList
