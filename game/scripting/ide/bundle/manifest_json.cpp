// A manifest as JSON, and back. `Members` lists the members of each part once, in the order of the text, for both ways.
#include "game/scripting/ide/bundle/manifest.h"

namespace game {
namespace {

// A part of the manifest that is filled from a text, or a const one that is written.
template <class T, class Part>
concept Either = std::same_as<std::remove_const_t<T>, Part>;

template <class Text> struct Inner {  // a text that holds JSON, and stands in the manifest as JSON
    Text& json;
};

void Members(auto&& each, Either<ScriptExecutionLimits> auto& limits) {
    each("maxInstructions", limits.maxInstructions);
    each("wallClockBudgetMs", limits.wallClockBudgetMs);
    each("wallClockCheckInterval", limits.wallClockCheckInterval);
    each("maxAllocationElements", limits.maxAllocationElements);
    each("maxTotalAllocationElements", limits.maxTotalAllocationElements);
}

void Members(auto&& each, Either<ScriptBundleKind> auto& kind) {
    each("id", kind.id);
    each("label", kind.label);
    each("pathPrefix", kind.pathPrefix);
    each("defaultFile", kind.defaultFile);
    each("contract", kind.contract);
    each("uiContract", kind.uiContract);
}

void Members(auto&& each, Either<ScriptBundleTemplate> auto& sample) {
    each("kind", sample.kind);
    each("label", sample.label);
    each("source", sample.source);
    each("description", sample.description);
    each("tags", sample.tags);
    each("files", sample.files);
}

void Members(auto&& each, Either<ScriptBundleAi> auto& ai) {
    each("guide", ai.guide);
    each("kinds", ai.kinds);
    each("templates", ai.templates);
    each("synonyms", ai.synonyms);
}

void Members(auto&& each, Either<IdeCommandInput> auto& input) {
    each("name", input.name);
    each("label", input.label);
    each("placeholder", input.placeholder);
    each("multiline", input.multiline);
    each("default", input.byDefault);
}

void Members(auto&& each, Either<IdeCommand> auto& command) {
    each("id", command.id);
    each("label", command.label);
    each("tooltip", command.tooltip);
    each("inputs", command.inputs);
}

void Members(auto&& each, Either<ScriptBundleConfig> auto& config) {
    each("title", config.title);
    each("workspaceLabel", config.workspaceLabel);
    each("preamble", config.preamble);
    each("defaultUsings", config.defaultUsings);
    each("deniedNamespacePrefixes", config.deniedNamespacePrefixes);
    each("trustLevel", config.trustLevel);
    each("globalNames", config.globalNames);
    each("universe", config.universe);
    each("apiReferenceTypes", config.apiReferenceTypes);
    each("docAttribute", config.docAttribute);
    each("apiReferenceDescriptions", config.apiReferenceDescriptions);
    each("apiReferenceExamples", config.apiReferenceExamples);
    each("eventCatalogJson", config.eventCatalogJson);
    each("commands", config.commands);
    each("policy", Inner{config.policyJson});
    each("limits", config.limits);
    each("ai", config.ai);
}

void Members(auto&& each, Either<ScriptBundleManifest> auto& manifest) {
    each("gameId", manifest.gameId);
    each("bundleId", manifest.bundleId);
    each("ideApi", manifest.ideApi);
    each("gameVersion", manifest.gameVersion);
    each("platform", manifest.platform);
    each("createdAt", manifest.createdAt);
    each("scriptConfig", manifest.scriptConfig);
}

struct Writer {
    template <class Part> static Json::Map MapOf(const Part& part) {
        // Leaves out members without a value, for which others write null
        constexpr bool kLeavesOut = std::same_as<Part, ScriptBundleConfig>;
        Json::Map map;
        Members(
            [&](const char* key, const auto& member) {
                if (Json value = ValueOf(member); !kLeavesOut || !value.IsNull()) map.Set(key, std::move(value));
            },
            part);
        return map;
    }

