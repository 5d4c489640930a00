#include "game/scripting/ide/bundle/manifest.h"

#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/assets/hash.h"
#include "engine/ui/text.h"
#include "game/framework/util/small_letters.h"
#include "game/framework/util/trim.h"

namespace game {
namespace {

constexpr int kMostId = 32, kMostLabel = 64, kMostPrefix = 128, kMostPath = 200, kMostVersion = 64;
constexpr int kMostSynonyms = 16, kMostWord = 64, kMostSamplePath = 120;

bool IsLonger(std::string_view text, int most) { return engine::ui::Units(text) > most; }
bool IsBlank(std::string_view text) { return Trim(text).empty(); }
bool IsWord(std::string_view text, int most) { return !IsBlank(text) && !IsLonger(text, most); }

bool IsLower(char c) { return c >= 'a' && c <= 'z'; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

bool IsKindId(std::string_view id) {
    return !id.empty() && id.size() <= kMostId && IsLower(id[0]) &&
           std::ranges::all_of(id, [](char c) { return IsLower(c) || IsDigit(c) || c == '_' || c == '-'; });
}

bool IsBundleId(std::string_view id) {
    return id.size() == 32 && std::ranges::all_of(id, [](char c) { return IsDigit(c) || (c >= 'a' && c <= 'f'); });
}

bool LeadsAstray(std::string_view path) {
    if (path.empty() || IsLonger(path, kMostSamplePath) || path.find_first_of("\\:") != path.npos) return true;
    return std::ranges::any_of(std::views::split(path, '/'), [](const auto& part) {
        const std::string_view name(part);
        return name.empty() || name == "." || name == "..";
    });
}

std::optional<std::string> ProblemOf(const std::vector<ScriptBundleKind>& kinds) {
    using Ai = ScriptBundleAi;
    if (kinds.empty() || kinds.size() > Ai::MaxKinds)
        return fmt::format("scriptConfig.ai.kinds must have 1-{0} entries.", Ai::MaxKinds);
    if (!std::ranges::all_of(kinds, IsKindId, &ScriptBundleKind::id))
        return "scriptConfig.ai.kinds[].id must be a lowercase identifier.";
    std::set<std::string_view> ids;
    for (const ScriptBundleKind& each : kinds) ids.insert(each.id);
    if (ids.size() < kinds.size()) return "scriptConfig.ai.kinds[].id must be unique.";
    if (std::ranges::count(kinds, "", &ScriptBundleKind::pathPrefix) > 1)
        return "scriptConfig.ai.kinds: at most one kind may have no pathPrefix.";
    for (const ScriptBundleKind& each : kinds)
        if (IsLonger(each.label, kMostLabel) || IsLonger(each.pathPrefix, kMostPrefix) ||
            IsLonger(each.defaultFile, kMostPath) || IsLonger(each.contract, Ai::MaxContractChars))
            return fmt::format(
                "scriptConfig.ai.kinds '{0}': label (64), pathPrefix (128), defaultFile (200) or contract ({1}) is too "
                "long.",
                each.id, Ai::MaxContractChars);
    for (const ScriptBundleKind& each : kinds)
        if (IsLonger(each.uiContract, Ai::MaxUiContractChars))
            return fmt::format("scriptConfig.ai.kinds: uiContract is longer than {0} characters.", Ai::MaxUiContractChars);
    return std::nullopt;
}

std::optional<std::string> ProblemOf(const ScriptBundleTemplate& sample, const ScriptBundleAi& ai) {
    using Ai = ScriptBundleAi;
    if (!IsKindId(sample.kind)) return "scriptConfig.ai.templates[].kind must be a lowercase identifier.";
    if (ai.kinds && !std::ranges::count(*ai.kinds, sample.kind, &ScriptBundleKind::id))
        return "scriptConfig.ai.templates '" + sample.label + "': kind '" + sample.kind +
               "' is not one of scriptConfig.ai.kinds.";
    if (IsBlank(sample.label)) return "scriptConfig.ai.templates[].label is required.";
    if (!IsWord(sample.source, Ai::MaxTemplateChars))
        return fmt::format("scriptConfig.ai.templates '{0}': source is required (at most {1} characters).", sample.label,
                           Ai::MaxTemplateChars);
    if (IsLonger(sample.description, Ai::MaxDescriptionChars))
        return fmt::format("scriptConfig.ai.templates '{0}': description is longer than {1} characters.", sample.label,
                           Ai::MaxDescriptionChars);
    const auto isTag = [](const std::string& tag) { return IsWord(tag, Ai::MaxTagChars); };
    if (sample.tags.size() > Ai::MaxTags || !std::ranges::all_of(sample.tags, isTag))
        return fmt::format("scriptConfig.ai.templates '{0}': at most {1} tags of 1-{2} characters.", sample.label,
                           Ai::MaxTags, Ai::MaxTagChars);
    const auto isSound = [](const auto& file) {
        return Ai::IsUiFile(file.first) && !LeadsAstray(file.first) && !file.second.empty() &&
               !IsLonger(file.second, Ai::MaxSampleFileChars);
    };
    if (sample.files.size() > Ai::MaxSampleFiles || !std::ranges::all_of(sample.files, isSound))
        return fmt::format(
            "scriptConfig.ai.templates '{0}': files are at most {1} .uxml/.uss files relative to the sample's "
            "folder ({2} characters each).",
            sample.label, Ai::MaxSampleFiles, Ai::MaxSampleFileChars);
    return std::nullopt;
}

}  // namespace

// ---- What a service asks of it

bool ScriptBundleManifest::IsValidGameId(std::string_view id) {
    return !id.empty() && id.size() <= kMostId && id[0] != '-' &&
           std::ranges::all_of(id, [](char c) { return IsLower(c) || IsDigit(c) || c == '-'; });
}

bool ScriptBundleAi::IsUiFile(std::string_view path) {
    const std::string name = InSmallLetters(std::string(path));
    return name.ends_with(".uxml") || name.ends_with(".uss");
}

std::optional<std::string> ScriptBundleManifest::Problem() const {
    if (!IsValidGameId(gameId))
        return "gameId is required: the id the game is registered with on the server (lowercase letters, digits, '-').";
    if (!IsBundleId(bundleId)) return "bundleId must be 32 lowercase hex characters.";
    if (ideApi < 1) return "ideApi must be 1 or more.";
    if (!IsWord(gameVersion, kMostVersion)) return "gameVersion is required (at most 64 characters).";
    return scriptConfig.ai ? scriptConfig.ai->Problem() : std::nullopt;
}

std::optional<std::string> ScriptBundleAi::Problem() const {
    if (IsLonger(guide, MaxGuideChars))
        return fmt::format("scriptConfig.ai.guide is longer than {0} characters.", MaxGuideChars);
    if (const auto problem = kinds ? ProblemOf(*kinds) : std::nullopt) return problem;
    const auto isSound = [](const auto& entry) {
        const auto& [word, others] = entry;
        return !word.empty() && !IsLonger(word, kMostWord) && others.size() <= kMostSynonyms &&
               std::ranges::all_of(others, [](const std::string& other) { return IsWord(other, kMostWord); });
    };
    if (synonyms.size() > MaxSynonyms || !std::ranges::all_of(synonyms, isSound))
        return fmt::format("scriptConfig.ai.synonyms: at most {0} entries of a word (64) to at most 16 words (64 each).",
                           MaxSynonyms);
    if (templates.size() > MaxTemplates)
        return fmt::format("scriptConfig.ai.templates has more than {0} entries.", MaxTemplates);
    for (const ScriptBundleTemplate& each : templates)
        if (const auto problem = ProblemOf(each, *this)) return problem;
    return std::nullopt;
}

// ---- Where it comes from

std::string ScriptBundleManifest::ComputeBundleId(const FileDigests& files) {
    std::multimap<std::string, std::string> sorted;
    for (const auto& [name, digest] : files) sorted.emplace(InSmallLetters(name), InSmallLetters(digest));
    std::string all;
    for (const auto& [name, digest] : sorted) all += name + ":" + digest + "\n";
    return engine::Sha256(engine::AsBytes(all)).substr(0, 32);
}

std::string ScriptBundleManifest::ComputeBundleId(std::span<const engine::Path> files) {
    FileDigests digests;
    for (const engine::Path& file : files) {
        const std::optional<engine::Bytes> bytes = engine::Files::Read(file);
        if (!bytes) throw engine::Error("There is no file " + file.string());
        digests.emplace_back(file.filename().string(), engine::Sha256(*bytes));
    }
    return ComputeBundleId(digests);
}

void ScriptBundleConfig::ApplyCompileOptions(const ScriptCompileOptions& options) {
    defaultUsings = options.defaultUsings;
    deniedNamespacePrefixes = options.deniedNamespacePrefixes;
    globalNames = {options.globalNames.begin(), options.globalNames.end()};
    policyJson = options.policy ? options.policy->ToJson() : "";
    limits = options.limits;
}

std::string ScriptBundleConfig::EventCatalogToJson(const std::vector<IdeEventDescriptor>& events) {
    return Json(IdeEventDescriptor::ToList(events)).Serialize();
}

}  // namespace game
