#pragma once

#include "game/scripting/bytecode/chunk_builder.h"
#include "game/scripting/emitter/compilation.h"

namespace game::scripting {

struct LocalScope {
    const LocalScope* parent;
    std::map<std::string, uint16_t> names{};

    std::optional<uint16_t> TryGetSlot(const std::string& name) const;
};

// Makes the chunk of one method, accessor or lambda, or of the top-level statements. Its parts are listed file by file.
// Each expression leaves one value on the stack, also after an error; each statement leaves none.
class BodyEmitter {
public:
    BodyEmitter(Compilation&, const ScriptType* currentType, bool isStatic);

    // Call one of these functions, and only once.
    const Chunk& CompileBody(const ScriptMethod&, const BlockStatement*, const Expression* expressionBody);
    const Chunk& CompileConstructor(const ScriptMethod&, const ConstructorDeclaration&);
    const Chunk& CompileTopLevel(const Nodes<Statement>&);  // gives the value of the last, if it is an expression

private:
    using Jumps = std::vector<int>;  // positions of targets that are still to be patched
    using Bindings = std::vector<std::pair<std::string, uint16_t>>;
    using NameChain = std::vector<std::string>;

    struct LocalTypes {
        const HostType* declared = nullptr;  // values that are stored in the local are converted to this type
        const HostType* inferred = nullptr;  // what is known of it besides, at compile time
    };
    struct LoopContext {
        bool isSwitch;
        std::size_t tryDepth;
        Jumps breaks{}, continues{};
    };
    struct TryContext {
        int id;
        const BlockStatement* finally;
        Nodes<Statement> region;  // the statements that it protects; empty: the rest of the body
        LocalScope* scope;
        std::size_t loops, catches;  // how many loops and catches are open around it
        std::shared_ptr<std::set<std::string>> labels{};
    };
    struct Goto {
        int operand, tryId;
        SourceLocation at;
    };
    struct Label {
        int position = -1, tryId = 0;
        std::vector<Goto> pending;
    };
    // What a name without an object means in the current class. A state machine also searches the class that its code came
    // from.
    struct ClassMember {
        enum Kind { None, StaticField, StaticProperty, Instance } kind = None;
        const ScriptType* type = nullptr;
        const ScriptField* field = nullptr;
    };

    // ---- body_emitter.cpp
    template <class... Operands> int Op(OpCode op, Operands... operands) { return builder_.Emit(op, operands...); }
    uint16_t Const(Constant constant) { return builder_.AddConstant(std::move(constant)); }
    uint16_t NameOf(const std::string&);
    uint16_t NewCache() { return builder_.ReserveInlineCache(); }
    static uint8_t Count(std::size_t count) { return ChunkBuilder::Count(count); }
    int JumpForward(OpCode op = OpCode::Jump) { return Op(op, int32_t(0)); }
    void PatchHere(int operand) { builder_.PatchI32(operand, builder_.Position()); }
    void PatchHere(const Jumps&);
    void Visit(const SyntaxNode&);
    void ReportError(const SourceLocation& at, std::string message) { unit_.Report("VYR0200", at, std::move(message)); }
    void FailValue(const SourceLocation&, std::string message);  // reports an error, and puts a null in place of the value

    void DeclareParameters(const ScriptMethod&);
    void EmitBlockBody(const BlockStatement*);
    void EmitLastStatement(const Statement&);
    void EmitResult(const Expression&);
    Chunk& Finish();
    void EmitLambda(const LambdaExpression&, const std::string& ownName = {}, const ScriptMethod* standsFor = nullptr);

    struct Scope {  // opens a scope as long as it exists
        explicit Scope(BodyEmitter& body) : body(body), outer(std::exchange(body.scope_, &own)), own{outer} {}
        Scope(const Scope&) = delete;
        ~Scope() { body.scope_ = outer; }
        BodyEmitter& body;
        LocalScope *const outer, own;
    };
    uint16_t NewSlot();
    uint16_t Declare(const std::string& name) { return scope_->names[name] = NewSlot(); }
    uint16_t StoreInNewSlot();
    const Expression* StoreInHiddenLocal(const char* prefix, const SourceLocation&);  // returns the name of the new local
    // Captures the variable if it belongs to an enclosing body
    std::optional<uint16_t> TryGetLocal(const std::string& name);
    bool IsLocal(const std::string& name) const;  // whether it is a local here or in an enclosing body
    void CheckCapturedWrite(const IdentifierExpression&, uint16_t slot);
    // Copies a struct before it is stored in a variable
    void EmitOwn(const HostType* ofVariable, const Expression* value = nullptr);