    static Json ValueOf(const std::string& text) { return text.empty() ? Json() : Json(text); }
    static Json ValueOf(const Inner<const std::string>& text) { return Json::Parse(text.json); }
    static Json ValueOf(const NameList& texts) { return Json::List(texts.begin(), texts.end()); }
    static Json ValueOf(const TextMap& texts) { return texts.empty() ? Json() : Json(Json::Map::Of(texts)); }
    static Json ValueOf(const std::vector<IdeCommand>& commands) { return IdeCommand::ToList(commands); }
    static Json ValueOf(const std::map<std::string, NameList>& lists) {
        Json::Map map;
        for (const auto& [key, texts] : lists) map.Set(key, ValueOf(texts));
        return map.IsEmpty() ? Json() : Json(std::move(map));
    }
    template <class T> static Json ValueOf(const std::optional<T>& value) { return value ? ValueOf(*value) : Json(); }
    template <class T> static Json ValueOf(const std::vector<T>& parts) {
        Json::List list;
        for (const T& each : parts) list.push_back(MapOf(each));
        return list;
    }
    template <class T> static Json ValueOf(const T& other) {
        if constexpr (std::is_arithmetic_v<T>) return other;
        else return MapOf(other);
    }
};

// What is missing or of another kind leaves the member empty: Problem says what is wrong with that.
struct Reader {
    template <class Part> static void Read(Part& part, const Json::Map& from) {
        Members([&](const char* key, auto&& member) { Take(member, from, key); }, part);
    }

    static void Take(std::string& text, const Json::Map& from, const char* key) { text = from.GetString(key); }
    static void Take(bool& value, const Json::Map& from, const char* key) { value = from.GetBool(key); }
    static void Take(int& number, const Json::Map& from, const char* key) { number = from.GetInt(key); }
    static void Take(int64_t& number, const Json::Map& from, const char* key) { number = from.GetLong(key); }
    static void Take(double& number, const Json::Map& from, const char* key) { number = from[key].AsNumber().value_or(0); }
    static void Take(Inner<std::string>& text, const Json::Map& from, const char* key) {
        text.json = from[key].IsNull() ? "" : from[key].Serialize();
    }
    static void Take(NameList& texts, const Json::Map& from, const char* key) {
        texts.clear();
        if (const Json::List* list = from[key].AsList())
            for (const Json& each : *list) texts.push_back(each.AsText() ? *each.AsText() : "");
    }
    static void Take(TextMap& texts, const Json::Map& from, const char* key) {
        texts.clear();
        if (const Json::Map* map = from[key].AsMap())
            for (const auto& [name, text] : *map) texts[name] = text.AsText() ? *text.AsText() : "";
    }
    static void Take(std::map<std::string, NameList>& lists, const Json::Map& from, const char* key) {
        lists.clear();
        if (const Json::Map* map = from[key].AsMap())
            for (const auto& [name, texts] : *map) {
                Take(lists[name], *map, name.c_str());
                if (!texts.AsList()) lists[name] = {""};  // something else than a list is a mistake, unlike an empty list
            }
    }
    template <class T> static void Take(std::vector<T>& parts, const Json::Map& from, const char* key) {
        parts.clear();
        if (const Json::List* list = from[key].AsList())
            for (const Json& each : *list)
                if (each.AsMap()) Read(parts.emplace_back(), *each.AsMap());
    }
    template <class T> static void Take(std::optional<T>& value, const Json::Map& from, const char* key) {
        constexpr bool kIsList = requires(T list) { list.emplace_back(); };
        value.reset();
        if (kIsList ? bool(from[key].AsList()) : bool(from[key].AsMap())) Take(value.emplace(), from, key);
    }
    template <class Part> static void Take(Part& part, const Json::Map& from, const char* key) {
        if (from[key].AsMap()) Read(part, *from[key].AsMap());
    }
};

}  // namespace

Json::Map ScriptBundleManifest::ToDictionary() const { return Writer::MapOf(*this); }

ScriptBundleManifest ScriptBundleManifest::Parse(std::string_view json) {
    ScriptBundleManifest manifest;
    Reader::Read(manifest, Json::ParseObject(json));
    std::string& level = manifest.scriptConfig.trustLevel;
    if (level.empty()) level = ScriptBundleConfig().trustLevel;
    return manifest;
}

}  // namespace game
