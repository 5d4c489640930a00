#include "game/scripting/ide/language/slips.h"

#include <fmt/format.h>

#include <algorithm>

#include "game/scripting/binding/member_diagnostics.h"

namespace game::scripting {
namespace {

using enum TokenKind;

constexpr std::size_t kAlike = 3;  // names with at most so many different letters count as alike

template <class Names> std::string Closest(const std::string& name, const Names& others) {
    std::string best;
    std::size_t bound = std::min(kAlike, name.size() / 4 + 1) + 1;
    for (const std::string& other : others)
        if (const std::size_t distance = BoundedEditDistance(name, other, bound); distance && distance < bound)
            best = other, bound = distance;
    return best;
}

class SlipFinder {
public:
    SlipFinder(SourceAnalysis& source, const std::vector<IdeEventDescriptor>& events) : source_(source), events_(events) {
        std::vector<std::size_t> open;
        for (std::size_t i = 0; !Is(i, EndOfFile); i++) {
            partners_.push_back(i);
            if (IsOneOf(i, {OpenParen, OpenBracket, OpenBrace})) open.push_back(i);
            if (open.empty() || !IsOneOf(i, {CloseParen, CloseBracket, CloseBrace})) continue;
            partners_[i] = open.back();
            partners_[open.back()] = i;
            open.pop_back();
        }
        for (const std::size_t unclosed : open) partners_[unclosed] = partners_.size();
    }

    std::vector<Slip> Run() {
        int depth = 0;  // 0: where fields and methods stand
        for (std::size_t i = 0; !Is(i, EndOfFile); i++) {
            CheckType(i);
            CheckMethod(i);
            CheckFirstValue(i);
            CheckCondition(i);
            depth == 0 ? CheckReturns(i) : CheckUnset(i);
            if (IsOneOf(i, {OpenBrace, CloseBrace}) && !IsTypeBody(std::min(i, partners_[i])))
                depth += Is(i, OpenBrace) ? 1 : -1;
        }
        return std::move(slips_);
    }

private:
    bool Is(std::size_t token, TokenKind kind) const { return source_.At(token).kind == kind; }
    std::string NameAt(std::size_t token) const { return ToUtf8(source_.TextOf(source_.At(token))); }

    // Finds slips like "Truk lead = ...": two words in a row declare something.
    void CheckType(std::size_t at) {
        if (!Is(at, Identifier) || (at > 0 && (Is(at - 1, Dot) || Is(at - 1, ClassKeyword) || Is(at - 1, EnumKeyword))))
            return;
        const std::size_t name = Is(at + 1, OpenBracket) && Is(at + 2, CloseBracket) ? at + 3 : at + 1;
        if (!Is(name, Identifier)) return;
        const std::string type = NameAt(at);
        if (IsDeclared(type) || source_.TypeNamed(source_.TextOf(source_.At(at)))) return;
        static const std::vector<std::string> kPlain{"int", "float", "bool", "string", "double", "long", "object", "void"};
        std::string closest = Closest(type, kPlain);
        if (closest.empty()) closest = Closest(type, source_.Types().GetCandidateTypeNames());
        slips_.push_back({source_.At(at), closest.empty()
                                              ? fmt::format("There is no type '{}'", type)
                                              : fmt::format("There is no type '{}' — did you mean '{}'?", type, closest)});
    }

    bool IsDeclared(const std::string& type) const {
        for (std::size_t i = 1; !Is(i, EndOfFile); i++)
            if (const bool begins = Is(i - 1, ClassKeyword) || Is(i - 1, EnumKeyword) || Is(i - 1, StructKeyword);
                begins && NameAt(i) == type)
                return true;
        return false;
    }

