#include "game/scripting/emitter/body_emitter.h"

namespace game::scripting {

using enum OpCode;

namespace {

const char* KindNameOf(const Expression& unsupported) {
    if (unsupported.As<AsExpression>()) return "AsExpression";
    if (unsupported.As<AwaitExpression>()) return "AwaitExpression";
    if (unsupported.As<BaseExpression>()) return "BaseExpression";
    return unsupported.As<RefArgumentExpression>() ? "RefArgumentExpression" : "DefaultExpression";
}

}  // namespace

void BodyEmitter::EmitExpression(const Expression& value) {
    Jumps outer = std::exchange(nullExits_, {});
    EmitLink(value);
    PatchHere(std::exchange(nullExits_, std::move(outer)));
}

void BodyEmitter::EmitLink(const Expression& value) {
    Visit(value);
    if (value.As<LiteralExpression>()) return EmitConstant(*TryEvaluateConstant(value));
    if (auto* name = value.As<IdentifierExpression>()) return EmitIdentifier(*name);
    // in a state machine's own code, `this` is the machine; in its lambdas, it is the author's object
    if (value.As<ThisExpression>())
        return parent_ && IsInStateMachine() && HasInstance() ? EmitInstanceOf(*WrittenIn(), value.location)
                                                              : EmitThis(value.location);
    if (auto* inner = value.As<ParenthesizedExpression>()) return EmitExpression(*inner->inner);
    if (auto* access = value.As<MemberAccessExpression>()) return EmitMemberAccess(*access);
    if (auto* call = value.As<InvocationExpression>()) return EmitInvocation(*call);
    if (auto* both = value.As<BinaryExpression>()) return EmitBinary(*both);
    if (auto* one = value.As<UnaryExpression>()) return EmitUnary(*one);
    if (auto* assignment = value.As<AssignmentExpression>()) return EmitAssignment(*assignment);
    if (auto* choice = value.As<ConditionalExpression>()) return EmitConditional(*choice);
    if (auto* cast = value.As<CastExpression>()) return EmitCastExpression(*cast);
    if (auto* creation = value.As<NewExpression>()) return EmitNew(*creation);
    if (auto* creation = value.As<ArrayCreationExpression>()) return EmitArrayCreation(*creation);
    if (auto* creation = value.As<AnonymousObjectCreationExpression>()) return EmitAnonymousObject(*creation);
    if (auto* text = value.As<InterpolatedStringExpression>()) return EmitInterpolatedString(*text);
    if (auto* type = value.As<TypeofExpression>()) return EmitTypeof(*type);
    if (auto* type = value.As<DefaultExpression>(); type && type->targetType) return EmitDefault(*type);
    if (auto* name = value.As<NameofExpression>()) return EmitNameof(*name);
    if (auto* test = value.As<IsExpression>()) return EmitIs(*test);
    if (auto* lambda = value.As<LambdaExpression>()) return EmitLambda(*lambda);
    if (auto* choice = value.As<SwitchExpression>()) return EmitSwitchExpression(*choice);
    if (auto* operation = value.As<DebugOpExpression>()) return EmitDebugOp(*operation);

    if (auto* index = value.As<IndexExpression>()) {
        EmitLink(*index->target);
        for (const Expression* argument : index->arguments) EmitExpression(*argument);
        Op(IndexGet, NewCache(), Count(index->arguments.size()));
    } else if (auto* tuple = value.As<TupleExpression>()) {
        TypeList types(Count(tuple->elements.size()), Builtin().object);
        // only structs keep their type: what counts as an int here may be a larger number
        for (std::size_t i = 0; i < types.size(); i++)
            if (const HostType* known = tuple->elements[i]->resolvedType; known && known->kind == TypeKind::Struct)
                types[i] = known;
        EmitTuple(tuple->elements, *ValueTupleTypeOf(types));
    } else if (auto* context = value.As<CheckedExpression>()) {
        const int before = std::exchange(checked_, checked_ + (context->isChecked ? 1 : -1));
        EmitExpression(*context->operand);
        checked_ = before;
    } else {
        FailValue(value.location, std::string("Unsupported expression: ") + KindNameOf(value));
    }
}

// Runs an expression only for its effect, and leaves no value.
void BodyEmitter::EmitEffect(const Expression& value) {
    if (auto* assignment = value.As<AssignmentExpression>()) return EmitAssignment(*assignment, false);
    if (auto* step = value.As<UnaryExpression>(); step && step->op >= UnaryOperator::PreIncrement)
        return EmitIncrement(*step, false);
    EmitExpression(value);
    Op(Pop);
}

void BodyEmitter::EmitConstant(StackSlot value) {
    if (const auto* text = value.As<TextCell>()) unit_.Spend(text->text.size() / 32);
    if (value.IsNull()) Op(PushNull);
    else if (value.tag == ValueTag::Bool) Op(value.i64 ? PushTrue : PushFalse);
    else if (value.tag == ValueTag::I64) Op(PushI64, value.i64);
    else Op(PushConst, Const(std::move(value)));
}

OpCode BodyEmitter::OpCodeOf(BinaryOperator op) {
    constexpr OpCode kByOperator[] = {Add, Sub, Mul, Div,    Rem,   Eq,     Ne,  Lt,  Le, Gt,
                                      Ge,  Nop, Nop, BitAnd, BitOr, BitXor, Shl, Shr, Nop};
    return kByOperator[int(op)];
}

void BodyEmitter::EmitBinary(const BinaryExpression& both) {
    EmitExpression(*both.left);
    if (both.op == BinaryOperator::LogicalAnd || both.op == BinaryOperator::LogicalOr) {
        Op(Dup);
        const int decided = JumpForward(both.op == BinaryOperator::LogicalAnd ? JumpIfFalse : JumpIfTrue);
        Op(Pop);
        EmitExpression(*both.right);
        return PatchHere(decided);
    }
    EmitExpression(*both.right);
    const OpCode op = OpCodeOf(both.op);
    if (op == Nop) ReportError(both.location, "Unsupported binary operator NullCoalescing");
    else Op(checked_ > 0 && op <= Mul ? OpCode(int(op) - int(Add) + int(CheckedAdd)) : op);
}

void BodyEmitter::EmitUnary(const UnaryExpression& one) {
    if (one.op >= UnaryOperator::PreIncrement) return EmitIncrement(one);
    EmitExpression(*one.operand);
    const OpCode byOperator[] = {Pos, checked_ > 0 ? CheckedNeg : Neg, Not, BitNot};
    Op(byOperator[int(one.op)]);
}

void BodyEmitter::EmitConditional(const ConditionalExpression& choice) {
    EmitExpression(*choice.condition);
    const int otherwise = JumpForward(JumpIfFalse);
    EmitExpression(*choice.whenTrue);
    const int end = JumpForward();
    PatchHere(otherwise);
    EmitExpression(*choice.whenFalse);
    PatchHere(end);
}

void BodyEmitter::EmitCastExpression(const CastExpression& cast) {
    const HostType* const type = resolver_.ResolveTypeRef(cast.targetType);
    if (!type) return FailValue(cast.location, fmt::format("Cannot resolve cast target '{}'", cast.targetType->ToString()));
    EmitExpression(*cast.operand);
    Op(Cast, Const(type));
}

void BodyEmitter::EmitDefault(const DefaultExpression& value) {
    if (const HostType* type = resolver_.ResolveTypeRef(value.targetType)) Op(NewDefault, Const(type));
    else if (IsInStateMachine()) Op(PushNull);  // this is how a debug step resets locals, whatever their type
    else FailValue(value.location, fmt::format("Cannot resolve type '{}'", value.targetType->ToString()));
}

void BodyEmitter::EmitTypeof(const TypeofExpression& value) {
    if (const HostType* type = resolver_.ResolveTypeRef(value.targetType)) EmitConstant(Make<TypeCell>(*type));
    else FailValue(value.location, "Cannot resolve type in typeof: " + value.targetType->ToString());
}

void BodyEmitter::EmitNameof(const NameofExpression& value) {
    const Expression& named = *value.operand;
    if (auto* name = named.As<IdentifierExpression>()) EmitConstant(MakeText(name->name));
    else if (auto* access = named.As<MemberAccessExpression>()) EmitConstant(MakeText(access->memberName));
    else if (named.As<ThisExpression>()) EmitConstant(MakeText("this"));
    else if (named.As<BaseExpression>()) EmitConstant(MakeText("base"));
    else FailValue(value.location, "Invalid argument to nameof");
}

// Adding a value to a text appends its text form, unless its class declares the operator: hence ToString.
void BodyEmitter::EmitInterpolatedString(const InterpolatedStringExpression& text) {
    if (text.parts.empty()) EmitConstant(MakeText(""));
    for (const InterpolationPart& part : text.parts) {
        if (part.IsText()) {
            EmitConstant(MakeText(part.text));
        } else if (part.formatSpec) {
            EmitConstant(MakeText(u"{0:" + *part.formatSpec + u"}"));
            EmitExpression(*part.expression);
            Op(CallStatic, Const(Builtin().string->Named("Format").front()), Count(2));
        } else {
            EmitExpression(*part.expression);
            Op(CallStatic, Const(FindLibraryType("Convert")->Named("ToString").front()), Count(1));
        }
        if (&part != text.parts.data()) Op(Add);
    }
}

}  // namespace game::scripting
