#include "game/scripting/ide/profile.h"

namespace game {
namespace {

constexpr const char *kGuideFile = "Docs/Guide.md", *kGuideId = "guide";

IdeTemplate ToIdeTemplate(const ScriptTemplate& from) {
    return {from.resource, from.label, from.description, from.source, "", from.files};
}

// Whether a template is of one of these kinds. All others are samples.
bool Belongs(const ScriptTemplate& from, const std::vector<ScriptBundleKind>& kinds) {
    return kinds.empty() || std::ranges::count(kinds, from.kind, &ScriptBundleKind::id);
}

NameList TextsOf(const Json& value) {
    NameList texts;
    if (value.AsList())
        for (const Json& each : *value.AsList())
            if (each.AsText()) texts.push_back(*each.AsText());
    return texts;
}

}  // namespace

TextMap ScriptingProfile::AllSeedFiles() const {
    TextMap files = seedFiles;
    if (layout) return files;
    if (!guide.empty()) files[kGuideFile] = guide;
    if (templates)
        for (const ScriptTemplate& each : templates().Templates()) files["Templates/" + each.resource + ".cs"] = each.source;
    return files;
}

std::optional<IdeLayout> ScriptingProfile::ResolveLayout() const {
    if (!layout) return std::nullopt;
    IdeLayout resolved = *layout;
    if (resolved.branding.title.empty()) resolved.branding.title = title;
    if (!resolved.samples && templates) {
        resolved.samples.emplace();
        for (const ScriptTemplate& each : templates().Templates())
            if (!Belongs(each, kinds)) resolved.samples->push_back(ToIdeTemplate(each));
    }
    for (IdeSection& section : resolved.sections) {
        if (section.templates || section.create != IdeCreateFlow::Template || !templates) continue;
        section.templates.emplace();
        for (const ScriptTemplate* each : templates().OfKind(section.kind.empty() ? section.id : section.kind))
            section.templates->push_back(ToIdeTemplate(*each));
    }
    if (!guide.empty() && !std::ranges::count(resolved.docs, kGuideId, &IdeDoc::id))
        resolved.docs.insert(resolved.docs.begin(), {kGuideId, "Guide", "book-open", guide});
    return resolved;
}

ScriptApiDigestInput ScriptingProfile::ToDigestInput(std::string_view kind) const {
    ScriptApiDigestInput input{.title = title + " API", .api = BuildApiReference(), .events = eventCatalog, .guide = guide};
    if (!templates) return input;
    for (const ScriptTemplate& each : templates().Templates())
        if (kind.empty() || each.kind == kind) input.examples.push_back({each.label, each.source});
    const auto found = std::ranges::find(kinds, kind, &ScriptBundleKind::id);
    input.examplesHeading = found == kinds.end() || found->label.empty() ? "scripts" : found->label;
    return input;
}

std::vector<ScriptApiType> ScriptingProfile::BuildApiReference() const {
    const ScriptCompileOptions& options = loader.compileOptions;
    return ScriptApiReference::Build(apiReferenceTypes, options.policy ? &*options.policy : nullptr,
                                     apiReferenceDescriptions, apiReferenceExamples, options.deniedNamespacePrefixes);
}

ScriptBundleConfig ScriptingProfile::ToBundleConfig() const {
    ScriptBundleConfig config{.title = title, .workspaceLabel = workspaceLabel, .preamble = loader.preamble};
    config.ApplyCompileOptions(loader.compileOptions);
    for (const engine::TypeRecord* type : apiReferenceTypes) config.apiReferenceTypes.emplace_back(type->Name());
    config.apiReferenceDescriptions = apiReferenceDescriptions;
    config.apiReferenceExamples = apiReferenceExamples;
    if (!eventCatalog.empty()) config.eventCatalogJson = ScriptBundleConfig::EventCatalogToJson(eventCatalog);
    config.commands = commands;
    if (kinds.empty() && guide.empty() && !templates) return config;
    ScriptBundleAi& ai = config.ai.emplace();
    ai.guide = guide;
    if (kinds.empty()) ai.kinds.reset();
    else ai.kinds = kinds;
    if (templates)
        ai.templates = templates().ToBundleTemplates([this](const ScriptTemplate& each) { return Belongs(each, kinds); });
    return config;
}

void ScriptingProfile::UseAiSamples(std::string_view samplesIndexJson) {
    const Json::Map index = Json::ParseObject(samplesIndexJson);
    aiTemplates.clear();
    synonyms.clear();
    if (const Json::List* list = index["templates"].AsList())
        for (const Json& each : *list) {
            if (!each.AsMap()) continue;
            const Json::Map& entry = *each.AsMap();
            TextMap files;
            if (const Json::Map* map = entry["files"].AsMap())
                for (const auto& [name, content] : *map) files[name] = content.AsText() ? *content.AsText() : "";
            aiTemplates.push_back({entry.GetString("kind"), entry.GetString("label"), entry.GetString("source"),
                                   entry.GetString("description"), TextsOf(entry["tags"]), std::move(files),
                                   TextsOf(entry["requires"])});
        }
    if (const Json::Map* map = index["synonyms"].AsMap())
        for (const auto& [word, words] : *map) synonyms[word] = TextsOf(words);
}

}  // namespace game
