#include "game/scripting/vm/errors.h"

#include "engine/types/codec.h"
#include "game/scripting/embedding/exceptions.h"
#include "game/scripting/vm/budget.h"
#include "game/scripting/vm/cells.h"
#include "game/scripting/vm/conversions.h"

namespace game::scripting {
namespace {

constexpr int kUnwindingCost = 1000;  // instructions that take about as long as one throw of C++
constexpr int kMostInner = 16;        // errors that a carrier keeps inside each other

StackSlot& InFlight() {
    static StackSlot* const last = new StackSlot;
    return *last;
}

template <class T> bool Is(const std::exception& error) { return dynamic_cast<const T*>(&error); }

struct Place {
    std::exception_ptr failure;
    int line = 0;
};
Place& LastPlace() {
    static Place* const last = new Place;
    return *last;
}

std::string LibraryNameOf(const std::exception& error) {
    if (auto* library = dynamic_cast<const ScriptLibraryException*>(&error)) return library->TypeName();
    if (Is<ScriptRuntimeException>(error)) return "ScriptRuntimeException";
    if (Is<engine::NullArgument>(error)) return "ArgumentNullException";
    if (Is<engine::ArgumentError>(error)) return "ArgumentException";
    if (Is<engine::InvalidOperation>(error)) return "InvalidOperationException";
    if (Is<engine::MissingObject>(error)) return "NullReferenceException";
    if (Is<engine::FormatError>(error)) return "FormatException";
    if (Is<std::out_of_range>(error)) return "IndexOutOfRangeException";
    return "Exception";
}

std::exception_ptr NewCarrier(const ExceptionCell& exception, int depth) {
    const auto* const inner = exception.inner.As<ExceptionCell>();
    std::exception_ptr inside;
    if (inner && depth < kMostInner) inside = inner->isForeign ? inner->carrier : NewCarrier(*inner, depth + 1);
    std::string message = Utf8Of(exception.message);
    if (exception.type != Builtin().runtimeException)
        return std::make_exception_ptr(ScriptLibraryException(exception.type->shortName, std::move(message), inside));
    return std::make_exception_ptr(ScriptRuntimeException(std::move(message), {}, inside));
}

}  // namespace

void ThrowRuntimeFailure(fmt::string_view format, fmt::format_args arguments, bool isLimit) {
    std::string message = fmt::vformat(format, arguments);
    throw isLimit ? ScriptRuntimeException::Limit(std::move(message)) : ScriptRuntimeException(std::move(message));
}

void Raise(const char* type, std::string message) { throw ScriptLibraryException(type, std::move(message)); }
void RaiseOverflow() { Raise("OverflowException", "Arithmetic operation resulted in an overflow."); }

StackSlot ExceptionFrom(const std::exception_ptr& carrier) {
    Budget::fuel -= kUnwindingCost;
    if (auto* last = InFlight().As<ExceptionCell>(); last && last->carrier == carrier) return std::move(InFlight());

    std::string type = "Exception", message = "Unknown error";
    bool isLimit = false;
    try {
        std::rethrow_exception(carrier);
    } catch (const std::exception& error) {
        type = LibraryNameOf(error);
        message = error.what();
        isLimit = Is<ScriptRuntimeException>(error) && static_cast<const ScriptRuntimeException&>(error).isLimit;
    } catch (...) {
    }
    // The limit is lifted for a moment, since the message that the memory is full needs memory, too.
    const std::size_t limit = std::exchange(Heap::limit, SIZE_MAX);
    const HostType* const known = FindLibraryType(type);
    const auto exception = Make<ExceptionCell>(known ? *known : *Builtin().exception, MakeText(message));
    Heap::limit = limit;
    exception->carrier = carrier;
    exception->isForeign = true;
    exception->isLimit = isLimit;
    return exception;
}

StackSlot ExceptionOf(const StackSlot& thrown) {
    if (thrown.As<ExceptionCell>()) return thrown;
    return Make<ExceptionCell>(*Builtin().runtimeException, thrown.IsNull() ? MakeText("null thrown") : TextOf(thrown));
}

std::exception_ptr CarrierOf(const StackSlot& thrown) {
    StackSlot held = ExceptionOf(thrown);
    ExceptionCell& exception = *held.As<ExceptionCell>();
    if (!exception.isForeign) exception.carrier = NewCarrier(exception, 0);
    // Only the one in flight keeps a carrier of our own making: its copy of the message is not counted in the heap.
    if (auto* last = InFlight().As<ExceptionCell>(); last && last != &exception && !last->isForeign) last->carrier = {};
    InFlight() = std::move(held);
    return exception.carrier;
}

void Throw(const StackSlot& thrown) { std::rethrow_exception(CarrierOf(thrown)); }

void NoteLine(const std::exception_ptr& failure, int line) { LastPlace() = {failure, line}; }
int LineOf(const std::exception_ptr& failure) { return LastPlace().failure == failure ? LastPlace().line : 0; }

}  // namespace game::scripting
