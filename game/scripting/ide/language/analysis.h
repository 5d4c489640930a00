#pragma once

#include "game/scripting/binding/type_resolver.h"
#include "game/scripting/embedding/compiler.h"
#include "game/scripting/lexing/lexer.h"

namespace game::scripting {

// The meaning of an expression: a value of this type, or the type itself.
struct TypedExpression {
    const HostType* type = nullptr;
    bool isStatic = false;

    explicit operator bool() const { return type; }
};

// Reads a script while it is being typed, so it need not compile: which names it knows at a place, and what an expression is.
// What makes no sense has no type. Hold the ScriptLock.
class SourceAnalysis {
public:
    using Variable = std::pair<std::u16string, const HostType*>;

    SourceAnalysis(std::u16string text, const ScriptCompileOptions&, std::string_view preamble);

    std::size_t OffsetOf(int line, int column) const;  // line and column count from 1
    std::size_t WordBegin(std::size_t offset) const;   // beginning of the word that ends or stands there
    std::size_t WordEnd(std::size_t offset) const;
    std::u16string_view Text() const { return text_; }

    // The number of tokens that end before or at an offset. Comments don't count.
    std::size_t TokensBefore(std::size_t offset) const;
    const Token& At(std::size_t token) const { return token < tokens_.size() ? tokens_[token] : tokens_.back(); }
    std::u16string_view TextOf(const Token& token) const { return token.GetText(text_); }

    // Fields of the script, and the parameters and locals that can be used there. The innermost comes last.
    std::vector<Variable> VariablesAt(std::size_t token);
    TypedExpression TypeBefore(std::size_t token);  // the type of the expression that ends before this token
    const HostType* TypeNamed(std::u16string_view name);

    struct Callee {
        std::vector<const HostMember*> overloads;
        int argument = 0;         // index of the argument at the place, from 0
        bool takesOwner = false;  // the first parameter is what stands before the dot
    };
    std::optional<Callee> CallAround(std::size_t token);

    // Methods that scripts can call without an object, as if they derived from the engine's own classes.
    std::vector<const HostMember*> BareMethods() const;
    // Types that replace this one in scripts: for all calls or only some of them, on its objects or on the type.
    const HostType& ServedBy(const HostType&) const;  // the type itself, if no other does
    std::vector<const HostMember*> ServedCalls(TypedExpression owner, std::u16string_view name = {}) const;
    bool Allows(const HostType&, const HostMember&) const;
    TypeResolver& Types() { return types_; }

private:
    using Variables = std::vector<Variable>;

    std::size_t OpeningOf(std::size_t close) const;  // the bracket that belongs to the one there
    std::size_t BehindGroup(std::size_t open) const;
    std::size_t ExpressionBegin(std::size_t end) const;
    std::optional<std::size_t> BehindType(std::size_t token) const;
    std::optional<Variable> DeclarationAt(std::size_t token, const Variables& known, const Variables& header);
    const HostType* TypeOfTokens(std::size_t begin, std::size_t end);
    const HostType* ReadTypeName(std::size_t& at, std::size_t end, int depth = 0);
    TypedExpression TypeOf(std::size_t begin, std::size_t end, const Variables&);
    TypedExpression Primary(std::size_t& at, std::size_t end, const Variables&);
    TypedExpression MemberOf(TypedExpression, std::size_t& at, std::size_t end);
    std::vector<const HostMember*> Named(TypedExpression, std::u16string_view name) const;
    std::u16string_view Between(std::size_t begin, std::size_t end) const;

    const std::u16string text_;
    std::vector<Token> tokens_;
    const ScriptCompileOptions& options_;
    TypeResolver types_;
    Variables globals_;
};

bool IsWordUnit(char16_t);

}  // namespace game::scripting