    void CheckMethod(std::size_t at) {
        if (at == 0 || !Is(at, Identifier) || !Is(at - 1, VoidKeyword)) return;
        const std::string name = NameAt(at);
        if (Is(at + 1, OpenBrace))
            slips_.push_back({source_.At(at), fmt::format("This is no method yet: write {}()", name)});
        if (!Is(at + 1, OpenParen)) return;
        const auto known = std::ranges::find(events_, name, &IdeEventDescriptor::name);
        if (known != events_.end()) {
            const std::size_t wanted =
                known->parameters.empty() ? 0 : 1 + std::size_t(std::ranges::count(known->parameters, ','));
            const bool mayTakeTime = name == "Update";
            if (CountParameters(at + 1) != wanted && !mayTakeTime)
                slips_.push_back({source_.At(at), fmt::format("{} is never called like this: it must be {}({})", name, name,
                                                              known->parameters)});
        } else if ((name.starts_with("On") || name.starts_with("on")) && !IsNamedElsewhere(at)) {
            std::vector<std::string> names;
            for (const IdeEventDescriptor& event : events_) names.push_back(event.name);
            if (const std::string closest = Closest(name, names); !closest.empty())
                slips_.push_back({source_.At(at), fmt::format("The game never calls {} — did you mean {}?", name, closest)});
        }
    }

    std::size_t CountParameters(std::size_t open) const {
        if (Is(open + 1, CloseParen)) return 0;
        std::size_t count = 1;
        for (std::size_t i = open + 1, depth = 0; !Is(i, EndOfFile) && (depth || !Is(i, CloseParen)); i++) {
            if (Is(i, OpenParen) || Is(i, LessThan)) depth++;
            if (Is(i, CloseParen) || Is(i, GreaterThan)) depth--;
            count += depth == 0 && Is(i, Comma);
        }
        return count;
    }

    // Finds slips like "int lead = Trucks.Player;" Only where the value is one literal, name or call, so that its type is
    // certain.
    void CheckFirstValue(std::size_t at) {
        const auto sortOf = [](TokenKind kind) {
            return kind == IntKeyword || kind == FloatKeyword ? "a number"
                   : kind == StringKeyword                    ? "a text"
                   : kind == BoolKeyword                      ? "true or false"
                                                              : "";
        };
        const std::string_view wanted = sortOf(source_.At(at).kind);
        if (wanted.empty() || !Is(at + 1, Identifier) || !Is(at + 2, Equals)) return;
        std::size_t end = at + 3;
        if (IsOneOf(end, {IntegerLiteral, FloatLiteral, StringLiteral})) end++;
        for (int depth = 0; depth > 0 || !Is(end, Semicolon); end++) {
            if (Is(end, EndOfFile)) return;
            if (IsOneOf(end, {OpenParen, OpenBracket})) depth++;
            else if (IsOneOf(end, {CloseParen, CloseBracket})) depth--;
            else if (depth == 0 && !IsOneOf(end, {Identifier, Dot})) return;
        }
        const TypedExpression value = source_.TypeBefore(end);
        if (!value || value.isStatic) return;
        const HostType& type = *value.type;
        const bool fits = type.IsNumeric() || type.kind == TypeKind::Char ? wanted == "a number"
                          : type.kind == TypeKind::String                 ? wanted == "a text"
                          : type.kind == TypeKind::Bool                   ? wanted == "true or false"
                                                                          : type.kind != TypeKind::Class;
        if (!fits)
            slips_.push_back({source_.At(at + 1), fmt::format("'{}' must be {}, and this is of type {}", NameAt(at + 1),
                                                              wanted, type.shortName)});
    }

    // Finds slips like "int laps; laps++;".
    void CheckUnset(std::size_t at) {
        constexpr std::size_t kNear = 1000;
        if (!IsOneOf(at, {IntKeyword, LongKeyword, FloatKeyword, DoubleKeyword, BoolKeyword}) || !Is(at + 1, Identifier) ||
            !Is(at + 2, Semicolon))
            return;
        const std::u16string_view name = source_.TextOf(source_.At(at + 1));
        std::size_t next = at + 3;
        while (next < at + kNear && !Is(next, EndOfFile) && source_.TextOf(source_.At(next)) != name) next++;
        if (Is(next, Identifier) && next < at + kNear && !Is(next + 1, Equals) && !IsOneOf(next - 1, {OutKeyword, Dot}))
            slips_.push_back(
                {source_.At(at + 1), fmt::format("'{}' has no value when it is first used: set one here", ToUtf8(name))});
    }

