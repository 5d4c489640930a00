#include "game/scripting/assistant/docs_index.h"

#include <fmt/format.h>

#include "game/framework/collections/stable_sort.h"
#include "game/framework/util/trim.h"
#include "game/scripting/assistant/names.h"
#include "game/scripting/assistant/sample_ranker.h"
#include "game/scripting/assistant/text.h"

namespace game {
namespace {

using namespace AiText;
using Members = std::vector<const ScriptApiMember*>;

bool IsSame(std::string_view a, std::string_view b) { return Lowered(a) == Lowered(b); }

// Groups members of the same name, in the order in which the names first appear.
std::vector<Members> Grouped(const ScriptApiType& type) {
    std::vector<Members> groups;
    for (const ScriptApiMember& member : type.members) {
        const auto known = std::ranges::find_if(groups, [&](const Members& all) { return all[0]->name == member.name; });
        if (known != groups.end()) known->push_back(&member);
        else groups.push_back({&member});
    }
    return groups;
}

std::string MemberLine(const ScriptApiType& type, const Members& overloads) {
    NameList signatures;
    for (const ScriptApiMember* member : overloads) {
        std::string signature = type.name + "." + member->signature;
        if (member->isStatic) signature += " (static)";
        if (member->readOnly) signature += " (read-only)";
        if (!std::ranges::count(signatures, signature)) signatures.push_back(std::move(signature));
    }
    std::string line = fmt::format("{}", fmt::join(signatures, " | "));
    const auto described =
        std::ranges::find_if(overloads, [](const ScriptApiMember* member) { return !member->description.empty(); });
    if (described != overloads.end()) {
        line += " — " + (*described)->description;
        if (!(*described)->example.empty()) line += " e.g. " + CollapseSpaces((*described)->example);
    }
    return line;
}

std::string TypeText(const ScriptApiType& type, bool withMembers) {
    std::string text = type.kind + " " + type.name;
    if (!type.description.empty()) text += " — " + type.description;
    if (!type.example.empty()) text += fmt::format("\nExample: {}", Trim(type.example));
    if (withMembers)
        for (const Members& group : Grouped(type)) text += "\n" + MemberLine(type, group);
    return text;
}

std::string EventLine(const IdeEventDescriptor& event) {
    const std::string subscribe = event.subscribe.empty() ? "" : fmt::format(" [subscribe: {}]", event.subscribe);
    return fmt::format("void {}({}){} — {}", event.name, event.parameters, subscribe, event.description);
}

NameList SearchWords(std::string_view text) {
    NameList words;
    for (const std::string_view word : AiNames::Words(text, true))
        if (std::string lower = Lowered(word); !std::ranges::count(words, lower)) words.push_back(std::move(lower));
    return words;
}

// A word in the name counts as five in the text.
int WordScore(const NameList& words, std::string_view name, std::string_view text) {
    const std::string lowerName = Lowered(name), lowerText = Lowered(text);
    int score = 0;
    for (const std::string& word : words) {
        if (lowerName.contains(word)) score += 5;
        std::size_t at = 0;
        for (int found = 0; found < 5 && (at = lowerText.find(word, at)) != lowerText.npos; found++, at += word.size())
            score++;
    }
    return score;
}

template <class T> struct Scored {
    int score;
    T what;
};

template <class T> void KeepBest(std::vector<Scored<T>>& all, int most) {
    std::erase_if(all, [](const Scored<T>& each) { return each.score <= 0; });
    StableSort(all, std::greater(), &Scored<T>::score);
    if (int(all.size()) > most) all.erase(all.begin() + most, all.end());
}

}  // namespace

ScriptDocsIndex::ScriptDocsIndex(const ScriptingProfile& profile)
    : title_(profile.title),
      types_(profile.BuildApiReference()),
      events_(profile.eventCatalog),
      kinds_(profile.kinds),
      synonyms_(profile.synonyms) {
    Section section;
    const auto close = [&] {
        if (!Trim(section.text).empty()) guide_.push_back(section);
    };
    for (const auto range : std::views::split(profile.guide, '\n')) {
        std::string_view line(range);
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.starts_with("## ")) {
            close();
            section = {std::string(Trim(line.substr(3))), ""};
        }
        section.text.append(line) += '\n';
    }
    close();

    if (profile.templates)
        for (const ScriptTemplate& each : profile.templates().Templates())
            templates_.push_back({each.kind, each.label, each.source, each.description, {}, each.files, {}});
    for (const ScriptBundleTemplate& each : profile.aiTemplates)
        if (std::ranges::none_of(templates_, [&](const auto& known) { return IsSame(known.label, each.label); }))
            templates_.push_back(each);
}

std::string ScriptDocsIndex::SearchDocs(std::string_view query, int limit) const {
    const NameList words = SearchWords(query);
    if (words.empty()) return "Give some words to search for.";
    std::vector<Scored<std::string>> found;
    for (const Section& section : guide_)
        found.push_back({WordScore(words, section.heading, section.text), fmt::format("Guide: {}", Trim(section.text))});
    for (const ScriptApiType& type : types_) {
        found.push_back({WordScore(words, type.name, type.description), TypeText(type, false)});
        for (const Members& group : Grouped(type)) {
            std::string descriptions;
            for (const ScriptApiMember* member : group) descriptions += member->description + " ";
            found.push_back({WordScore(words, type.name + "." + group[0]->name, descriptions), MemberLine(type, group)});
        }
    }
    for (const IdeEventDescriptor& event : events_)
        found.push_back({WordScore(words, event.name, event.description), "Callback: " + EventLine(event)});
    KeepBest(found, limit);
    if (found.empty())
        return fmt::format("Nothing matches \"{}\". Try other words, or get_api with a type name: {}", query,
                           DocumentedTypes());
    std::string text;
    for (const Scored<std::string>& each : found) text += (text.empty() ? "" : "\n\n---\n\n") + CutMarked(each.what, 2500);
    return text;
}

