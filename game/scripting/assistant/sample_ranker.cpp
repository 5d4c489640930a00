#include "game/scripting/assistant/sample_ranker.h"

#include "game/framework/collections/stable_sort.h"
#include "game/framework/util/trim.h"
#include "game/scripting/assistant/names.h"
#include "game/scripting/assistant/text.h"

namespace game {
namespace {

using namespace AiText;

std::string Stem(std::string term) {  // race, races and racing are all "rac"
    if (term.size() >= 6 && term.ends_with("ing")) term.resize(term.size() - 3);
    else if (term.size() >= 4 && term.ends_with('s') && !term.ends_with("ss")) term.pop_back();
    if (term.size() >= 4 && term.ends_with('e')) term.pop_back();
    return term;
}

void AddTerms(NameList& to, std::string_view text) {
    for (const std::string_view word : AiNames::Words(text, false)) to.push_back(Stem(Lowered(word)));
}

NameList QueryTerms(std::string_view request, const std::map<std::string, NameList>& synonyms) {
    const std::string lower = Lowered(request);
    NameList terms;
    AddTerms(terms, lower);
    for (const auto& [key, words] : synonyms) {
        const std::string known = Lowered(Trim(key));
        if (known.contains(' ') ? lower.contains(known) : std::ranges::count(terms, Stem(known)))
            for (const std::string& word : words) AddTerms(terms, word);
    }
    return terms;
}

bool HasUiFile(const ScriptBundleTemplate& each) {
    return std::ranges::any_of(each.files, [](const auto& file) { return EndsWith(file.first, ".uxml"); });
}

NameList DocumentTerms(const ScriptBundleTemplate& each) {
    NameList terms;
    AddTerms(terms, each.label);
    AddTerms(terms, AiNames::SplitCamelCase(each.label));
    AddTerms(terms, each.description);
    for (const std::string& tag : each.tags) AddTerms(terms, tag), AddTerms(terms, tag);
    for (const auto& [type, member] : AiNames::MembersIn(each.source)) {
        if (member[0] < 'A' || member[0] > 'Z') continue;
        terms.push_back(Lowered(std::string(type) + "." + std::string(member)));
        AddTerms(terms, AiNames::SplitCamelCase(std::string(type) + " " + std::string(member)));
    }
    if (HasUiFile(each)) terms.insert(terms.end(), {"ui", "hud", "screen"});
    return terms;
}

struct Candidate {
    const ScriptBundleTemplate* sample;
    int size = 0;
    NameList terms{};
    double score = 0;
};

int SizeOf(const ScriptBundleTemplate& each) {
    int size = LengthOf(each.source);
    for (const auto& [path, text] : each.files) size += LengthOf(path) + LengthOf(text);
    return size;
}

// Words that few of the others have count most, and long texts have no advantage (BM25).
void Score(std::vector<Candidate>& all, const std::set<std::string>& query) {
    double mean = 0;
    for (const Candidate& each : all) mean += double(each.terms.size()) / double(all.size());
    for (const std::string& term : query) {
        const double having =
            double(std::ranges::count_if(all, [&](const Candidate& each) { return std::ranges::count(each.terms, term); }));
        const double rarity = std::log((double(all.size()) - having + 0.5) / (having + 0.5) + 1);
        for (Candidate& each : all) {
            const double often = double(std::ranges::count(each.terms, term));
            const double length = double(each.terms.size()) / std::max(1.0, mean);
            if (often > 0) each.score += rarity * often * 2.2 / (often + 1.2 * (0.25 + 0.75 * length));
        }
    }
}

}  // namespace

bool ScriptSampleRanker::RequirementsMet(const ScriptBundleTemplate& each, const NameList& capabilities) {
    return std::ranges::all_of(each.requirements,
                               [&](const std::string& id) { return std::ranges::count(capabilities, id); });
}

std::vector<const ScriptBundleTemplate*> ScriptSampleRanker::PickSamples(const std::vector<ScriptBundleTemplate>& samples,
                                                                         const std::map<std::string, NameList>& synonyms,
                                                                         const Wanted& wanted) {
    std::vector<Candidate> all;
    for (const ScriptBundleTemplate& each : samples)
        if ((wanted.kind.empty() || each.kind == wanted.kind) && RequirementsMet(each, wanted.capabilities))
            if (const int size = SizeOf(each); size <= wanted.budget) all.push_back({&each, size, DocumentTerms(each)});
    if (wanted.count <= 0 || all.empty()) return {};
    const NameList terms = QueryTerms(wanted.request, synonyms);
    Score(all, {terms.begin(), terms.end()});
    StableSort(all, [](const Candidate& a, const Candidate& b) {
        return a.score != b.score ? a.score > b.score : a.size < b.size;
    });

    std::vector<const Candidate*> picked;
    int total = 0;
    for (const Candidate& each : all) {
        if (each.score <= 0 || int(picked.size()) == wanted.count) break;
        if (total + each.size > wanted.budget) continue;
        picked.push_back(&each);
        total += each.size;
    }
    if (picked.empty()) {
        picked.push_back(&*std::ranges::min_element(all, {}, &Candidate::size));
        total = picked[0]->size;
    }
    const auto hasUi = [](const Candidate* each) { return HasUiFile(*each->sample); };
    const auto withUi = std::ranges::find_if(all, [&](const Candidate& each) { return hasUi(&each); });
    if (wanted.ui && withUi != all.end() && std::ranges::none_of(picked, hasUi)) {
        while (!picked.empty() && (int(picked.size()) >= wanted.count || total + withUi->size > wanted.budget)) {
            total -= picked.back()->size;
            picked.pop_back();
        }
        picked.push_back(&*withUi);  // no other sample fits beside it
    }
    std::vector<const ScriptBundleTemplate*> result;
    for (const Candidate* each : picked) result.push_back(each->sample);
    return result;
}

}  // namespace game
