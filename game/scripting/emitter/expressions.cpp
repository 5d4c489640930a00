#include "game/scripting/emitter/body_emitter.h"

namespace VYRGames::Scripting::Emit {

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
    if (value.As<ThisExpression>())  // in a state machine's own code it is the machine; lambdas are still the author's
        return parent_ && IsInStateMachine() && HasInstance() ? EmitInstanceOf(*WrittenIn(), value.Location)
                                                              : EmitThis(value.Location);
    if (auto* inner = value.As<ParenthesizedExpression>()) return EmitExpression(*inner->Inner);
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
    if (auto* type = value.As<DefaultExpression>(); type && type->TargetType) return EmitDefault(*type);
    if (auto* name = value.As<NameofExpression>()) return EmitNameof(*name);
    if (auto* test = value.As<IsExpression>()) return EmitIs(*test);
    if (auto* lambda = value.As<LambdaExpression>()) return EmitLambda(*lambda);
    if (auto* choice = value.As<SwitchExpression>()) return EmitSwitchExpression(*choice);
    if (auto* operation = value.As<DebugOpExpression>()) return EmitDebugOp(*operation);

    if (auto* index = value.As<IndexExpression>()) {
        EmitLink(*index->Target);
        for (const Expression* argument : index->Arguments) EmitExpression(*argument);
        Op(IndexGet, NewCache(), Count(index->Arguments.size()));
    } else if (auto* tuple = value.As<TupleExpression>()) {
        TypeList types(Count(tuple->Elements.size()), Builtin().Object);
        for (std::size_t i = 0; i < types.size(); i++)  // not for integers: an int may well hold more
            if (const HostType* known = tuple->Elements[i]->ResolvedType; known && known->Kind == TypeKind::Struct)
                types[i] = known;
        EmitTuple(tuple->Elements, *ValueTupleTypeOf(types));
    } else if (auto* context = value.As<CheckedExpression>()) {
        const int before = std::exchange(checked_, checked_ + (context->IsChecked ? 1 : -1));
        EmitExpression(*context->Operand);
        checked_ = before;
    } else {
        FailValue(value.Location, std::string("Unsupported expression: ") + KindNameOf(value));
    }
}

// For what it does: no value is left.
void BodyEmitter::EmitEffect(const Expression& value) {
    if (auto* assignment = value.As<AssignmentExpression>()) return EmitAssignment(*assignment, false);
    if (auto* step = value.As<UnaryExpression>(); step && step->Operator >= UnaryOperator::PreIncrement)
        return EmitIncrement(*step, false);
    EmitExpression(value);
    Op(Pop);
}

void BodyEmitter::EmitConstant(StackSlot value) {
    if (const auto* text = value.As<TextCell>()) unit_.Spend(text->Text.size() / 32);
    if (value.IsNull()) Op(PushNull);
    else if (value.Tag == ValueTag::Bool) Op(value.I64 ? PushTrue : PushFalse);
    else if (value.Tag == ValueTag::I64) Op(PushI64, value.I64);
    else Op(PushConst, Const(std::move(value)));
}

OpCode BodyEmitter::OpCodeOf(BinaryOperator op) {
    constexpr OpCode kByOperator[] = {Add, Sub, Mul, Div,    Rem,   Eq,     Ne,  Lt,  Le, Gt,
                                      Ge,  Nop, Nop, BitAnd, BitOr, BitXor, Shl, Shr, Nop};
    return kByOperator[int(op)];
}

void BodyEmitter::EmitBinary(const BinaryExpression& both) {
    EmitExpression(*both.Left);
    if (both.Operator == BinaryOperator::LogicalAnd || both.Operator == BinaryOperator::LogicalOr) {
        Op(Dup);
        const int decided = JumpForward(both.Operator == BinaryOperator::LogicalAnd ? JumpIfFalse : JumpIfTrue);
        Op(Pop);
        EmitExpression(*both.Right);
        return PatchHere(decided);
    }
    EmitExpression(*both.Right);
    const OpCode op = OpCodeOf(both.Operator);
    if (op == Nop) ReportError(both.Location, "Unsupported binary operator NullCoalescing");
    else Op(checked_ > 0 && op <= Mul ? OpCode(int(op) - int(Add) + int(CheckedAdd)) : op);
}

void BodyEmitter::EmitUnary(const UnaryExpression& one) {
    if (one.Operator >= UnaryOperator::PreIncrement) return EmitIncrement(one);
    EmitExpression(*one.Operand);
    const OpCode byOperator[] = {Pos, checked_ > 0 ? CheckedNeg : Neg, Not, BitNot};
    Op(byOperator[int(one.Operator)]);
}

void BodyEmitter::EmitConditional(const ConditionalExpression& choice) {
    EmitExpression(*choice.Condition);
    const int otherwise = JumpForward(JumpIfFalse);
    EmitExpression(*choice.WhenTrue);
    const int end = JumpForward();
    PatchHere(otherwise);
    EmitExpression(*choice.WhenFalse);
    PatchHere(end);
}

void BodyEmitter::EmitCastExpression(const CastExpression& cast) {
    const HostType* const type = resolver_.ResolveTypeRef(cast.TargetType);
    if (!type) return FailValue(cast.Location, fmt::format("Cannot resolve cast target '{}'", cast.TargetType->ToString()));
    EmitExpression(*cast.Operand);
    Op(Cast, Const(type));
}

void BodyEmitter::EmitDefault(const DefaultExpression& value) {
    if (const HostType* type = resolver_.ResolveTypeRef(value.TargetType)) Op(NewDefault, Const(type));
    else if (IsInStateMachine()) Op(PushNull);  // a debug step resets locals of any type so
    else FailValue(value.Location, fmt::format("Cannot resolve type '{}'", value.TargetType->ToString()));
}

void BodyEmitter::EmitTypeof(const TypeofExpression& value) {
    if (const HostType* type = resolver_.ResolveTypeRef(value.TargetType)) EmitConstant(Make<TypeCell>(*type));
    else FailValue(value.Location, "Cannot resolve type in typeof: " + value.TargetType->ToString());
}

void BodyEmitter::EmitNameof(const NameofExpression& value) {
    const Expression& named = *value.Operand;
    if (auto* name = named.As<IdentifierExpression>()) EmitConstant(MakeText(name->Name));
    else if (auto* access = named.As<MemberAccessExpression>()) EmitConstant(MakeText(access->MemberName));
    else if (named.As<ThisExpression>()) EmitConstant(MakeText("this"));
    else if (named.As<BaseExpression>()) EmitConstant(MakeText("base"));
    else FailValue(value.Location, "Invalid argument to nameof");
}

// Adding a value to a text appends its text form, unless its class declares the operator: hence ToString.
void BodyEmitter::EmitInterpolatedString(const InterpolatedStringExpression& text) {
    if (text.Parts.empty()) EmitConstant(MakeText(""));
    for (const InterpolationPart& part : text.Parts) {
        if (part.IsText()) {
            EmitConstant(MakeText(part.Text));
        } else if (part.FormatSpec) {
            EmitConstant(MakeText(u"{0:" + *part.FormatSpec + u"}"));
            EmitExpression(*part.Expression);
            Op(CallStatic, Const(Builtin().String->Named("Format").front()), Count(2));
        } else {
            EmitExpression(*part.Expression);
            Op(CallStatic, Const(FindLibraryType("Convert")->Named("ToString").front()), Count(1));
        }
        if (&part != text.Parts.data()) Op(Add);
    }
}

}  // namespace VYRGames::Scripting::Emit
