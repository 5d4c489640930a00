#include "game/scripting/emitter/compilation.h"

#include <algorithm>

#include "game/scripting/bytecode/chunk_builder.h"
#include "game/scripting/vm/operators.h"

namespace game::scripting {
namespace {

constexpr std::size_t kMostNodes = 1'000'000;
constexpr std::size_t kMostDiagnostics = 200;

StackSlot ValueOf(const LiteralExpression& literal) {
    switch (literal.kind) {
        case LiteralKind::Integer: return StackSlot::FromI64(std::get<int64_t>(literal.value));
        case LiteralKind::Float: return StackSlot::FromF64(std::get<double>(literal.value));
        case LiteralKind::String: return MakeText(std::get<std::u16string>(literal.value));
        case LiteralKind::Char: return StackSlot::FromChar(std::get<char16_t>(literal.value));
        case LiteralKind::Boolean: return StackSlot::FromBool(std::get<bool>(literal.value));
        default: return {};
    }
}

}  // namespace

void Compilation::Report(const char* code, const SourceLocation& at, std::string message) {
    const auto isThis = [&](const ScriptDiagnostic& known) {
        return known.location.offset == at.offset && known.message == message;
    };
    // A finally block is compiled anew for each way out of its try, with the same errors
    if (std::ranges::any_of(diagnostics, isThis)) return;
    diagnostics.push_back({DiagnosticSeverity::Error, code, std::move(message), at});
    if (diagnostics.size() >= kMostDiagnostics) throw GiveUp();
}

void Compilation::Spend(std::size_t nodes) {
    if ((spent += nodes) > kMostNodes) throw ChunkOverflow("it makes too much code");
}

std::optional<StackSlot> TryEvaluateConstant(const Expression& value) {
    if (auto* literal = value.As<LiteralExpression>()) return ValueOf(*literal);
    if (auto* inner = value.As<ParenthesizedExpression>()) return TryEvaluateConstant(*inner->inner);
    const auto* const sign = value.As<UnaryExpression>();
    if (!sign || sign->op > UnaryOperator::Negate) return {};
    const std::optional<StackSlot> operand = TryEvaluateConstant(*sign->operand);
    if (sign->op == UnaryOperator::Plus) return operand;
    if (!operand || !operand->IsNumeric()) return {};
    return UnaryOperation(OpCode::Neg, *operand);
}

}  // namespace game::scripting
