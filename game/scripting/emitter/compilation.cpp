#include "game/scripting/emitter/compilation.h"

#include "game/scripting/bytecode/chunk_builder.h"
#include "game/scripting/vm/operators.h"

namespace VYRGames::Scripting::Emit {
namespace {

constexpr std::size_t kMostNodes = 1'000'000;
constexpr std::size_t kMostDiagnostics = 200;

StackSlot ValueOf(const LiteralExpression& literal) {
    switch (literal.Kind) {
        case LiteralKind::Integer: return StackSlot::FromI64(std::get<int64_t>(literal.Value));
        case LiteralKind::Float: return StackSlot::FromF64(std::get<double>(literal.Value));
        case LiteralKind::String: return MakeText(std::get<std::u16string>(literal.Value));
        case LiteralKind::Char: return StackSlot::FromChar(std::get<char16_t>(literal.Value));
        case LiteralKind::Boolean: return StackSlot::FromBool(std::get<bool>(literal.Value));
        default: return {};
    }
}

}  // namespace

void Compilation::Report(const char* code, const SourceLocation& at, std::string message) {
    Diagnostics.push_back({DiagnosticSeverity::Error, code, std::move(message), at});
    if (Diagnostics.size() >= kMostDiagnostics) throw GiveUp();
}

void Compilation::Spend(std::size_t nodes) {
    if ((Spent += nodes) > kMostNodes) throw ChunkOverflow("it makes too much code");
}

std::optional<StackSlot> TryEvaluateConstant(const Expression& value) {
    if (auto* literal = value.As<LiteralExpression>()) return ValueOf(*literal);
    if (auto* inner = value.As<ParenthesizedExpression>()) return TryEvaluateConstant(*inner->Inner);
    const auto* const sign = value.As<UnaryExpression>();
    if (!sign || sign->Operator > UnaryOperator::Negate) return {};
    const std::optional<StackSlot> operand = TryEvaluateConstant(*sign->Operand);
    if (sign->Operator == UnaryOperator::Plus) return operand;
    if (!operand || !operand->IsNumeric()) return {};
    return UnaryOperation(OpCode::Neg, *operand);
}

}  // namespace VYRGames::Scripting::Emit
