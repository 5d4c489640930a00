#include "game/scripting/binding/semantic_analyzer.h"

#include <ranges>

#include "game/scripting/binding/builder.h"
#include "game/scripting/vm/host_member_cache.h"

namespace VYRGames::Scripting::Binding {
namespace {

bool CountsAsNumber(const HostType& type) { return type.IsNumeric() || type.Kind == TypeKind::Char; }

// Null unless all operators of that name on either type give the same.
const HostType* OperatorResult(BinaryOperator op, const HostType& left, const HostType& right) {
    constexpr std::string_view kNames[] = {"op_Addition", "op_Subtraction", "op_Multiply", "op_Division", "op_Modulus"};
    if (op > BinaryOperator::Modulo) return nullptr;
    const HostType* result = nullptr;
    for (const HostType* type : {&left, &right})
        for (const HostMember* method :
             HostMemberCache::GetMethods(*type, kNames[int(op)], HostMemberCache::DeclaredStatic)) {
            if (method->Parameters.size() != 2) continue;
            if (result && result != method->Type) return nullptr;
            result = method->Type;
        }
    return result;
}

const HostType* BinaryResult(BinaryOperator op, const HostType* left, const HostType* right) {
    if (!left || !right) return nullptr;
    const auto either = [&](TypeKind kind) { return left->Kind == kind || right->Kind == kind; };
    if (op == BinaryOperator::Add && either(TypeKind::String)) return Builtin().String;
    if (op >= BinaryOperator::Equal && op <= BinaryOperator::LogicalOr) return Builtin().Bool;
    if (!CountsAsNumber(*left) || !CountsAsNumber(*right)) return OperatorResult(op, *left, *right);
    if (left->IsFloating() || right->IsFloating()) return Builtin().Double;
    return either(TypeKind::Int64) || either(TypeKind::UInt64) ? Builtin().Int64 : Builtin().Int32;
}

class Analysis {
public:
    explicit Analysis(TypeResolver& resolver) : resolver_(resolver) {}

    void Visit(const SyntaxNode* node) {
        if (node->IsStatement()) VisitStatement(*static_cast<const Statement*>(node));
        else if (node->Tag >= NodeKind::LiteralExpression && node->Tag <= NodeKind::DebugOpExpression)
            static_cast<const Expression*>(node)->ResolvedType = TypeOf(*static_cast<const Expression*>(node));
    }

private:
    using SymbolScope = std::map<std::string, const HostType*>;

    void VisitChildren(const SyntaxNode& node) {
        RewriteChildren(unused_, &node, [&](const SyntaxNode* child) { return Visit(child), child; });
    }
    template <class F> void InScope(F visit) {
        scopes_.emplace_back();
        visit();
        scopes_.pop_back();
    }
    void Declare(const std::string& name, const HostType* type, const HostType* otherwise) {
        scopes_.back()[name] = type ? type : otherwise ? otherwise : Builtin().Object;
    }

    void VisitStatement(const Statement& statement) {
        switch (statement.Tag) {
            case NodeKind::BlockStatement:
            case NodeKind::ForStatement:
            case NodeKind::UsingStatement: return InScope([&] { VisitChildren(statement); });
            case NodeKind::LocalVariableDeclaration: return VisitDeclaration(*statement.As<LocalVariableDeclaration>());
            case NodeKind::ForeachStatement: return InScope([&] { VisitForeach(*statement.As<ForeachStatement>()); });
            case NodeKind::TryStatement: return VisitTry(*statement.As<TryStatement>());
            case NodeKind::SwitchStatement: return VisitSwitch(*statement.As<SwitchStatement>());
            case NodeKind::LabeledStatement:
            case NodeKind::CheckedStatement:
            case NodeKind::YieldStatement: return;
            default: return VisitChildren(statement);
        }
    }

    void VisitDeclaration(const LocalVariableDeclaration& declaration) {
        const HostType* const declared = resolver_.ResolveTypeRef(declaration.DeclaredType);
        for (const VariableDeclarator& local : declaration.Declarators) {
            if (local.Initializer) Visit(local.Initializer);
            Declare(local.Name, declared, local.Initializer ? local.Initializer->ResolvedType : nullptr);
        }
    }

