#include "tests/game/scripting/tree_text.h"

#include "game/scripting/syntax/patterns.h"

namespace game {
namespace {

using namespace scripting;

struct Printer {
    template <class... Fields> static std::string Form(const Fields&... fields) {
        std::string text = (... + (" " + Of(fields))) + ")";
        text.front() = '(';
        return text;
    }
    template <class T> requires std::is_enum_v<T> || std::is_integral_v<T> static std::string Of(T value) {
        return std::to_string(int(value));
    }
    template <class T> static std::string Of(const std::optional<T>& value) { return value ? Of(*value) : "-"; }
    template <class T> static std::string Of(const std::vector<T>& items) {
        std::string text;
        for (const T& item : items) text += (text.empty() ? "" : " ") + Of(item);
        return "[" + text + "]";
    }
    static std::string Of(const std::string& text) { return text; }
    static std::string Of(const std::u16string& text) { return "'" + ToUtf8(text) + "'"; }
    static std::string Of(const ObjectInitializerMember& r) { return Form(r.name, r.value); }
    static std::string Of(const CollectionInitializerElement& r) { return Form(r.arguments); }
    static std::string Of(const InterpolationPart& r) { return Form(r.text, r.expression, r.formatSpec); }
    static std::string Of(const LambdaParameter& r) { return Form(r.name, r.type); }
    static std::string Of(const SwitchExpressionArm& r) { return Form(r.pattern, r.guard, r.result); }
    static std::string Of(const VariableDeclarator& r) { return Form(r.name, r.initializer); }
    static std::string Of(const CatchClause& r) { return Form(r.exceptionType, r.variableName, r.body); }
    static std::string Of(const SwitchLabel& r) { return Form(r.value, r.pattern, r.guard); }
    static std::string Of(const SwitchSection& r) { return Form(r.labels, r.statements); }
    static std::string Of(const Parameter& r) { return Form(r.modifier, r.type, r.name, r.defaultValue); }
    static std::string Of(const TypeParameter& r) { return Form(r.name); }
    static std::string Of(const TypeParameterConstraint& r) { return Form(r.kind, r.namedType); }
    static std::string Of(const TypeParameterConstraintClause& r) { return Form(r.typeParameterName, r.constraints); }
    static std::string Of(const EnumMember& r) { return Form(r.name, r.value); }
    static std::string Of(const AccessorDeclaration& r) { return Form(r.kind, r.modifiers, r.body, r.expressionBody); }
    static std::string Of(const ConstructorInitializer& r) { return Form(r.kind, r.arguments); }

