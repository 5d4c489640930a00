#include "game/scripting/ide/language_service.h"

#include <fmt/format.h>

#include <charconv>

#include "game/scripting/host/ui/markup.h"
#include "game/scripting/ide/language/analysis.h"
#include "game/scripting/ide/language/display.h"
#include "game/scripting/ide/language/slips.h"
#include "game/scripting/vm/heap.h"

namespace game {
namespace {

using namespace scripting;

constexpr std::string_view kFence = "```csharp\n", kFenceEnd = "\n```";

Json Diagnostic(std::string_view severity, int line, int column, int length, std::string_view message,
                std::string_view code) {
    return Json::Map{{"severity", severity}, {"line", line}, {"column", column}, {"endColumn", column + std::max(1, length)},
                     {"message", message},   {"code", code}};
}

bool EndsWith(std::string_view path, std::string_view ending) {
    return path.size() >= ending.size() &&
           std::ranges::equal(path.substr(path.size() - ending.size()), ending, {},
                              [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
}

Json::List DocumentDiagnostics(std::string_view path, std::string_view text) {
    Json::List all;
    for (const UiDiagnostic& each : UiMarkup::Diagnostics(path, text)) {
        if (each.code == "not-canonical") continue;  // saving the file corrects that
        all.push_back(Diagnostic(each.warning ? "warning" : "error", each.line, each.column, 1, each.message,
                                 each.code.empty() ? "UI" : each.code));
    }
    return all;
}

std::string TypeHover(const HostType& type) {
    return fmt::format("{}{} {}{}", kFence, TypeKeyword(type), type.name, kFenceEnd);
}

std::string MemberHover(const std::vector<const HostMember*>& members, bool takesOwner = false) {
    constexpr std::size_t kShown = 8;
    const HostMember& first = *members[0];
    std::string text(kFence);
    if (first.kind != MemberKind::Method)
        text +=
            fmt::format("{}{} {}.{}{}", first.kind == MemberKind::Event ? "event " : "", FormatTypeName(first.type),
                        ShortNameOf(*first.owner), first.name, first.kind == MemberKind::Property ? " { get; set; }" : "");
    else
        for (std::size_t i = 0; i < std::min(members.size(), kShown); i++)
            text += (i ? "\n" : "") + FormatSignature(*members[i], takesOwner);
    return text + std::string(kFenceEnd);
}

}  // namespace

LanguageService::LanguageService(ModScriptLoader loader, std::vector<IdeEventDescriptor> events)
    : loader_(std::move(loader)), events_(std::move(events)) {
    loader_.compileOptions.cacheKey = "-";  // the cache is for scripts that run, not for each letter
}

Json::List LanguageService::DiagnosticsOf(std::string_view path, std::string_view text) const {
    if (UiMarkup::IsUiFile(path)) return DocumentDiagnostics(path, text);
    if (EndsWith(path, ".md") || EndsWith(path, ".json")) return {};
    Json::List all;
    try {
        const auto read = ScriptPropertyReader::TryRead(loader_.Wrapped(text), "", loader_.propertyTypes);
        if (!read) {  // "(12): public field ..."
            int line = 1;
            const std::string& error = read.error();
            std::from_chars(error.data() + 1, error.data() + error.size(), line);
            const std::size_t begin = error.find("): ");
            all.push_back(
                Diagnostic("error", line, 1, 1000, begin == error.npos ? error : error.substr(begin + 3), "setting"));
            return all;
        }
        const CompiledScript script = ScriptCompiler::TryCompile(read->compilable, loader_.compileOptions);
        constexpr const char* kSeverities[]{"hint", "info", "warning", "error"};
        for (const ScriptDiagnostic& each : loader_.DiagnosticsOf(script, text))
            all.push_back(Diagnostic(kSeverities[int(each.severity)], each.location.line, each.location.column,
                                     each.location.length, each.message, each.code));
        const ScriptLock hold;
        SourceAnalysis source(ToUtf16(text), loader_.compileOptions, loader_.preamble);
        for (const Slip& slip : FindSlips(source, events_))
            if (std::ranges::none_of(all, [&](const Json& known) { return known.AsMap()->GetInt("line") == slip.at.line; }))
                all.push_back(Diagnostic("warning", slip.at.line, slip.at.column, slip.at.length, slip.message, "slip"));
    } catch (const std::exception& error) {
        all.push_back(Diagnostic("error", 1, 1, 1, error.what(), "IDE"));
    }
    return all;
}

Json LanguageService::Hover(std::string_view text, int line, int column) const {
    const ScriptLock hold;
    SourceAnalysis source(ToUtf16(text), loader_.compileOptions, loader_.preamble);
    const std::size_t offset = source.OffsetOf(line, column), begin = source.WordBegin(offset), end = source.WordEnd(offset);
    const std::u16string_view word = source.Text().substr(begin, end - begin);
    if (word.empty()) return {};
    const auto contents = [](std::string markdown) { return Json(Json::Map{{"contents", std::move(markdown)}}); };

    const std::size_t token = source.TokensBefore(begin);
    const TokenKind before = token > 0 ? source.At(token - 1).kind : TokenKind::EndOfFile;
    if (before == TokenKind::Dot || before == TokenKind::QuestionDot) {
        const TypedExpression owner = source.TypeBefore(token - 1);
        if (!owner) return {};
        std::vector<const HostMember*> members;
        for (const HostMember* each : owner.type->Named(ToUtf8(word)))
            if (each->isPublic && each->isStatic == owner.isStatic && !IsSpecial(*each)) members.push_back(each);
        const bool isServed = members.empty();
        if (isServed) members = source.ServedCalls(owner, word);
        return members.empty() ? Json() : contents(MemberHover(members, isServed && !owner.isStatic));
    }
    for (const auto& [name, type] : std::views::reverse(source.VariablesAt(token + 1)))
        if (name == word)
            return contents(fmt::format("{}(local) {} {}{}", kFence, FormatTypeName(type), ToUtf8(word), kFenceEnd));
    if (const HostType* type = source.TypeNamed(word)) return contents(TypeHover(*type));
    std::vector<const HostMember*> bare = source.BareMethods();
    std::erase_if(bare, [&](const HostMember* each) { return each->name != ToUtf8(word); });
    if (!bare.empty()) return contents(MemberHover(bare));
    if (std::ranges::count(ScriptKeywords(), ToUtf8(word)))
        return contents(fmt::format("{}{}{}  \n*keyword*", kFence, ToUtf8(word), kFenceEnd));
    return {};
}

Json LanguageService::SignatureHelp(std::string_view text, int line, int column) const {
    const ScriptLock hold;
    SourceAnalysis source(ToUtf16(text), loader_.compileOptions, loader_.preamble);
    const auto callee = source.CallAround(source.TokensBefore(source.OffsetOf(line, column)));
    if (!callee) return {};
    Json::List signatures;
    int active = -1;
    for (const HostMember* each : callee->overloads) {
        const bool isConstructor = each->kind == MemberKind::Constructor;
        Json::List parameters;
        for (const HostParameter& parameter : std::span(each->parameters).subspan(callee->takesOwner))
            parameters.push_back(Json::Map{{"label", FormatParameter(parameter)}});
        if (active < 0 && int(parameters.size()) > callee->argument) active = int(signatures.size());
        signatures.push_back(
            Json::Map{{"label", isConstructor ? fmt::format("{}({})", ShortNameOf(*each->owner), FormatParameters(*each))
                                              : FormatSignature(*each, callee->takesOwner)},
                      {"parameters", std::move(parameters)}});
    }
    return Json::Map{{"signatures", std::move(signatures)},
                     {"activeSignature", std::max(0, active)},
                     {"activeParameter", callee->argument}};
}

Json::List LanguageService::ApiReference(const ApiTypes& types, const TextMap& descriptions, const TextMap& examples) const {
    const ScriptCompileOptions& options = loader_.compileOptions;
    return ScriptApiReference::ToJson(ScriptApiReference::Build(types, options.policy ? &*options.policy : nullptr,
                                                                descriptions, examples, options.deniedNamespacePrefixes));
}

}  // namespace game