    void VisitForeach(const ForeachStatement& loop) {
        Visit(loop.Source);
        const HostType* const source = loop.Source->ResolvedType;
        Declare(loop.VariableName, resolver_.ResolveTypeRef(loop.ElementType), source ? ElementTypeOf(*source) : nullptr);
        Visit(loop.Body);
    }

    void VisitTry(const TryStatement& attempt) {
        Visit(attempt.Body);
        for (const CatchClause& clause : attempt.Catches)
            InScope([&] {
                if (clause.VariableName)
                    Declare(*clause.VariableName, resolver_.ResolveTypeRef(clause.ExceptionType), Builtin().Exception);
                Visit(clause.Body);
            });
        if (attempt.Finally) Visit(attempt.Finally);
    }

    void VisitSwitch(const SwitchStatement& choice) {
        Visit(choice.Switched);
        for (const SwitchSection& section : choice.Sections) {
            for (const SwitchLabel& label : section.Labels)
                if (label.Value) Visit(label.Value);
            InScope([&] { std::ranges::for_each(section.Statements, [&](const Statement* each) { Visit(each); }); });
        }
    }

    const HostType* TypeOf(const Expression& value) {
        switch (value.Tag) {
            case NodeKind::LiteralExpression: return TypeOfLiteral(*value.As<LiteralExpression>());
            case NodeKind::IdentifierExpression: return Lookup(value.As<IdentifierExpression>()->Name);
            case NodeKind::IsExpression:
            case NodeKind::AsExpression:
            case NodeKind::ArrayCreationExpression:
            case NodeKind::RefArgumentExpression:
            case NodeKind::AwaitExpression:
            case NodeKind::CheckedExpression:
            case NodeKind::SwitchExpression: return nullptr;
            default: VisitChildren(value);
        }
        if (auto* inner = value.As<ParenthesizedExpression>()) return inner->Inner->ResolvedType;
        if (auto* both = value.As<BinaryExpression>())
            return BinaryResult(both->Operator, both->Left->ResolvedType, both->Right->ResolvedType);
        if (auto* one = value.As<UnaryExpression>())
            return one->Operator == UnaryOperator::LogicalNot && one->Operand->ResolvedType ? Builtin().Bool
                                                                                            : one->Operand->ResolvedType;
        if (auto* assignment = value.As<AssignmentExpression>()) return assignment->Target->ResolvedType;
        if (auto* choice = value.As<ConditionalExpression>()) return TypeOfChoice(*choice);
        if (auto* cast = value.As<CastExpression>()) return resolver_.ResolveTypeRef(cast->TargetType);
        if (auto* creation = value.As<NewExpression>()) return resolver_.ResolveTypeRef(creation->TargetType);
        return value.As<InterpolatedStringExpression>() ? Builtin().String : nullptr;
    }

    // A variable is converted to the type found here, which must not cut the fraction off `on ? 1 : 0.5`.
    static const HostType* TypeOfChoice(const ConditionalExpression& choice) {
        const HostType *first = choice.WhenTrue->ResolvedType, *second = choice.WhenFalse->ResolvedType;
        if (!first || !second)
            return first && !first->IsNumeric() ? first : second && !second->IsNumeric() ? second : nullptr;
        return first->IsIntegral() && second->IsFloating() ? second : first;
    }

    const HostType* Lookup(const std::string& name) const {
        for (const SymbolScope& scope : std::views::reverse(scopes_))
            if (const auto found = scope.find(name); found != scope.end()) return found->second;
        return nullptr;
    }

    TypeResolver& resolver_;
    std::vector<SymbolScope> scopes_{1};
    SyntaxArena unused_;
};

}  // namespace

void SemanticAnalyzer::Analyze(const CompilationUnit& unit, TypeResolver& resolver) {
    Analysis analysis(resolver);
    for (const SyntaxNode* member : unit.Members)
        if (member->IsStatement()) analysis.Visit(member);
}

const HostType* TypeOfLiteral(const LiteralExpression& literal) {
    const BuiltinTypes& of = Builtin();
    const HostType* const byKind[] = {of.Int32, of.Double, of.String, of.Char, of.Bool, nullptr};
    return byKind[int(literal.Kind)];
}

}  // namespace VYRGames::Scripting::Binding