    static std::string Of(const SyntaxNode* node) {
        if (!node) return "-";
        if (auto* n = node->As<LiteralExpression>()) return ToUtf8(n->text);
        if (auto* n = node->As<IdentifierExpression>()) return n->name;
        if (node->As<ThisExpression>()) return Form("This");
        if (auto* n = node->As<BaseExpression>()) return Form("Base", n->receiver, n->owner);
        if (auto* n = node->As<ParenthesizedExpression>()) return Form("Parenthesized", n->inner);
        if (auto* n = node->As<MemberAccessExpression>())
            return Form("MemberAccess", n->target, n->memberName, n->isNullConditional);
        if (auto* n = node->As<IndexExpression>()) return Form("Index", n->target, n->arguments);
        if (auto* n = node->As<InvocationExpression>()) return Form("Invocation", n->target, n->typeArguments, n->arguments);
        if (auto* n = node->As<BinaryExpression>()) return Form("Binary", n->op, n->left, n->right);
        if (auto* n = node->As<UnaryExpression>()) return Form("Unary", n->op, n->operand);
        if (auto* n = node->As<AssignmentExpression>()) return Form("Assignment", n->op, n->target, n->value);
        if (auto* n = node->As<ConditionalExpression>()) return Form("Conditional", n->condition, n->whenTrue, n->whenFalse);
        if (auto* n = node->As<CastExpression>()) return Form("Cast", n->targetType, n->operand);
        if (auto* n = node->As<NewExpression>())
            return Form("New", n->targetType, n->arguments, n->objectInitializers, n->collectionInitializers);
        if (auto* n = node->As<ArrayCreationExpression>())
            return Form("ArrayCreation", n->elementType, n->sizeExpression, n->initializer);
        if (auto* n = node->As<AnonymousObjectCreationExpression>()) return Form("AnonymousObjectCreation", n->members);
        if (auto* n = node->As<TupleExpression>()) return Form("Tuple", n->elements);
        if (auto* n = node->As<InterpolatedStringExpression>()) return Form("InterpolatedString", n->parts);
        if (auto* n = node->As<RefArgumentExpression>()) return Form("RefArgument", n->isOut, n->inner);
        if (auto* n = node->As<TypeofExpression>()) return Form("Typeof", n->targetType);
        if (auto* n = node->As<DefaultExpression>()) return Form("Default", n->targetType);
        if (auto* n = node->As<NameofExpression>()) return Form("Nameof", n->operand);
        if (auto* n = node->As<IsExpression>()) return Form("Is", n->operand, n->targetType, n->patternName, n->pattern);
        if (auto* n = node->As<AsExpression>()) return Form("As", n->operand, n->targetType);
        if (auto* n = node->As<LambdaExpression>()) return Form("Lambda", n->parameters, n->expressionBody, n->blockBody);
        if (auto* n = node->As<AwaitExpression>()) return Form("Await", n->operand);
        if (auto* n = node->As<CheckedExpression>()) return Form("Checked", n->isChecked, n->operand);
        if (auto* n = node->As<SwitchExpression>()) return Form("Switch", n->operand, n->arms);
        if (auto* n = node->As<DebugOpExpression>())
            return Form("DebugOp", n->op, n->arguments, n->handledExceptions, n->methodName, n->typeName);
        if (auto* n = node->As<TypePattern>()) return Form("TypePattern", n->targetType, n->name);
        if (auto* n = node->As<ConstantPattern>()) return Form("ConstantPattern", n->constant);
        if (auto* n = node->As<VarPattern>()) return Form("VarPattern", n->name);
        if (node->As<DiscardPattern>()) return Form("DiscardPattern");
        if (auto* n = node->As<NotPattern>()) return Form("NotPattern", n->inner);
        if (auto* n = node->As<BinaryPattern>()) return Form("BinaryPattern", n->isAnd, n->left, n->right);
        if (auto* n = node->As<RelationalPattern>()) return Form("RelationalPattern", n->op, n->constant);
        if (auto* n = node->As<BlockStatement>()) return Form("Block", n->statements);
        if (auto* n = node->As<StatementGroup>()) return Form("StatementGroup", n->statements);
        if (auto* n = node->As<ExpressionStatement>()) return Form("Expression", n->expression);
        if (auto* n = node->As<LocalVariableDeclaration>()) return Form("LocalVariable", n->declaredType, n->declarators);
        if (auto* n = node->As<IfStatement>()) return Form("If", n->condition, n->then, n->otherwise);
        if (auto* n = node->As<WhileStatement>()) return Form("While", n->condition, n->body);
        if (auto* n = node->As<DoWhileStatement>()) return Form("DoWhile", n->body, n->condition);
        if (auto* n = node->As<ForStatement>()) return Form("For", n->initializer, n->condition, n->updates, n->body);
        if (auto* n = node->As<ForeachStatement>())
            return Form("Foreach", n->elementType, n->variableName, n->source, n->body);
        if (auto* n = node->As<ReturnStatement>()) return Form("Return", n->value);
        if (node->As<BreakStatement>()) return Form("Break");
        if (node->As<ContinueStatement>()) return Form("Continue");
        if (auto* n = node->As<ThrowStatement>()) return Form("Throw", n->value);
        if (auto* n = node->As<TryStatement>()) return Form("Try", n->body, n->catches, n->finally);
        if (auto* n = node->As<UsingStatement>()) return Form("Using", n->resource, n->body);
        if (auto* n = node->As<SwitchStatement>()) return Form("Switch", n->switched, n->sections);
        if (auto* n = node->As<CheckedStatement>()) return Form("Checked", n->isChecked, n->body);
        if (auto* n = node->As<YieldStatement>()) return Form("Yield", n->isBreak, n->value);
        if (auto* n = node->As<LabeledStatement>()) return Form("Labeled", n->label, n->statement);
        if (auto* n = node->As<GotoStatement>()) return Form("Goto", n->label);
        if (auto* n = node->As<DebugStepStatement>()) return Form("DebugStep", n->inner, n->handledExceptions, n->isGuarded);
        if (auto* n = node->As<DebugEnterStatement>()) return Form("DebugEnter", n->methodName, n->typeName);
        if (auto* n = node->As<UsingDirective>()) return Form("UsingDirective", n->name, n->alias, n->isStatic);
        if (auto* n = node->As<CompilationUnit>()) return Form("CompilationUnit", n->usings, n->members);
        if (auto* n = node->As<ClassDeclaration>())
            return Form("Class", n->modifiers, n->name, n->typeParameters, n->constraintClauses, n->baseList, n->members);
        if (auto* n = node->As<StructDeclaration>())
            return Form("Struct", n->modifiers, n->name, n->typeParameters, n->constraintClauses, n->baseList, n->members);
        if (auto* n = node->As<InterfaceDeclaration>())
            return Form("Interface", n->modifiers, n->name, n->typeParameters, n->constraintClauses, n->baseList,
                        n->members);
        if (auto* n = node->As<EnumDeclaration>()) return Form("Enum", n->modifiers, n->name, n->underlyingType, n->members);
        if (auto* n = node->As<MethodDeclaration>())
            return Form("Method", n->modifiers, n->returnType, n->name, n->typeParameters, n->constraintClauses,
                        n->parameters, n->body, n->expressionBody);
        if (auto* n = node->As<FieldDeclaration>()) return Form("Field", n->modifiers, n->declaredType, n->declarators);
        if (auto* n = node->As<PropertyDeclaration>())
            return Form("Property", n->modifiers, n->declaredType, n->name, n->accessors, n->initializer);
        if (auto* n = node->As<ConstructorDeclaration>())
            return Form("Constructor", n->modifiers, n->name, n->parameters, n->initializer, n->body);
        if (auto* n = node->As<IndexerCarrier>()) return Form("IndexerCarrier", n->modifiers, n->methods);
        return static_cast<const TypeRef*>(node)->ToString();
    }
};

}  // namespace

std::string TreeText(const SyntaxNode* node) { return Printer::Of(node); }

}  // namespace game
