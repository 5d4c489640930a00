#include "game/scripting/ide/language/analysis.h"

#include "game/scripting/ide/language/display.h"
#include "game/scripting/sandbox/policy_matcher.h"

namespace game::scripting {
namespace {

using Kind = TokenKind;

constexpr int kDepth = 64;  // how deeply expressions may be nested

bool IsTypeKeyword(Kind kind) { return kind >= Kind::IntKeyword && kind <= Kind::ObjectKeyword; }
bool IsName(Kind kind) { return kind == Kind::Identifier || IsTypeKeyword(kind); }
bool IsModifier(Kind kind) {
    return (kind >= Kind::PublicKeyword && kind <= Kind::ConstKeyword) || kind == Kind::AsyncKeyword ||
           kind == Kind::OutKeyword || kind == Kind::RefKeyword;
}
bool Opens(Kind kind) { return kind == Kind::OpenParen || kind == Kind::OpenBracket || kind == Kind::OpenBrace; }
bool Closes(Kind kind) { return kind == Kind::CloseParen || kind == Kind::CloseBracket || kind == Kind::CloseBrace; }
bool IsDot(Kind kind) { return kind == Kind::Dot || kind == Kind::QuestionDot; }

// Whether the type of a declaration may follow this token.
bool MayStandBeforeType(Kind kind) {
    return IsModifier(kind) || kind == Kind::OpenParen || kind == Kind::OpenBrace || kind == Kind::CloseBrace ||
           kind == Kind::Semicolon || kind == Kind::Comma || kind == Kind::Colon || kind == Kind::CloseParen;
}

const HostType* LiteralType(Kind kind) {
    const BuiltinTypes& types = Builtin();
    switch (kind) {
        case Kind::TrueKeyword:
        case Kind::FalseKeyword: return types.boolean;
        case Kind::IntegerLiteral: return types.int32;
        case Kind::FloatLiteral: return types.doubleFloat;
        case Kind::StringLiteral:
        case Kind::InterpolatedStringLiteral: return types.string;
        case Kind::CharLiteral: return types.character;
        default: return nullptr;
    }
}

std::vector<SourceAnalysis::Variable> Joined(std::vector<SourceAnalysis::Variable> first,
                                             const std::vector<SourceAnalysis::Variable>& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

NameList Imports(const ScriptCompileOptions& options, std::u16string_view text, const std::vector<Token>& tokens) {
    NameList imports{"System"};
    imports.insert(imports.end(), options.defaultUsings.begin(), options.defaultUsings.end());
    for (std::size_t i = 0; i + 1 < tokens.size(); i++) {
        if (tokens[i].kind != Kind::UsingKeyword || tokens[i + 1].kind != Kind::Identifier) continue;
        std::size_t end = i + 2;
        while (end + 1 < tokens.size() && tokens[end].kind == Kind::Dot && tokens[end + 1].kind == Kind::Identifier)
            end += 2;
        if (tokens[end].kind != Kind::Semicolon) continue;
        const int begin = tokens[i + 1].start;
        imports.push_back(ToUtf8(text.substr(std::size_t(begin), std::size_t(tokens[end - 1].End() - begin))));
    }
    return imports;
}

}  // namespace

bool IsWordUnit(char16_t unit) {
    return unit == '_' || (unit < 0x80 ? std::isalnum(int(unit)) != 0 : unit > 0xBF && unit != 0xD7 && unit != 0xF7);
}

SourceAnalysis::SourceAnalysis(std::u16string text, const ScriptCompileOptions& options, std::string_view preamble)
    : text_(std::move(text)),
      tokens_(Lexer(text_).Lex()),
      options_(options),
      types_(Imports(options, text_, tokens_), options.assemblies, options.deniedNamespacePrefixes,
             options.policy ? &*options.policy : nullptr, options.typeSynonyms) {
    for (const auto part : std::views::split(preamble, ';')) {
        const std::string_view declaration(part);
        const std::size_t blank = declaration.rfind(' ');
        if (blank == declaration.npos || blank == 0) continue;
        if (const HostType* type = TypeNamed(ToUtf16(declaration.substr(0, blank))))
            globals_.emplace_back(ToUtf16(declaration.substr(blank + 1)), type);
    }
}

std::size_t SourceAnalysis::OffsetOf(int line, int column) const {
    std::size_t begin = 0;
    for (; line > 1; line--) {
        const std::size_t end = text_.find('\n', begin);
        if (end == text_.npos) return text_.size();
        begin = end + 1;
    }
    return std::min({begin + std::size_t(std::max(column, 1) - 1), text_.find('\n', begin), text_.size()});
}

std::size_t SourceAnalysis::WordBegin(std::size_t offset) const {
    while (offset > 0 && IsWordUnit(text_[offset - 1])) offset--;
    return offset;
}

std::size_t SourceAnalysis::WordEnd(std::size_t offset) const {
    while (offset < text_.size() && IsWordUnit(text_[offset])) offset++;
    return offset;
}

std::size_t SourceAnalysis::TokensBefore(std::size_t offset) const {
    return std::size_t(std::ranges::upper_bound(tokens_.begin(), tokens_.end() - 1, int(offset), {}, &Token::End) -
                       tokens_.begin());
}

std::u16string_view SourceAnalysis::Between(std::size_t begin, std::size_t end) const {
    if (begin >= end) return {};
    return std::u16string_view(text_).substr(std::size_t(At(begin).start), std::size_t(At(end - 1).End() - At(begin).start));
}

std::size_t SourceAnalysis::OpeningOf(std::size_t close) const {
    int depth = 0;
    for (std::size_t i = close + 1; i-- > 0;) {
        depth += Closes(At(i).kind) - Opens(At(i).kind);
        if (depth == 0) return i;
    }
    return 0;
}

std::size_t SourceAnalysis::BehindGroup(std::size_t open) const {
    int depth = 0;
    for (std::size_t i = open; i < tokens_.size(); i++) {
        depth += Opens(At(i).kind) - Closes(At(i).kind);
        if (depth == 0) return i + 1;
    }
    return tokens_.size() - 1;
}

// Walks back over names, calls, indexes and dots: "Trucks.All[0]" and "new Vec3(0, 1, 0)" are each one expression.
std::size_t SourceAnalysis::ExpressionBegin(std::size_t end) const {
    std::size_t begin = end;
    while (begin > 0) {
        std::size_t at = begin - 1;
        if (At(at).kind == Kind::CloseBracket && at > 0) {
            begin = OpeningOf(at);
            if (begin > 0 && (IsName(At(begin - 1).kind) || Closes(At(begin - 1).kind))) continue;
            return begin;
        }
        if (At(at).kind == Kind::CloseParen) {
            at = OpeningOf(at);
            if (at > 0 && At(at - 1).kind == Kind::GreaterThan) {  // closes type arguments
                std::size_t open = at - 1;
                for (int depth = 0; open > 0; open--) {
                    depth += (At(open).kind == Kind::GreaterThan) - (At(open).kind == Kind::LessThan);
                    if (depth == 0) break;
                }
                if (open > 0 && At(open - 1).kind == Kind::Identifier) at = open - 1;
            } else if (at > 0 && IsName(At(at - 1).kind)) at--;
        } else if (!IsName(At(at).kind) && !LiteralType(At(at).kind) && At(at).kind != Kind::ThisKeyword) return end;
        begin = at;
        if (begin > 0 && At(begin - 1).kind == Kind::NewKeyword) return begin - 1;
        if (begin < 2 || !IsDot(At(begin - 1).kind)) return begin;
        begin--;
    }
    return begin;
}

std::optional<std::size_t> SourceAnalysis::BehindType(std::size_t at) const {
    if (!IsName(At(at).kind) && At(at).kind != Kind::VarKeyword && At(at).kind != Kind::VoidKeyword) return std::nullopt;
    at++;
    while (At(at).kind == Kind::Dot && At(at + 1).kind == Kind::Identifier) at += 2;
    if (At(at).kind == Kind::LessThan) {
        int depth = 0;
        do {
            const Kind kind = At(at).kind;
            if (kind != Kind::LessThan && kind != Kind::GreaterThan && kind != Kind::Comma && kind != Kind::Dot &&
                kind != Kind::OpenBracket && kind != Kind::CloseBracket && !IsName(kind))
                return std::nullopt;
            depth += (kind == Kind::LessThan) - (kind == Kind::GreaterThan);
            at++;
        } while (depth > 0);
    }
    while (At(at).kind == Kind::OpenBracket && At(at + 1).kind == Kind::CloseBracket) at += 2;
    return at + (At(at).kind == Kind::QuestionMark);
}

// Fields count wherever they stand; locals and parameters from where they are declared to the end of their block.
std::vector<SourceAnalysis::Variable> SourceAnalysis::VariablesAt(std::size_t place) {
    Variables known = globals_;  // those that can be seen at the present token
    Variables header;            // declared in brackets, for the block that follows them
    Variables atPlace;
    std::vector<std::size_t> blocks;  // for each open block, how many variables were known before it
    int brackets = 0;
    for (std::size_t i = 0; i + 1 < tokens_.size(); i++) {
        const Kind kind = At(i).kind;
        if (i == place) atPlace = Joined(known, header);
        if (kind == Kind::OpenParen) brackets++;
        else if (kind == Kind::CloseParen) brackets = std::max(0, brackets - 1);
        else if (kind == Kind::OpenBrace) {
            blocks.push_back(known.size());
            known = Joined(known, std::exchange(header, {}));
        } else if (kind == Kind::CloseBrace && !blocks.empty()) {
            known.resize(blocks.back());
            blocks.pop_back();
        } else if (kind == Kind::Semicolon && brackets == 0) header.clear();

        if (i > 0 && !MayStandBeforeType(At(i - 1).kind)) continue;
        if (const std::optional<Variable> declared = DeclarationAt(i, known, header))
            (brackets > 0 ? header : known).push_back(*declared);
    }
    if (place + 1 >= tokens_.size()) return Joined(known, header);
    // Fields that are declared later, then the variables that hide them
    return Joined(blocks.empty() ? known : globals_, atPlace);
}

std::optional<SourceAnalysis::Variable> SourceAnalysis::DeclarationAt(std::size_t i, const Variables& known,
                                                                      const Variables& header) {
    const std::optional<std::size_t> name = BehindType(i);
    if (!name || At(*name).kind != Kind::Identifier) return std::nullopt;
    const Kind next = At(*name + 1).kind;
    const HostType* type = nullptr;
    if (At(i).kind != Kind::VarKeyword) {
        if (next == Kind::Equals || next == Kind::Semicolon || next == Kind::Comma || next == Kind::CloseParen ||
            next == Kind::InKeyword || next == Kind::OpenBrace || next == Kind::Arrow)
            type = TypeOfTokens(i, *name);
    } else if (next == Kind::InKeyword || next == Kind::Equals) {
        std::size_t end = *name + 2;
        while (end < tokens_.size() - 1 && At(end).kind != Kind::Semicolon && !Closes(At(end).kind))
            end = Opens(At(end).kind) ? BehindGroup(end) : end + 1;
        type = TypeOf(*name + 2, end, Joined(known, header)).type;
        if (next == Kind::InKeyword) type = type && ElementTypeOf(*type) ? ElementTypeOf(*type) : Builtin().object;
    }
    return type ? std::optional(Variable(TextOf(At(*name)), type)) : std::nullopt;
}

const HostType* SourceAnalysis::TypeNamed(std::u16string_view name) {
    NameList parts;
    for (const auto part : std::views::split(name, u'.')) parts.push_back(ToUtf8(std::u16string_view(part)));
    return types_.ResolveType(parts);
}

const HostType* SourceAnalysis::TypeOfTokens(std::size_t begin, std::size_t end) { return ReadTypeName(begin, end); }

const HostType* SourceAnalysis::ReadTypeName(std::size_t& at, std::size_t end, int depth) {
    constexpr int kDeepest = 50;  // no real type is nested more deeply than this, as in "A<A<A<..."
    if (depth > kDeepest) return nullptr;
    NameList parts;
    for (; at < end && IsName(At(at).kind); at++) {
        parts.push_back(ToUtf8(TextOf(At(at))));
        if (At(at + 1).kind != Kind::Dot) {
            at++;
            break;
        }
    }
    const HostType* type = nullptr;
    if (at < end && At(at).kind == Kind::LessThan) {
        TypeList arguments;
        bool areKnown = true;
        do {
            at++;
            const HostType* const argument = ReadTypeName(at, end, depth + 1);
            areKnown &= argument != nullptr;
            arguments.push_back(argument);
        } while (at < end && At(at).kind == Kind::Comma);
        if (at < end && At(at).kind == Kind::GreaterThan) at++;
        const HostType* const definition = types_.ResolveGenericTypeDefinition(parts, arguments.size());
        type = definition && areKnown ? Close(*definition, arguments) : nullptr;
    } else type = types_.ResolveType(parts);
    for (; at + 1 < end && At(at).kind == Kind::OpenBracket && At(at + 1).kind == Kind::CloseBracket; at += 2)
        type = type ? &ArrayOf(*type) : nullptr;
    if (at < end && At(at).kind == Kind::QuestionMark) at++, type = type ? &NullableOf(*type) : nullptr;
    return type;
}

bool SourceAnalysis::Allows(const HostType& type, const HostMember& member) const {
    return !types_.policy || types_.policy->AllowsMember(member, false) ||
           types_.policy->FindRedirect(type, member.name, true);
}

const HostType& SourceAnalysis::ServedBy(const HostType& type) const {
    if (options_.policy)
        for (const ScriptRedirect& redirect : options_.policy->redirects)
            if (redirect.type == type.name && redirect.members.empty())
                if (const HostType* const other = FindHostType(redirect.target)) return *other;
    return type;
}

std::vector<const HostMember*> SourceAnalysis::ServedCalls(TypedExpression owner, std::u16string_view wanted) const {
    const HostType& type = *owner.type;
    std::vector<const HostMember*> calls;
    if (!options_.policy) return calls;
    for (const ScriptRedirect& redirect : options_.policy->redirects) {
        // Scripts call inherited members without a type, or on the very type that has them.
        const HostType* const from = redirect.members.empty() ? nullptr : FindHostType(redirect.type);
        const bool serves = from && (redirect.inherited ? owner.isStatic && from == &type : type.Is(*from));
        const HostType* const target = serves ? FindHostType(redirect.target) : nullptr;
        for (const std::string& name : target ? redirect.members : NameList()) {
            if (!wanted.empty() && name != ToUtf8(wanted)) continue;
            for (const HostMember* call : target->Named(name))
                if (call->kind == MemberKind::Method && type.Named(name).empty() &&
                    (redirect.inherited || IsCalledOnType(*call) == owner.isStatic))
                    calls.push_back(call);
        }
    }
    return calls;
}

std::vector<const HostMember*> SourceAnalysis::BareMethods() const {
    std::vector<const HostMember*> methods;
    if (!options_.policy) return methods;
    for (const ScriptRedirect& redirect : options_.policy->redirects) {
        const HostType* const target = redirect.inherited ? FindHostType(redirect.target) : nullptr;
        if (!target) continue;
        for (const HostMember* each : MembersOf(*target, true))
            if (each->kind == MemberKind::Method && !IsSpecial(*each) && redirect.Covers(each->name) &&
                !std::ranges::count(methods, each))
                methods.push_back(each);
    }
    return methods;
}

std::vector<const HostMember*> SourceAnalysis::Named(TypedExpression owner, std::u16string_view name) const {
    std::vector<const HostMember*> members;
    for (const HostMember* each : owner.type->Named(ToUtf8(name)))
        if (each->isPublic && each->isStatic == owner.isStatic && !IsSpecial(*each) && Allows(*owner.type, *each))
            members.push_back(each);
    return members.empty() ? ServedCalls(owner, name) : members;
}

// Finds what stands behind a dot: a property, a call with or without type arguments, or a nested type.
TypedExpression SourceAnalysis::MemberOf(TypedExpression owner, std::size_t& at, std::size_t end) {
    if (!owner || !IsName(At(at).kind)) return {};
    const std::u16string_view name = TextOf(At(at++));
    TypeList arguments;
    if (at < end && At(at).kind == Kind::LessThan) {
        do {
            at++;
            if (const HostType* type = ReadTypeName(at, end)) arguments.push_back(type);
        } while (at < end && At(at).kind == Kind::Comma);
        at++;
    }
    const std::vector<const HostMember*> members = Named(owner, name);
    if (members.empty()) {
        const HostType* const nested = owner.isStatic ? FindHostType(owner.type->name + "+" + ToUtf8(name)) : nullptr;
        return {nested, nested != nullptr};
    }
    const HostMember* member = members[0];
    if (!arguments.empty())
        for (const HostMember* each : members)
            if (const HostMember* closed = each->IsGenericDefinition() ? each->Close(arguments) : nullptr) member = closed;
    const HostType* type = member->type && member->type->kind != TypeKind::Void ? member->type : nullptr;
    // "GetComponent<Body>()" says that it gives a component, and means a body.
    if (type && arguments.size() == 1 && arguments[0]->Is(*type)) type = arguments[0];
    else if (type && arguments.size() == 1 && type->Element() && arguments[0]->Is(*type->Element()))
        type = &ArrayOf(*arguments[0]);
    return {type};
}

TypedExpression SourceAnalysis::Primary(std::size_t& at, std::size_t end, const Variables& variables) {
    const Kind kind = At(at).kind;
    if (const HostType* literal = LiteralType(kind)) return at++, TypedExpression{literal};
    if (kind == Kind::NewKeyword) {
        const HostType* const type = ReadTypeName(++at, end);
        const bool isArray = At(at).kind == Kind::OpenBracket;
        while (at < end && Opens(At(at).kind)) at = BehindGroup(at);
        return {type && isArray ? &ArrayOf(*type) : type};
    }
    if (kind == Kind::OpenParen) {
        const std::size_t begin = at + 1, behind = BehindGroup(at);
        at = behind;
        const bool isCast = behind < end && (IsName(At(behind).kind) || LiteralType(At(behind).kind) ||
                                             At(behind).kind == Kind::OpenParen || At(behind).kind == Kind::ThisKeyword);
        if (!isCast) return TypeOf(begin, behind - 1, variables);
        const HostType* const type = TypeOfTokens(begin, behind - 1);
        at = end;
        return {type};
    }
    if (!IsName(kind)) return {};

    const std::u16string_view name = TextOf(At(at));
    const bool isCall = At(at + 1).kind == Kind::OpenParen || At(at + 1).kind == Kind::LessThan;
    for (const Variable& variable : std::views::reverse(variables))
        if (variable.first == name && At(at + 1).kind != Kind::OpenParen) return at++, TypedExpression{variable.second};
    if (isCall && types_.policy) {
        if (const HostType* bare = types_.policy->InheritedRedirectTarget(ToUtf8(name)))
            return MemberOf({bare, true}, at, end);
    }
    // The name may be that of a type, with namespaces before it.
    const std::size_t begin = at;
    for (std::size_t behind = at + 1; behind <= end; behind += 2) {
        std::size_t from = begin;
        NameList parts;
        for (; from < behind; from += 2) parts.push_back(ToUtf8(TextOf(At(from))));
        if (const HostType* type = types_.ResolveType(parts)) return at = behind, TypedExpression{&ServedBy(*type), true};
        if (At(behind).kind != Kind::Dot || At(behind + 1).kind != Kind::Identifier) break;
    }
    return {};
}

TypedExpression SourceAnalysis::TypeOf(std::size_t begin, std::size_t end, const Variables& variables) {
    static thread_local int depth = 0;
    if (begin >= end || depth > kDepth) return {};
    struct Deeper {
        Deeper() { depth++; }
        ~Deeper() { depth--; }
    } const deeper;
    while (begin < end &&
           (At(begin).kind == Kind::Minus || At(begin).kind == Kind::Bang || At(begin).kind == Kind::AwaitKeyword))
        begin++;
    TypedExpression type = Primary(begin, end, variables);
    while (type && begin < end) {
        const Kind kind = At(begin).kind;
        if (IsDot(kind)) type = MemberOf(type, ++begin, end);
        else if (kind == Kind::OpenParen) begin = BehindGroup(begin);
        else if (kind == Kind::OpenBracket) {
            begin = BehindGroup(begin);
            type = {ElementTypeOf(*type.type)};
        } else if (kind >= Kind::EqualsEquals && kind <= Kind::GreaterThanEquals) return {Builtin().boolean};
        else if (kind == Kind::AmpersandAmpersand || kind == Kind::PipePipe) return {Builtin().boolean};
        else if (kind == Kind::QuestionMark) return TypeOf(begin + 1, end, variables);
        else begin++;  // the result of "a + b" is taken to have the type of a
    }
    return type;
}

TypedExpression SourceAnalysis::TypeBefore(std::size_t token) {
    const std::size_t begin = ExpressionBegin(token);
    return begin < token ? TypeOf(begin, token, VariablesAt(begin)) : TypedExpression();
}

std::optional<SourceAnalysis::Callee> SourceAnalysis::CallAround(std::size_t token) {
    Callee callee;
    std::size_t open = token;
    for (int depth = 0; open-- > 0;) {
        const Kind kind = At(open).kind;
        if (Closes(kind)) depth++;
        else if (Opens(kind) && depth > 0) depth--;
        else if (kind == Kind::OpenParen) break;
        else if (depth == 0 && (kind == Kind::Semicolon || kind == Kind::OpenBrace)) return std::nullopt;
        else if (depth == 0 && kind == Kind::Comma) callee.argument++;
    }
    if (open >= token || open == 0) return std::nullopt;

    std::size_t begin = ExpressionBegin(open);
    if (At(open - 1).kind == Kind::GreaterThan) {  // for calls like Find<T>(
        std::size_t less = open - 1;
        while (less > 0 && At(less).kind != Kind::LessThan) less--;
        begin = ExpressionBegin(less), open = less;
    }
    if (begin >= open) return std::nullopt;
    if (At(begin).kind == Kind::NewKeyword || (begin > 0 && At(begin - 1).kind == Kind::NewKeyword)) {
        if (At(begin).kind == Kind::NewKeyword) begin++;
        const HostType* const type = TypeOfTokens(begin, open);
        if (!type) return std::nullopt;
        for (const HostMember* each : type->Constructors())
            if (each->isPublic) callee.overloads.push_back(each);
    } else if (IsDot(At(open - 2).kind) && open >= 3) {
        const TypedExpression owner = TypeBefore(open - 2);
        if (!owner) return std::nullopt;
        callee.overloads = Named(owner, TextOf(At(open - 1)));
        std::erase_if(callee.overloads, [](const HostMember* each) { return each->kind != MemberKind::Method; });
        callee.takesOwner = !owner.isStatic && !callee.overloads.empty() && callee.overloads[0]->isStatic;
    } else if (types_.policy) {
        const std::u16string_view name = TextOf(At(open - 1));
        if (const HostType* bare = types_.policy->InheritedRedirectTarget(ToUtf8(name)))
            callee.overloads = Named({bare, true}, name);
    }
    return callee.overloads.empty() ? std::nullopt : std::optional(std::move(callee));
}

}  // namespace game::scripting
