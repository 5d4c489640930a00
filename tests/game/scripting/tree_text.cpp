#include "tests/game/scripting/tree_text.h"

#include "game/scripting/syntax/patterns.h"

namespace VYRGames::Scripting {
namespace {

using namespace Syntax;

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
    static std::string Of(const ObjectInitializerMember& r) { return Form(r.Name, r.Value); }
    static std::string Of(const CollectionInitializerElement& r) { return Form(r.Arguments); }
    static std::string Of(const InterpolationPart& r) { return Form(r.Text, r.Expression, r.FormatSpec); }
    static std::string Of(const LambdaParameter& r) { return Form(r.Name, r.Type); }
    static std::string Of(const SwitchExpressionArm& r) { return Form(r.Pattern, r.Guard, r.Result); }
    static std::string Of(const VariableDeclarator& r) { return Form(r.Name, r.Initializer); }
    static std::string Of(const CatchClause& r) { return Form(r.ExceptionType, r.VariableName, r.Body); }
    static std::string Of(const SwitchLabel& r) { return Form(r.Value, r.Pattern, r.Guard); }
    static std::string Of(const SwitchSection& r) { return Form(r.Labels, r.Statements); }
    static std::string Of(const Parameter& r) { return Form(r.Modifier, r.Type, r.Name, r.DefaultValue); }
    static std::string Of(const TypeParameter& r) { return Form(r.Name); }
    static std::string Of(const TypeParameterConstraint& r) { return Form(r.Kind, r.NamedType); }
    static std::string Of(const TypeParameterConstraintClause& r) { return Form(r.TypeParameterName, r.Constraints); }
    static std::string Of(const EnumMember& r) { return Form(r.Name, r.Value); }
    static std::string Of(const AccessorDeclaration& r) { return Form(r.Kind, r.Modifiers, r.Body, r.ExpressionBody); }
    static std::string Of(const ConstructorInitializer& r) { return Form(r.Kind, r.Arguments); }