    // ---- statements.cpp
    void EmitStatement(const Statement&);
    void EmitStatements(const Nodes<Statement>&);
    void EmitLocalDeclaration(const LocalVariableDeclaration&);
    void EmitIf(const IfStatement&);
    void EmitLoop(const Expression* before, const Statement& body, const Nodes<Expression>& updates,
                  const Expression* after);
    void EmitForeach(const ForeachStatement&);
    LoopContext EmitLoopBody(const Statement&);
    void EmitSwitch(const SwitchStatement&);
    void EmitSwitchLabel(const SwitchLabel&, uint16_t subject, Jumps& entries, Bindings&);

    // ---- exits.cpp
    void EmitReturn(const ReturnStatement&);
    void EmitBreakOrContinue(const Statement&);
    void EmitThrow(const ThrowStatement&);
    void EmitTry(const TryStatement&);
    void EmitTryCatch(const TryStatement&);
    int BeginTry(uint16_t exceptionSlot, const BlockStatement* finally, Nodes<Statement> region,
                 const HostType* type = nullptr);
    void EndTry();
    void ExitTryContexts(std::size_t depth);
    void DefineLabel(const LabeledStatement&);
    void EmitGoto(const GotoStatement&);
    void JoinLabel(const Goto&, const Label&);
    int TryId(std::size_t depth) const { return depth ? tries_[depth - 1].id : 0; }

    // ---- patterns.cpp. A test falls through if it matches. Without a list it binds names in the current scope.
    void EmitPatternTest(uint16_t subject, const Pattern&, Jumps& failures, Bindings* = nullptr);
    void EmitTypeTest(uint16_t subject, const TypePattern&, Jumps& failures, Bindings*);
    void EmitComparison(uint16_t subject, OpCode, const Expression& constant, Jumps& failures);
    void Bind(uint16_t subject, const std::string& name, Bindings*);
    void EmitIs(const IsExpression&);
    void EmitSwitchExpression(const SwitchExpression&);

    // ---- expressions.cpp
    void EmitExpression(const Expression&);
    void EmitLink(const Expression&);  // emits one link of a chain that ?. can end early
    void EmitEffect(const Expression&);
    void EmitConstant(StackSlot);
    void EmitBinary(const BinaryExpression&);
    void EmitUnary(const UnaryExpression&);
    void EmitConditional(const ConditionalExpression&);
    void EmitCastExpression(const CastExpression&);
    void EmitDefault(const DefaultExpression&);
    void EmitTypeof(const TypeofExpression&);
    void EmitNameof(const NameofExpression&);
    void EmitInterpolatedString(const InterpolatedStringExpression&);
    static OpCode OpCodeOf(BinaryOperator);

    // ---- creation.cpp
    void EmitNew(const NewExpression&);
    bool EmitNewScriptObject(const ScriptType&, const NewExpression&);
    bool EmitNewHostObject(const NewExpression&);
    void EmitInitializers(const SourceLocation&, std::span<const ObjectInitializerMember>,
                          std::span<const CollectionInitializerElement>);
    void EmitArrayCreation(const ArrayCreationExpression&);
    void EmitTuple(std::span<const Expression* const>, const HostType&);
    void EmitAnonymousObject(const AnonymousObjectCreationExpression&);

    // ---- assignments.cpp
    void EmitAssignment(const AssignmentExpression&, bool keepsValue = true);
    template <class F> void EmitNewValue(const AssignmentExpression&, F loadOld);
    void AssignLocal(const AssignmentExpression&, uint16_t slot, bool keepsValue);
    void AssignIndex(const AssignmentExpression&, const IndexExpression&);
    void AssignMember(const AssignmentExpression&, const MemberAccessExpression&);
    bool TryAssignPartOfCopy(const AssignmentExpression&, const MemberAccessExpression&);
    static bool IsVariable(const Expression&);
    bool IsStored(const Expression&);
    const Expression* EvaluateOnce(const Expression& place);
    void AssignClassMember(const AssignmentExpression&, const ClassMember&, const std::string& name);
    void AssignHostStatic(const AssignmentExpression&, const HostType&, const std::string& name);
    void AssignMemberOfTop(const AssignmentExpression&, const std::string& name);
    void EmitIncrement(const UnaryExpression&, bool keepsValue = true);

    // ---- names.cpp
    void EmitIdentifier(const IdentifierExpression&);
    void EmitMemberAccess(const MemberAccessExpression&);
    void EmitReceiver(const MemberAccessExpression&);
    void EmitThis(const SourceLocation&);
    void EmitInstanceOf(const ScriptType& owner, const SourceLocation&);
    void EmitClassMember(const ClassMember&, const std::string& name, const SourceLocation&);
    bool TryEmitMethodAsLambda(const Expression& method, const std::string& name);
    ClassMember FindClassMember(const std::string& name, bool write) const;
    static ClassMember FindMemberOf(const ScriptType&, const std::string& name, bool write, bool hasInstance);
    bool IsInStateMachine() const { return unit_.movedFrom.contains(currentType_); }
    const ScriptType* WrittenIn() const;  // the class in which the author wrote this code
    bool HasInstance() const;             // whether there is an object of that class
    std::string UndefinedNameMessage(const std::string& name);
    std::string ClosestName(const std::string& name);
    bool ReportUnavailableType(const NameChain&, const SourceLocation&);
    std::string MissingStaticMemberMessage(const HostType&, const std::string& name) const;
    std::string StaticMemberSuffix(const HostType&, const std::string& name) const;
    std::string StaticMethodSuffix(const HostType&, const std::string& name) const;
    std::string MemberNoteSuffix(const HostType&, const std::string& name) const;
    std::string TypeNoteSuffix(std::span<const std::string> chain) const;
    std::string TypeRefNoteSuffix(const TypeRef&) const;

