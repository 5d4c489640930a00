#include "game/scripting/binding/semantic_analyzer.h"

#include <ranges>

#include "game/scripting/binding/builder.h"
#include "game/scripting/vm/host_member_cache.h"

namespace game::scripting {
namespace {

bool CountsAsNumber(const HostType& type) { return type.IsNumeric() || type.kind == TypeKind::Char; }

// Null unless all operators of that name on either type give the same.
const HostType* OperatorResult(BinaryOperator op, const HostType& left, const HostType& right) {
    constexpr std::string_view kNames[] = {"op_Addition", "op_Subtraction", "op_Multiply", "op_Division", "op_Modulus"};
    if (op > BinaryOperator::Modulo) return nullptr;
    const HostType* result = nullptr;
    for (const HostType* type : {&left, &right})
        for (const HostMember* method :
             HostMemberCache::GetMethods(*type, kNames[int(op)], HostMemberCache::DeclaredStatic)) {
            if (method->parameters.size() != 2) continue;
            if (result && result != method->type) return nullptr;
            result = method->type;
        }
    return result;
}

const HostType* BinaryResult(BinaryOperator op, const HostType* left, const HostType* right) {
    if (!left || !right) return nullptr;
    const auto either = [&](TypeKind kind) { return left->kind == kind || right->kind == kind; };
    if (op == BinaryOperator::Add && either(TypeKind::String)) return Builtin().string;
    if (op >= BinaryOperator::Equal && op <= BinaryOperator::LogicalOr) return Builtin().boolean;
    if (!CountsAsNumber(*left) || !CountsAsNumber(*right)) return OperatorResult(op, *left, *right);
    if (left->IsFloating() || right->IsFloating()) return Builtin().doubleFloat;
    return either(TypeKind::Int64) || either(TypeKind::UInt64) ? Builtin().int64 : Builtin().int32;
}

class Analysis {
public:
    explicit Analysis(TypeResolver& resolver) : resolver_(resolver) {}

    void Visit(const SyntaxNode* node) {
        if (node->IsStatement()) VisitStatement(*static_cast<const Statement*>(node));
        else if (node->tag >= NodeKind::LiteralExpression && node->tag <= NodeKind::DebugOpExpression)
            static_cast<const Expression*>(node)->resolvedType = TypeOf(*static_cast<const Expression*>(node));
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
        scopes_.back()[name] = type ? type : otherwise ? otherwise : Builtin().object;
    }

    void VisitStatement(const Statement& statement) {
        switch (statement.tag) {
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
        const HostType* const declared = resolver_.ResolveTypeRef(declaration.declaredType);
        for (const VariableDeclarator& local : declaration.declarators) {
            if (local.initializer) Visit(local.initializer);
            Declare(local.name, declared, local.initializer ? local.initializer->resolvedType : nullptr);
        }
    }

    void VisitForeach(const ForeachStatement& loop) {
        Visit(loop.source);
        const HostType* const source = loop.source->resolvedType;
        Declare(loop.variableName, resolver_.ResolveTypeRef(loop.elementType), source ? ElementTypeOf(*source) : nullptr);
        Visit(loop.body);
    }

    void VisitTry(const TryStatement& attempt) {
        Visit(attempt.body);
        for (const CatchClause& clause : attempt.catches)
            InScope([&] {
                if (clause.variableName)
                    Declare(*clause.variableName, resolver_.ResolveTypeRef(clause.exceptionType), Builtin().exception);
                Visit(clause.body);
            });
        if (attempt.finally) Visit(attempt.finally);
    }

    void VisitSwitch(const SwitchStatement& choice) {
        Visit(choice.switched);
        for (const SwitchSection& section : choice.sections) {
            for (const SwitchLabel& label : section.labels)
                if (label.value) Visit(label.value);
            InScope([&] { std::ranges::for_each(section.statements, [&](const Statement* each) { Visit(each); }); });
        }
    }

    const HostType* TypeOf(const Expression& value) {
        switch (value.tag) {
            case NodeKind::LiteralExpression: return TypeOfLiteral(*value.As<LiteralExpression>());
            case NodeKind::IdentifierExpression: return Lookup(value.As<IdentifierExpression>()->name);
            case NodeKind::IsExpression:
            case NodeKind::AsExpression:
            case NodeKind::ArrayCreationExpression:
            case NodeKind::RefArgumentExpression:
            case NodeKind::AwaitExpression:
            case NodeKind::CheckedExpression:
            case NodeKind::SwitchExpression: return nullptr;
            default: VisitChildren(value);
        }
        if (auto* inner = value.As<ParenthesizedExpression>()) return inner->inner->resolvedType;
        if (auto* both = value.As<BinaryExpression>())
            return BinaryResult(both->op, both->left->resolvedType, both->right->resolvedType);
        if (auto* one = value.As<UnaryExpression>())
            return one->op == UnaryOperator::LogicalNot && one->operand->resolvedType ? Builtin().boolean
                                                                                      : one->operand->resolvedType;
        if (auto* assignment = value.As<AssignmentExpression>()) return assignment->target->resolvedType;
        if (auto* choice = value.As<ConditionalExpression>()) return TypeOfChoice(*choice);
        if (auto* cast = value.As<CastExpression>()) return resolver_.ResolveTypeRef(cast->targetType);
        if (auto* creation = value.As<NewExpression>()) return resolver_.ResolveTypeRef(creation->targetType);
        return value.As<InterpolatedStringExpression>() ? Builtin().string : nullptr;
    }

    // A variable is converted to the type found here, which must not cut the fraction off `on ? 1 : 0.5`.
    static const HostType* TypeOfChoice(const ConditionalExpression& choice) {
        const HostType *first = choice.whenTrue->resolvedType, *second = choice.whenFalse->resolvedType;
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
    for (const SyntaxNode* member : unit.members)
        if (member->IsStatement()) analysis.Visit(member);
}

const HostType* TypeOfLiteral(const LiteralExpression& literal) {
    const BuiltinTypes& of = Builtin();
    const HostType* const byKind[] = {of.int32, of.doubleFloat, of.string, of.character, of.boolean, nullptr};
    return byKind[int(literal.kind)];
}

}  // namespace game::scripting
