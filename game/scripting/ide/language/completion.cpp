#include "game/scripting/ide/language/analysis.h"
#include "game/scripting/ide/language/display.h"
#include "game/scripting/ide/language_service.h"
#include "game/scripting/vm/heap.h"

namespace game {
namespace {

using namespace scripting;

constexpr std::size_t kTypes = 400, kTypesWithoutPrefix = 200;  // the most entries that are offered

struct Snippet {
    const char *label, *body;
};
constexpr Snippet kSnippets[]{
    {"for", "for (int ${1:i} = 0; ${1:i} < ${2:count}; ${1:i}++)\n{\n\t$0\n}"},
    {"foreach", "foreach (var ${1:item} in ${2:collection})\n{\n\t$0\n}"},
    {"if", "if (${1:condition})\n{\n\t$0\n}"},
    {"while", "while (${1:condition})\n{\n\t$0\n}"},
    {"method", "${1:void} ${2:Name}(${3})\n{\n\t$0\n}"},
    {"try", "try\n{\n\t$0\n}\ncatch (${1:Exception} ${2:ex})\n{\n}"},
};

char Lower(char letter) { return letter >= 'A' && letter <= 'Z' ? char(letter + 32) : letter; }

class Offer {
public:
    explicit Offer(std::string prefix) : prefix(std::move(prefix)) {}

    bool Matches(std::string_view name) const {
        return name.size() >= prefix.size() && std::ranges::equal(name.substr(0, prefix.size()), prefix, {}, Lower, Lower);
    }
    // Only entries of the same kind count as doubles: a variable, a type and a keyword of one name are all offered.
    bool Add(std::string_view name, const char* kind, Json detail, Json insert = {}) {
        if (!Matches(name) || !known_.emplace(kind, name).second) return false;
        Json::Map item{{"label", name},
                       {"kind", kind},
                       {"detail", std::move(detail)},
                       {"insertText", insert.IsNull() ? Json(name) : insert}};
        if (!insert.IsNull()) item.Set("snippet", true);
        items.push_back(std::move(item));
        return true;
    }
    void AddMethods(const std::vector<const HostMember*>& methods, bool isExtension = false) {
        std::vector<std::pair<const HostMember*, int>> groups;
        for (const HostMember* each : methods) {
            const auto found = std::ranges::find(groups, each->name, [](const auto& group) { return group.first->name; });
            if (found != groups.end()) found->second++;
            else if (Matches(each->name)) groups.emplace_back(each, 0);
        }
        for (const auto& [method, others] : groups)
            Add(method->name, "Method",
                FormatSignature(*method, isExtension) + (isExtension ? " (extension)" : "") +
                    (others ? " (+" + std::to_string(others) + " overloads)" : ""));
    }

    const std::string prefix;
    Json::List items;

private:
    std::set<std::pair<std::string_view, std::string>> known_;
};

const std::vector<const HostMember*>& ExtensionMethods() {
    static const std::vector<const HostMember*> all = [] {
        std::vector<const HostMember*> found;
        for (const HostType* type : AllHostTypes())
            for (const HostMember& each : type->Members())
                if (each.isExtension && !each.parameters.empty()) found.push_back(&each);
        return found;
    }();
    return all;
}

bool AcceptsReceiver(const HostType& parameter, const HostType& receiver) {
    if (!parameter.IsOpen()) return receiver.Is(parameter);
    if (parameter.kind == TypeKind::Parameter) return true;
    if (parameter.kind == TypeKind::Array) return receiver.kind == TypeKind::Array;
    const auto sameDefinition = [&](const HostType* type) {
        return type->definition && type->definition == parameter.definition;
    };
    return sameDefinition(&receiver) || std::ranges::any_of(receiver.Ancestors(), sameDefinition);
}

void CompleteMembers(Offer& offer, SourceAnalysis& source, TypedExpression owner) {
    std::vector<const HostMember*> methods;
    for (const HostMember* each : MembersOf(*owner.type, owner.isStatic)) {
        if (IsSpecial(*each) || !source.Allows(*owner.type, *each)) continue;
        switch (each->kind) {
            case MemberKind::Method: methods.push_back(each); break;
            case MemberKind::Property: offer.Add(each->name, "Property", FormatTypeName(each->type)); break;
            case MemberKind::Event: offer.Add(each->name, "Event", FormatTypeName(each->type)); break;
            default:
                offer.Add(each->name, each->owner->kind == TypeKind::Enum ? "Enum" : "Field", FormatTypeName(each->type));
        }
    }
    offer.AddMethods(methods);
    std::vector<const HostMember*> extensions = source.ServedCalls(owner);
    if (owner.isStatic) return offer.AddMethods(extensions);
    for (const HostMember* each : ExtensionMethods())
        if (AcceptsReceiver(*each->parameters[0].type, *owner.type) && !source.Types().IsTypeDenied(*each->owner) &&
            source.Allows(*each->owner, *each) && !std::ranges::count(methods, each->name, &HostMember::name))
            extensions.push_back(each);
    offer.AddMethods(extensions, true);
}

void CompleteGeneral(Offer& offer, SourceAnalysis& source, std::size_t token) {
    for (const auto& [name, type] : std::views::reverse(source.VariablesAt(token)))
        offer.Add(ToUtf8(name), "Variable", FormatTypeName(type));
    offer.AddMethods(source.BareMethods());

    NameList names = source.Types().GetCandidateTypeNames();
    std::ranges::sort(names, [](const std::string& a, const std::string& b) {
        return std::ranges::lexicographical_compare(a, b, {}, Lower, Lower);
    });
    std::size_t count = 0;
    for (const std::string& name : names)
        if (offer.Add(name, "Class", nullptr) && ++count == (offer.prefix.empty() ? kTypesWithoutPrefix : kTypes)) break;
    for (const std::string_view keyword : ScriptKeywords()) offer.Add(keyword, "Keyword", nullptr);
    for (const Snippet& each : kSnippets) offer.Add(each.label, "Snippet", "snippet", each.body);
}

}  // namespace

std::span<const std::string_view> ScriptKeywords() {
    static constexpr std::string_view kAll[]{
        "base",   "bool",   "break",  "byte",   "case",    "catch",  "char",   "const",   "continue", "decimal",  "default",
        "do",     "double", "else",   "false",  "finally", "float",  "for",    "foreach", "if",       "in",       "int",
        "is",     "long",   "new",    "null",   "object",  "out",    "params", "private", "public",   "readonly", "ref",
        "return", "sbyte",  "short",  "static", "string",  "switch", "this",   "throw",   "true",     "try",      "typeof",
        "uint",   "ulong",  "ushort", "using",  "var",     "void",   "while",  "yield",   "async",    "await"};
    return kAll;
}

Json::List LanguageService::Complete(std::string_view text, int line, int column) const {
    const ScriptLock hold;
    SourceAnalysis source(ToUtf16(text), loader_.compileOptions, loader_.preamble);
    const std::size_t offset = source.OffsetOf(line, column), begin = source.WordBegin(offset);
    const std::size_t token = source.TokensBefore(begin);
    Offer offer(ToUtf8(source.Text().substr(begin, offset - begin)));
    const TokenKind before = token > 0 ? source.At(token - 1).kind : TokenKind::EndOfFile;
    if (before == TokenKind::Dot || before == TokenKind::QuestionDot) {
        if (const TypedExpression owner = source.TypeBefore(token - 1)) CompleteMembers(offer, source, owner);
    } else CompleteGeneral(offer, source, token);
    return std::move(offer.items);
}

}  // namespace game