std::string ScriptDocsIndex::DocumentedTypes() const {
    NameList names;
    for (const ScriptApiType& type : types_)
        if (!type.description.empty()) names.push_back(type.name);
    return fmt::format("{}", fmt::join(names, ", "));
}

bool ScriptDocsIndex::Documents(std::string_view type) const {
    return std::ranges::count(types_, type, &ScriptApiType::name);
}

std::string ScriptDocsIndex::GetApi(std::string_view asked) const {
    const std::string_view name = Trim(asked), typeName = name.substr(0, name.find('.'));
    std::string_view memberName = name.substr(std::min(name.size(), typeName.size() + 1));
    auto type = std::ranges::find_if(types_, [&](const ScriptApiType& each) { return IsSame(each.name, typeName); });
    if (type == types_.end()) {
        type = std::ranges::find_if(types_, [&](const ScriptApiType& each) { return IsSame(each.fullName, name); });
        memberName = {};
    }
    if (type == types_.end())
        return fmt::format("No documented type \"{}\". Documented types: {}", typeName, DocumentedTypes());
    if (memberName.empty() || type->fullName == name) return TypeText(*type, true);
    NameList names;
    for (const Members& group : Grouped(*type)) {
        if (IsSame(group[0]->name, memberName)) return MemberLine(*type, group);
        names.push_back(group[0]->name);
    }
    return fmt::format("{} has no member \"{}\". Its members: {}", type->name, memberName, fmt::join(names, ", "));
}

std::string ScriptDocsIndex::ReadTemplate(std::string_view name) const {
    NameList labels;
    for (const ScriptBundleTemplate& each : templates_) {
        labels.push_back(each.label);
        if (!IsSame(each.label, Trim(name))) continue;
        std::string text = each.source;
        for (const auto& [path, content] : each.files) text += fmt::format("\n\n// {}\n{}", path, content);
        return text;
    }
    return fmt::format("No template \"{}\". Templates: {}", name, fmt::join(labels, ", "));
}

std::string ScriptDocsIndex::ListTemplates(std::string_view kind, const NameList& capabilities) const {
    NameList lines;
    for (const ScriptBundleTemplate& each : templates_)
        if ((kind.empty() || each.kind == kind) && ScriptSampleRanker::RequirementsMet(each, capabilities)) {
            const std::string_view about = Trim(each.description);
            lines.push_back(fmt::format("{} ({}){}{}", each.label, each.kind, about.empty() ? "" : ": ", about));
        }
    if (!lines.empty()) return fmt::format("{}", fmt::join(lines, "\n"));
    return kind.empty() ? "No templates." : fmt::format("No templates for kind {}.", kind);
}

std::string ScriptDocsIndex::ListEvents() const {
    if (events_.empty()) return "This game declares no callbacks.";
    NameList lines;
    for (const IdeEventDescriptor& event : events_)
        lines.push_back((event.category.empty() ? "" : "[" + event.category + "] ") + EventLine(event));
    return fmt::format("{}", fmt::join(lines, "\n"));
}

std::string ScriptDocsIndex::GuideFor(std::string_view text, int count, int budget) const {
    const NameList words = SearchWords(text);
    std::vector<Scored<std::string_view>> found;
    for (const Section& section : guide_)
        found.push_back({WordScore(words, section.heading, section.text), Trim(section.text)});
    KeepBest(found, count);
    std::string gathered;
    for (const Scored<std::string_view>& each : found) {
        const int length = LengthOf(gathered);
        const bool fits = length + LengthOf(each.what) <= budget;
        gathered += (fits ? std::string(each.what) : CutMarked(each.what, std::max(0, budget - 40 - length))) + "\n\n";
    }
    return std::string(Trim(gathered));
}

std::string ScriptDocsIndex::ApiNotesFor(const std::vector<std::string_view>& texts, int budget) const {
    std::map<std::string_view, std::set<std::string_view>> named;
    for (const std::string_view text : texts)
        for (const AiNames::Member& member : AiNames::MembersIn(text)) named[member.type].insert(member.name);
    std::string notes;
    for (const ScriptApiType& type : types_) {
        const auto known = named.find(type.name);
        if (known == named.end()) continue;
        for (const Members& group : Grouped(type)) {
            if (!known->second.contains(group[0]->name)) continue;
            const std::string line = MemberLine(type, group);
            if (LengthOf(notes) + LengthOf(line) + 1 > budget) return notes;
            notes += (notes.empty() ? "" : "\n") + line;
        }
    }
    return notes;
}

const ScriptBundleKind* ScriptDocsIndex::KindOfId(std::string_view id) const {
    const auto found = std::ranges::find(kinds_, id, &ScriptBundleKind::id);
    return found == kinds_.end() ? nullptr : &*found;
}

const ScriptBundleKind* ScriptDocsIndex::KindForPath(std::string_view path) const {
    std::string plain(path);
    std::ranges::replace(plain, '\\', '/');
    const ScriptBundleKind* best = nullptr;
    for (const ScriptBundleKind& kind : kinds_)
        if (plain.contains(kind.pathPrefix) && (!best || kind.pathPrefix.size() > best->pathPrefix.size())) best = &kind;
    return best;
}

}  // namespace game