    // ---- calls.cpp
    void EmitInvocation(const InvocationExpression&);
    void EmitMemberCall(const InvocationExpression&, const MemberAccessExpression&);
    void EmitBaseCall(const InvocationExpression&, const BaseExpression&, const std::string& name);
    void EmitInstanceCall(const InvocationExpression&, const MemberAccessExpression&, const TypeList&);
    bool TryEmitBareCall(const InvocationExpression&, const std::string& name);
    void EmitScriptStaticCall(const ScriptType&, const std::string& name, const Nodes<Expression>& arguments);
    bool TryEmitHostStaticCall(const HostType&, const std::string& name, const Nodes<Expression>&, const TypeList&);
    std::optional<TypeList> ResolveTypeArguments(const InvocationExpression&);  // empty: reported
    uint8_t EmitArguments(const Nodes<Expression>&);
    void EmitRefArgumentCopies(const Nodes<Expression>&);

    // ---- static_types.cpp. Nothing is emitted or reported. Null: unknown.
    NameChain TypeNameChainOf(const Expression&);  // empty: it is no dotted name, or begins with a variable
    bool NameIsValue(const std::string& name);
    const ScriptType* ScriptTypeNamed(const NameChain&) const;
    const HostType* StaticTypeOf(const Expression&);
    const HostType* TypeOfName(const std::string& name) const;
    const HostType* TypeOfMember(const MemberAccessExpression&, const InvocationExpression* call);
    // Finds only members that the policy allows
    const HostMember* FindStaticMember(const HostType&, const std::string& name, bool write) const;
    const HostMember* FilterByPolicy(const HostMember*, bool write) const;
    // The receiver's type, if the policy hides this member of it
    const HostType* PolicyHidesMembers(const Expression& receiver, const std::string& name, bool write);
    // Warns if the type has no member of that name, or none that can be called like this.
    void WarnOfSlip(const Expression& receiver, const std::string& name, const SourceLocation&,
                    const InvocationExpression* call = nullptr);
    void WarnOfCallOnObject(const Expression& receiver, const std::string& name,
                            const SourceLocation&);  // warns of a call on an object if the method must be called on its type
    std::optional<const HostType*> TryGetRedirect(const HostType*, const std::string& name) const;

    // ---- debug_steps.cpp
    void EmitDebugEnter(const DebugEnterStatement&);
    void EmitDebugStep(const DebugStepStatement&, std::optional<uint16_t> resultSlot = {});
    void EmitDebugOp(const DebugOpExpression&);
    void EmitDebugLeave();
    void CloseDebugFrame(std::optional<uint16_t> resultSlot = {});
    void EmitEnter(const std::string& method, const std::optional<std::string>& type, bool inStateMachine);
    void EmitDebugProbe(DebugOp, const SourceLocation&, const std::string& filter, uint16_t names, bool canPause);
    void PushDebugFrame();
    uint16_t AddDebugLocalNames();

    Compilation& unit_;
    TypeResolver& resolver_;
    const ScriptType* const currentType_;
    const bool isStatic_;
    BodyEmitter* parent_ = nullptr;  // only set for a lambda

    ChunkBuilder builder_;
    LocalScope root_{nullptr}, *scope_ = &root_;
    std::vector<LocalTypes> locals_;
    std::vector<int> capturedOuterSlots_, captureSlots_;
    std::string ownName_;  // name of the variable that is declared with this lambda
    int ownSlot_ = -1;

    std::vector<LoopContext> loops_;
    std::vector<TryContext> tries_;
    std::vector<uint16_t> catchSlots_;
    std::map<std::string, Label> labels_;
    Jumps nullExits_;
    int lastTryId_ = 0;
    int checked_ = 0;  // above 0: arithmetic is checked

    struct DebugFrame {
        uint16_t slot, exceptionSlot;
        int handler;
    };
    std::optional<DebugFrame> debugFrame_;
};

// The overload that fits the arguments best, by what is known of their types. Null: none takes so many.
const HostMember* ChooseMethod(const MemberList& candidates, const Nodes<Expression>& arguments,
                               const TypeList& typeArguments);
bool NeedsRunTimeOverloadChoice(const MemberList& candidates, const Nodes<Expression>& arguments);

}  // namespace game::scripting