    static std::string Of(const SyntaxNode* node) {
        if (!node) return "-";
        if (auto* n = node->As<LiteralExpression>()) return ToUtf8(n->Text);
        if (auto* n = node->As<IdentifierExpression>()) return n->Name;
        if (node->As<ThisExpression>()) return Form("This");
        if (auto* n = node->As<BaseExpression>()) return Form("Base", n->Receiver, n->Owner);
        if (auto* n = node->As<ParenthesizedExpression>()) return Form("Parenthesized", n->Inner);
        if (auto* n = node->As<MemberAccessExpression>())
            return Form("MemberAccess", n->Target, n->MemberName, n->IsNullConditional);
        if (auto* n = node->As<IndexExpression>()) return Form("Index", n->Target, n->Arguments);
        if (auto* n = node->As<InvocationExpression>()) return Form("Invocation", n->Target, n->TypeArguments, n->Arguments);
        if (auto* n = node->As<BinaryExpression>()) return Form("Binary", n->Operator, n->Left, n->Right);
        if (auto* n = node->As<UnaryExpression>()) return Form("Unary", n->Operator, n->Operand);
        if (auto* n = node->As<AssignmentExpression>()) return Form("Assignment", n->Operator, n->Target, n->Value);
        if (auto* n = node->As<ConditionalExpression>()) return Form("Conditional", n->Condition, n->WhenTrue, n->WhenFalse);
        if (auto* n = node->As<CastExpression>()) return Form("Cast", n->TargetType, n->Operand);
        if (auto* n = node->As<NewExpression>())
            return Form("New", n->TargetType, n->Arguments, n->ObjectInitializers, n->CollectionInitializers);
        if (auto* n = node->As<ArrayCreationExpression>())
            return Form("ArrayCreation", n->ElementType, n->SizeExpression, n->Initializer);
        if (auto* n = node->As<AnonymousObjectCreationExpression>()) return Form("AnonymousObjectCreation", n->Members);
        if (auto* n = node->As<TupleExpression>()) return Form("Tuple", n->Elements);
        if (auto* n = node->As<InterpolatedStringExpression>()) return Form("InterpolatedString", n->Parts);
        if (auto* n = node->As<RefArgumentExpression>()) return Form("RefArgument", n->IsOut, n->Inner);
        if (auto* n = node->As<TypeofExpression>()) return Form("Typeof", n->TargetType);
        if (auto* n = node->As<DefaultExpression>()) return Form("Default", n->TargetType);
        if (auto* n = node->As<NameofExpression>()) return Form("Nameof", n->Operand);
        if (auto* n = node->As<IsExpression>()) return Form("Is", n->Operand, n->TargetType, n->PatternName, n->Pattern);
        if (auto* n = node->As<AsExpression>()) return Form("As", n->Operand, n->TargetType);
        if (auto* n = node->As<LambdaExpression>()) return Form("Lambda", n->Parameters, n->ExpressionBody, n->BlockBody);
        if (auto* n = node->As<AwaitExpression>()) return Form("Await", n->Operand);
        if (auto* n = node->As<CheckedExpression>()) return Form("Checked", n->IsChecked, n->Operand);
        if (auto* n = node->As<SwitchExpression>()) return Form("Switch", n->Operand, n->Arms);
        if (auto* n = node->As<DebugOpExpression>())
            return Form("DebugOp", n->Op, n->Arguments, n->HandledExceptions, n->MethodName, n->TypeName);
        if (auto* n = node->As<TypePattern>()) return Form("TypePattern", n->TargetType, n->Name);
        if (auto* n = node->As<ConstantPattern>()) return Form("ConstantPattern", n->Constant);
        if (auto* n = node->As<VarPattern>()) return Form("VarPattern", n->Name);
        if (node->As<DiscardPattern>()) return Form("DiscardPattern");
        if (auto* n = node->As<NotPattern>()) return Form("NotPattern", n->Inner);
        if (auto* n = node->As<BinaryPattern>()) return Form("BinaryPattern", n->IsAnd, n->Left, n->Right);
        if (auto* n = node->As<RelationalPattern>()) return Form("RelationalPattern", n->Operator, n->Constant);
        if (auto* n = node->As<BlockStatement>()) return Form("Block", n->Statements);
        if (auto* n = node->As<StatementGroup>()) return Form("StatementGroup", n->Statements);
        if (auto* n = node->As<ExpressionStatement>()) return Form("Expression", n->Expression);
        if (auto* n = node->As<LocalVariableDeclaration>()) return Form("LocalVariable", n->DeclaredType, n->Declarators);
        if (auto* n = node->As<IfStatement>()) return Form("If", n->Condition, n->Then, n->Else);
        if (auto* n = node->As<WhileStatement>()) return Form("While", n->Condition, n->Body);
        if (auto* n = node->As<DoWhileStatement>()) return Form("DoWhile", n->Body, n->Condition);
        if (auto* n = node->As<ForStatement>()) return Form("For", n->Initializer, n->Condition, n->Updates, n->Body);
        if (auto* n = node->As<ForeachStatement>())
            return Form("Foreach", n->ElementType, n->VariableName, n->Source, n->Body);
        if (auto* n = node->As<ReturnStatement>()) return Form("Return", n->Value);
        if (node->As<BreakStatement>()) return Form("Break");
        if (node->As<ContinueStatement>()) return Form("Continue");
        if (auto* n = node->As<ThrowStatement>()) return Form("Throw", n->Value);
        if (auto* n = node->As<TryStatement>()) return Form("Try", n->Body, n->Catches, n->Finally);
        if (auto* n = node->As<UsingStatement>()) return Form("Using", n->Resource, n->Body);
        if (auto* n = node->As<SwitchStatement>()) return Form("Switch", n->Switched, n->Sections);
        if (auto* n = node->As<CheckedStatement>()) return Form("Checked", n->IsChecked, n->Body);
        if (auto* n = node->As<YieldStatement>()) return Form("Yield", n->IsBreak, n->Value);
        if (auto* n = node->As<LabeledStatement>()) return Form("Labeled", n->Label, n->Statement);
        if (auto* n = node->As<GotoStatement>()) return Form("Goto", n->Label);
        if (auto* n = node->As<DebugStepStatement>()) return Form("DebugStep", n->Inner, n->HandledExceptions, n->IsGuarded);
        if (auto* n = node->As<DebugEnterStatement>()) return Form("DebugEnter", n->MethodName, n->TypeName);
        if (auto* n = node->As<UsingDirective>()) return Form("UsingDirective", n->Name, n->Alias, n->IsStatic);
        if (auto* n = node->As<CompilationUnit>()) return Form("CompilationUnit", n->Usings, n->Members);
        if (auto* n = node->As<ClassDeclaration>())
            return Form("Class", n->Modifiers, n->Name, n->TypeParameters, n->ConstraintClauses, n->BaseList, n->Members);
        if (auto* n = node->As<StructDeclaration>())
            return Form("Struct", n->Modifiers, n->Name, n->TypeParameters, n->ConstraintClauses, n->BaseList, n->Members);
        if (auto* n = node->As<InterfaceDeclaration>())
            return Form("Interface", n->Modifiers, n->Name, n->TypeParameters, n->ConstraintClauses, n->BaseList,
                        n->Members);
        if (auto* n = node->As<EnumDeclaration>()) return Form("Enum", n->Modifiers, n->Name, n->UnderlyingType, n->Members);
        if (auto* n = node->As<MethodDeclaration>())
            return Form("Method", n->Modifiers, n->ReturnType, n->Name, n->TypeParameters, n->ConstraintClauses,
                        n->Parameters, n->Body, n->ExpressionBody);
        if (auto* n = node->As<FieldDeclaration>()) return Form("Field", n->Modifiers, n->DeclaredType, n->Declarators);
        if (auto* n = node->As<PropertyDeclaration>())
            return Form("Property", n->Modifiers, n->DeclaredType, n->Name, n->Accessors, n->Initializer);
        if (auto* n = node->As<ConstructorDeclaration>())
            return Form("Constructor", n->Modifiers, n->Name, n->Parameters, n->Initializer, n->Body);
        if (auto* n = node->As<IndexerCarrier>()) return Form("IndexerCarrier", n->Modifiers, n->Methods);
        return static_cast<const TypeRef*>(node)->ToString();
    }
};

}  // namespace

std::string TreeText(const SyntaxNode* node) { return Printer::Of(node); }

}  // namespace VYRGames::Scripting
