#include "game/scripting/emitter/body_emitter.h"

#include <algorithm>

namespace game::scripting {

using enum OpCode;

std::optional<uint16_t> LocalScope::TryGetSlot(const std::string& name) const {
    for (const LocalScope* scope = this; scope; scope = scope->parent)
        if (const auto found = scope->names.find(name); found != scope->names.end()) return found->second;
    return {};
}

BodyEmitter::BodyEmitter(Compilation& unit, const ScriptType* currentType, bool isStatic)
    : unit_(unit), resolver_(unit.resolver), currentType_(currentType), isStatic_(isStatic) {}

// ---- Bodies

const Chunk& BodyEmitter::CompileBody(const ScriptMethod& method, const BlockStatement* block, const Expression* value) {
    DeclareParameters(method);
    if (value) EmitExpression(*value), Op(Return);
    else EmitBlockBody(block);
    return Finish();
}

// Each constructor runs that of its base first, so those of all base classes run.
const Chunk& BodyEmitter::CompileConstructor(const ScriptMethod& method, const ConstructorDeclaration& constructor) {
    DeclareParameters(method);
    const ConstructorInitializer first = constructor.initializer.value_or(ConstructorInitializer{});
    if (const ScriptType* type = first.kind == ConstructorInitializerKind::This ? currentType_ : currentType_->baseType) {
        EmitThis(constructor.location);
        const uint8_t count = EmitArguments(first.arguments);
        Op(CallScriptBase, Const(type), NameOf(".ctor"), count);
        Op(Pop);
    }
    EmitBlockBody(constructor.body);
    return Finish();
}

const Chunk& BodyEmitter::CompileTopLevel(const Nodes<Statement>& statements) {
    for (const Statement* const& statement : statements)
        if (&statement == &statements.back()) EmitLastStatement(*statement);
        else EmitStatement(*statement);
    EmitBlockBody(nullptr);
    return Finish();
}

void BodyEmitter::DeclareParameters(const ScriptMethod& method) {
    if (!isStatic_) Declare("this");
    for (const ScriptMethodParameter& parameter : method.parameters) {
        const uint16_t slot = Declare(parameter.name);
        locals_[slot].declared = parameter.declaredType;
        if (!parameter.declaredType || parameter.declaredType->kind != TypeKind::Struct) continue;
        Op(LoadLocal, slot);
        Op(Own);
        Op(StoreLocal, slot);
    }
}

void BodyEmitter::EmitBlockBody(const BlockStatement* block) {
    if (block) EmitStatements(block->statements);
    CloseDebugFrame();
    Op(ReturnVoid);
}

void BodyEmitter::EmitLastStatement(const Statement& statement) {
    if (auto* labeled = statement.As<LabeledStatement>(); labeled && labeled->statement->As<ExpressionStatement>()) {
        DefineLabel(*labeled);
        EmitLastStatement(*labeled->statement);
    } else if (auto* step = statement.As<DebugStepStatement>(); step && step->inner->As<ExpressionStatement>()) {
        const uint16_t result = NewSlot();
        EmitDebugStep(*step, result);
        CloseDebugFrame(result);
    } else if (auto* last = statement.As<ExpressionStatement>()) {
        EmitResult(*last->expression);
        Op(Return);
    } else {
        EmitStatement(statement);
    }
}

void BodyEmitter::EmitResult(const Expression& value) {
    EmitExpression(value);
    if (value.resolvedType) Op(Cast, Const(value.resolvedType));
}

Chunk& BodyEmitter::Finish() {
    for (const auto& [name, label] : labels_)
        if (label.position < 0)
            unit_.Report("VYR0170", label.pending.front().at, "goto target '" + name + "' has no matching label");
    Chunk& chunk = unit_.output.chunks.emplace_back(builder_.Finish());
    chunk.owner = &unit_.output;
    chunk.captureSlots = captureSlots_;
    chunk.ownSlot = ownSlot_;
    const bool hasErrors = std::ranges::count(unit_.diagnostics, DiagnosticSeverity::Error, &ScriptDiagnostic::severity);
    if (!hasErrors && !Verify(chunk)) ReportError(unit_.place, "The compiler made unsound code of this body");
    return chunk;
}

// What the lambda captures is copied now, as it is made.
void BodyEmitter::EmitLambda(const LambdaExpression& lambda, const std::string& ownName, const ScriptMethod* standsFor) {
    const auto body = std::make_unique<BodyEmitter>(unit_, currentType_, isStatic_);
    body->parent_ = this;
    body->ownName_ = ownName;
    for (const LambdaParameter& parameter : lambda.parameters) body->Declare(parameter.name);
    if (lambda.expressionBody) body->EmitExpression(*lambda.expressionBody), body->Op(Return);
    else body->EmitStatement(*lambda.blockBody), body->Op(ReturnVoid);

    Chunk& chunk = body->Finish();
    chunk.standsFor = standsFor;
    for (const int slot : body->capturedOuterSlots_) Op(LoadLocal, uint16_t(slot));
    Op(MakeLambda, Const(&chunk), Count(lambda.parameters.size()), Count(chunk.captureSlots.size()));
}

// ---- Small helpers

uint16_t BodyEmitter::NameOf(const std::string& name) {
    unit_.Spend(name.size() / 32);
    return Const(name);
}

void BodyEmitter::PatchHere(const Jumps& jumps) {
    for (const int operand : jumps) PatchHere(operand);
}

void BodyEmitter::Visit(const SyntaxNode& node) {
    unit_.place = node.location;
    unit_.Spend(1);
    builder_.line = node.location.line;
}

void BodyEmitter::FailValue(const SourceLocation& at, std::string message) {
    ReportError(at, std::move(message));
    Op(PushNull);
}

// ---- Locals

uint16_t BodyEmitter::NewSlot() {
    locals_.emplace_back();
    return builder_.ReserveLocal();
}

uint16_t BodyEmitter::StoreInNewSlot() {
    const uint16_t slot = NewSlot();
    Op(StoreLocal, slot);
    return slot;
}

const Expression* BodyEmitter::StoreInHiddenLocal(const char* prefix, const SourceLocation& at) {
    const uint16_t slot = StoreInNewSlot();
    const std::string name = prefix + std::to_string(slot);
    scope_->names[name] = slot;
    return Builder{unit_.arena, at}.Name(name);
}

std::optional<uint16_t> BodyEmitter::TryGetLocal(const std::string& name) {
    if (const std::optional<uint16_t> own = scope_->TryGetSlot(name)) return own;
    // A lambda may call itself by the name of its variable. That has no value yet when the lambda is made.
    if (!ownName_.empty() && name == ownName_) return root_.names[name] = uint16_t(ownSlot_ = NewSlot());
    const std::optional<uint16_t> outer = parent_ ? parent_->TryGetLocal(name) : std::nullopt;
    if (!outer) return {};
    capturedOuterSlots_.push_back(*outer);
    return root_.names[name] = uint16_t(captureSlots_.emplace_back(NewSlot()));
}

bool BodyEmitter::IsLocal(const std::string& name) const {
    return scope_->TryGetSlot(name) || (parent_ && parent_->IsLocal(name));
}

void BodyEmitter::EmitOwn(const HostType* ofVariable, const Expression* value) {
    const bool isNew = value && (value->As<LiteralExpression>() || value->As<NewExpression>() ||
                                 value->As<BinaryExpression>() || value->As<LambdaExpression>());
    const TypeKind kind = ofVariable ? ofVariable->kind : TypeKind::Object;
    const bool mayBeStructure = kind == TypeKind::Struct || kind == TypeKind::Nullable || kind == TypeKind::Object;
    if (mayBeStructure && !isNew) Op(Own);
}

void BodyEmitter::CheckCapturedWrite(const IdentifierExpression& local, uint16_t slot) {
    if (slot != ownSlot_ && !std::ranges::count(captureSlots_, slot)) return;
    unit_.Report("VYR0210", local.location,
                 fmt::format("A lambda cannot change '{0}', a local variable from outside it (the change would be lost). "
                             "Make '{0}' a field, or return the new value from the lambda.",
                             local.name));
}

}  // namespace game::scripting
