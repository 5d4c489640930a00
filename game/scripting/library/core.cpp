#include <fmt/format.h>

#include "game/scripting/library/library.h"
#include "game/scripting/vm/conversions.h"
#include "game/scripting/vm/lambdas.h"

// Objects, exceptions, delegates, tuples, and the interfaces. Those have no members: a call looks at the value's own type.
namespace game::scripting {
namespace {

using enum TypeKind;

struct PlainObject final : CellOf<CellKind::Plain> {
    using CellOf::CellOf;
};

// "T1,T2"; or with a pattern of "T{0} arg{0}": "T1 arg1,T2 arg2".
std::string Numbered(int count, std::string_view pattern = "T{0}") {
    std::string text;
    for (int i = 1; i <= count; i++) text += (i > 1 ? "," : "") + fmt::format(fmt::runtime(pattern), i);
    return text;
}

int64_t NumberOf(StackSlot value) {
    ConvertArgument(value, *Builtin().int64);
    return value.IsInt() ? value.i64 : 0;
}

void AddObjects(LibraryTypes& types) {
    const LibraryMembers common{
        {"string ToString()", [](Call c) { return TextOf(c.self); }},
        {"bool Equals(object obj)", [](Call c) { return ItemsEqual(c.self, c[0]); }},
        {"int GetHashCode()", [](Call c) { return int(HashOf(c.self) ^ HashOf(c.self) >> 32); }},
    };
    const LibraryMembers ofObject{
        {"new()", [](Call c) { return Make<PlainObject>(*Builtin().object); }},
        {"Type GetType()", [](Call c) { return Make<TypeCell>(TypeOf(c.self)); }},
    };
    const LibraryMembers ofEnum{
        {"bool HasFlag(Enum flag)", [](Call c) { return (NumberOf(c.self) & NumberOf(c[0])) == NumberOf(c[0]); }},
        {"int CompareTo(object target)", [](Call c) { return CompareValues(c.self, c[0]); }},
    };
    types.push_back({"System.Void", Void});
    types.push_back({"System.Object", Object, "", common + ofObject});
    types.push_back({"System.ValueType", Class, "", common});
    types.push_back({"System.Enum", Class, "ValueType, IComparable", common + ofEnum});
    types.push_back({"System.Nullable<T>", Nullable});
    types.push_back(
        {"System.Type", Class, "", {{"string Name", [](Call c) { return MakeText(c.This<TypeCell>().value->shortName); }}}});
}

void AddInterfaces(LibraryTypes& types) {
    constexpr std::pair<const char*, const char*> kInterfaces[] = {
        {"System.IDisposable", ""},
        {"System.IComparable", ""},
        {"System.IComparable<T>", ""},
        {"System.IEquatable<T>", ""},
        {"System.Collections.IEnumerable", ""},
        {"System.Collections.IEnumerator", ""},
        {"System.Collections.Generic.IEnumerable<T>", "IEnumerable"},
        {"System.Collections.Generic.IEnumerator<T>", "IEnumerator, IDisposable"},
        {"System.Collections.Generic.ICollection<T>", "IEnumerable<T>"},
        {"System.Collections.Generic.IList<T>", "ICollection<T>"},
        {"System.Collections.Generic.IDictionary<K,V>", "ICollection<KeyValuePair<K,V>>"},
        {"System.Collections.Generic.IReadOnlyCollection<T>", "IEnumerable<T>"},
        {"System.Collections.Generic.IReadOnlyList<T>", "IReadOnlyCollection<T>"},
        {"System.Collections.Generic.IReadOnlyDictionary<K,V>", "IReadOnlyCollection<KeyValuePair<K,V>>"},
    };
    for (const auto& [name, bases] : kInterfaces) types.push_back({name, Interface, bases});
}

void AddExceptions(LibraryTypes& types) {
    const auto make = [](Call c) {
        const HostType& type = *c.member.owner;
        const bool hasMessage = c.Count() && !c[0].IsNull();
        const auto made =
            Make<ExceptionCell>(type, hasMessage ? c[0] : MakeText("Exception of type '" + type.name + "' was thrown."));
        if (c.Count() > 1 && c[1].As<TextCell>())
            made->message = MakeText(fmt::format("{} (Parameter '{}')", Utf8Of(TextOf(c[0])), Utf8Of(c[1])));
        else if (c.Count() > 1) made->inner = c[1];
        return made;
    };
    const LibraryMembers constructors{
        {"new()", make}, {"new(string message)", make}, {"new(string message, Exception innerException)", make}};
    const LibraryMembers named{{"new(string message, string parameter)", make}};
    const LibraryMembers members{
        {"string Message", [](Call c) { return c.This<ExceptionCell>().message; }},
        {"Exception InnerException", [](Call c) { return c.This<ExceptionCell>().inner; }},
    };
    types.push_back({"System.Exception", Class, "", constructors + members});
    for (const std::string name :
         {"InvalidOperation", "Argument", "NotSupported", "NotImplemented", "IndexOutOfRange", "NullReference", "Format",
          "DivideByZero", "Overflow", "InvalidCast", "Collections.Generic.KeyNotFound"})
        types.push_back(
            {"System." + name + "Exception", Class, "Exception", name == "Argument" ? constructors + named : constructors});
    for (const std::string name : {"ArgumentNull", "ArgumentOutOfRange"})
        types.push_back({"System." + name + "Exception", Class, "ArgumentException", constructors});
    types.push_back({"VYRGames.Scripting.ScriptRuntimeException",
                     Class,
                     "Exception",
                     {{"bool IsLimit", [](Call c) { return c.This<ExceptionCell>().isLimit; }}}});
}

// Adds the types of delegates. The first member of each is "Invoke".
void AddDelegates(LibraryTypes& types) {
    const auto add = [&](const std::string& name, const std::string& signature) {
        types.push_back({"System." + name, Delegate, "", {{signature, [](Call c) {
                                                               return InvokeDelegate(c.This<DelegateCell>(), c.values);
                                                           }}}});
    };
    for (int count = 0; count <= 8; count++) {
        const std::string invoke = " Invoke(" + Numbered(count, "T{0} arg{0}") + ")";
        add(count ? "Action<" + Numbered(count) + ">" : "Action", "void" + invoke);
        add("Func<" + Numbered(count) + (count ? ",R>" : "R>"), "R" + invoke);
    }
    add("Predicate<T>", "bool Invoke(T obj)");
    add("Comparison<T>", "int Invoke(T x, T y)");
}

// The item that the member names: Item1 to Item7, or Rest.
StackSlot& ItemOf(Call c) {
    const std::string& name = c.member.name;
    return c.This<TupleCell>().items[name == "Rest" ? 7 : std::size_t(name.back() - '1')];
}

void AddTuples(LibraryTypes& types) {
    const auto make = [](Call c) {
        const auto tuple = Make<TupleCell>(*c.member.owner);
        for (std::size_t i = 0; i < c.Count(); i++) tuple->items.push_back(Stored(c[i], c.TypeArgument(i)));
        return tuple;
    };
    for (int count = 1; count <= 8; count++) {
        LibraryMembers members{{"new(" + Numbered(count, "T{0} item{0}") + ")", make}};
        for (int i = 1; i <= count; i++)
            members.emplace_back(
                i == 8 ? "T8 Rest" : fmt::format("T{0} Item{0}", i),
                [](Call c) { return Loaded(ItemOf(c), *c.member.type); },
                [](Call c) { ItemOf(c) = Stored(c[0], *c.member.type); });
        types.push_back({"System.ValueTuple<" + Numbered(count) + ">", Struct, "IComparable", std::move(members)});
    }
    types.push_back({"System.Collections.Generic.KeyValuePair<K,V>",
                     Struct,
                     "",
                     {{"new(K key, V value)", make},
                      {"K Key", [](Call c) { return Loaded(c.This<TupleCell>().items[0], *c.member.type); }},
                      {"V Value", [](Call c) { return Loaded(c.This<TupleCell>().items[1], *c.member.type); }}}});
}

}  // namespace

void AddCore(LibraryTypes& types) {
    for (const auto add : {AddObjects, AddInterfaces, AddExceptions, AddDelegates, AddTuples}) add(types);
}

}  // namespace game::scripting
