#include "game/scripting/host/properties.h"

#include <nlohmann/json.hpp>

#include "engine/core/error.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/host/stored_number.h"

namespace game {
namespace {

using enum ScriptPropertyKind;
using Json = nlohmann::json;

std::optional<std::vector<std::string>> ParseList(std::string_view stored) {
    std::vector<std::string> items;
    if (stored.empty()) return items;
    const Json list = Json::parse(stored, nullptr, false);
    if (!list.is_array()) return {};
    for (const Json& item : list) {
        if (!item.is_string() || item == "") return {};
        items.push_back(item);
    }
    return items;
}

}  // namespace

bool ScriptPropertyInfo::Accepts(std::string_view stored) const {
    switch (kind) {
        case Int: return StoredNumber<int>(stored).has_value();
        case Float: return StoredNumber<float>(stored).has_value();
        case Color: return ScriptColor::TryParseHtml(stored).has_value();
        case ObjectList: return ParseList(stored).has_value();
        default: return true;
    }
}

std::string ScriptPropertyInfo::ValueOrDefault(const TextMap& values) const {
    const auto stored = values.find(field);
    return stored != values.end() && !stored->second.empty() && Accepts(stored->second) ? stored->second : byDefault;
}

engine::Value ScriptPropertyInfo::ToScalar(const std::string& stored) const {
    switch (kind) {
        case Int: return StoredNumber<int>(stored).value_or(0);
        case Float: return StoredNumber<float>(stored).value_or(0);
        case Bool: return stored == "1";
        case Color: return ScriptColor::TryParseHtml(stored).value_or(engine::Colour());
        default: return stored;
    }
}

std::vector<std::string> ScriptPropertyInfo::ListItems(std::string_view stored) {
    return ParseList(stored).value_or(std::vector<std::string>());
}

std::string ScriptPropertyInfo::FormatList(const std::vector<std::string>& items) {
    return Json(items).dump(-1, ' ', false, Json::error_handler_t::replace);
}

ScriptPropertyTypeMap ScriptPropertyTypeMap::Primitives() {
    return ScriptPropertyTypeMap().Add(Int, {"int"}).Add(Float, {"float"}).Add(Bool, {"bool"}).Add(Text, {"string"});
}

ScriptPropertyTypeMap& ScriptPropertyTypeMap::Add(ScriptPropertyKind kind, const std::vector<std::string>& typeNames) {
    return Add([kind](std::string_view) { return kind; }, typeNames);
}

ScriptPropertyTypeMap& ScriptPropertyTypeMap::Add(ByFieldName byFieldName, const std::vector<std::string>& typeNames) {
    if (!byFieldName) throw engine::NullArgument("byFieldName");
    if (typeNames.empty()) throw engine::ArgumentError("At least one type name.", "typeNames");
    for (const std::string& name : typeNames) kinds_[name] = byFieldName;
    describedNames_.push_back(typeNames.front());
    return *this;
}

std::optional<ScriptPropertyKind> ScriptPropertyTypeMap::TryKindOf(const std::string& typeName,
                                                                   std::string_view fieldName) const {
    const auto found = kinds_.find(typeName);
    return found == kinds_.end() ? std::nullopt : std::optional(found->second(fieldName));
}

std::string ScriptPropertyTypeMap::Describe() const {
    std::string text;
    for (const std::string& name : describedNames_)
        text += (text.empty() ? "" : &name == &describedNames_.back() ? " or " : ", ") + name;
    return text;
}

}  // namespace game