    // Finds slips like "if (laps = 3)" and "if (laps == 3);".
    void CheckCondition(std::size_t at) {
        if (!IsOneOf(at, {IfKeyword, WhileKeyword}) || !Is(at + 1, OpenParen)) return;
        const std::size_t close = partners_[at + 1];
        for (std::size_t i = at + 2; i < close; i++)
            if (Is(i, Equals)) slips_.push_back({source_.At(i), "'=' sets a value: to compare, write '=='"});
            else i = std::max(i, partners_[i]);
        if (Is(at, IfKeyword) && Is(close + 1, Semicolon))
            slips_.push_back({source_.At(close + 1), "This ';' ends the 'if': what follows is always done"});
    }

    void CheckReturns(std::size_t at) {
        if (at == 0 || !Is(at, Identifier) || !Is(at + 1, OpenParen)) return;
        const TokenKind before = source_.At(at - 1).kind;  // a modifier stands before a constructor
        const bool isTyped = (before >= VoidKeyword && before <= ObjectKeyword) ||
                             IsOneOf(at - 1, {Identifier, CloseBracket, GreaterThan, QuestionMark});
        const std::size_t body = partners_[at + 1] + 1;
        if (!isTyped || !Is(body, OpenBrace)) return;
        const bool isVoid = Is(at - 1, VoidKeyword);
        bool mayEnd = isVoid || NameAt(at - 1) == "Task";
        for (std::size_t i = body + 1; i < partners_[body]; i++) {
            if (Is(i, OpenBrace) && IsFunctionBody(i)) i = partners_[i];
            mayEnd |= IsOneOf(i, {ReturnKeyword, ThrowKeyword, YieldKeyword, WhileKeyword, ForKeyword});
            if (isVoid && Is(i, ReturnKeyword) && !Is(i + 1, Semicolon))
                slips_.push_back({source_.At(i), fmt::format("{} is 'void', so it can't return a value", NameAt(at))});
        }
        if (!mayEnd)
            slips_.push_back({source_.At(at), fmt::format("{} must return a value: its 'return' is missing", NameAt(at))});
    }
    bool IsTypeBody(std::size_t brace) const {
        while (brace-- > 0 && !IsOneOf(brace, {Semicolon, OpenBrace, CloseBrace, CloseParen}))
            if (IsOneOf(brace, {ClassKeyword, StructKeyword, InterfaceKeyword, EnumKeyword})) return true;
        return false;
    }
    // Whether this brace opens the body of a lambda, or of a method within a method.
    bool IsFunctionBody(std::size_t brace) const {
        const std::size_t open = Is(brace - 1, CloseParen) ? partners_[brace - 1] : 0;
        return Is(brace - 1, Arrow) || (open > 0 && Is(open - 1, Identifier));
    }

    bool IsOneOf(std::size_t token, std::initializer_list<TokenKind> kinds) const {
        return std::ranges::count(kinds, source_.At(token).kind) > 0;
    }

    // Whether the name also stands elsewhere, even within a text, as in Match.After(2, "OnBonus").
    bool IsNamedElsewhere(std::size_t at) const {
        const std::u16string_view name = source_.TextOf(source_.At(at)), text = source_.Text();
        const std::size_t first = text.find(name);
        return text.find(name, first + name.size()) != text.npos;
    }

    SourceAnalysis& source_;
    const std::vector<IdeEventDescriptor>& events_;
    std::vector<std::size_t> partners_;  // for each bracket, the one that belongs to it, or the end of the script
    std::vector<Slip> slips_;
};

}  // namespace

std::vector<Slip> FindSlips(SourceAnalysis& source, const std::vector<IdeEventDescriptor>& events) {
    return SlipFinder(source, events).Run();
}

}  // namespace game::scripting
