#include <algorithm>

#include "game/scripting/library/sequences.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"

// Arrays, List, Queue and Stack.
namespace game::scripting {
namespace {

using Items = HeapVector<StackSlot>;
constexpr std::size_t kNowhere = std::size_t(-1);

// The static members of Array get the array first, and then the same as those of List.
ListCell& Own(Call c) { return c.member.isStatic ? c.Argument<ListCell>(0) : c.This<ListCell>(); }
StackSlot& Operand(Call c) { return c[c.member.isStatic]; }
std::size_t Size(Call c) { return Own(c).items.size(); }
StackSlot ItemAt(Call c, std::size_t index) { return Loaded(Own(c).items[index], Own(c).Element()); }

Items& Changed(Call c, std::size_t work = 0) {
    if (work) Budget::Work(work);
    if (Own(c).type->kind != TypeKind::Array) Own(c).version++;
    return Own(c).items;
}

Held<ListCell> Filled(const HostType& type, std::span<const StackSlot> items) {
    Budget::CountAllocation(int64_t(items.size()), type.shortName);
    Budget::Work(items.size());
    const auto list = Make<ListCell>(type);
    list->items.assign(items.begin(), items.end());
    return list;
}

template <class F> std::size_t FindWhere(Call c, bool last, F holds) {
    for (std::size_t step = Own(c).head; step < Size(c); step++) {
        Budget::Work(4);
        const std::size_t index = last ? Size(c) - 1 - step : step;
        if (holds(Own(c).items[index])) return index < Size(c) ? index : kNowhere;
    }
    return kNowhere;
}

std::size_t IndexOf(Call c, bool last = false) {
    ConvertArgument(Operand(c), Own(c).Element());
    return FindWhere(c, last, [&](const StackSlot& item) { return ItemsEqual(item, Operand(c)); });
}

bool Matches(Call c, const StackSlot& item) {
    StackSlot argument = Loaded(item, Own(c).Element());
    return InvokeValue(Operand(c), {&argument, 1}).i64;
}
std::size_t FindIndex(Call c, bool last = false) {
    return FindWhere(c, last, [&](const StackSlot& item) { return Matches(c, item); });
}
template <bool last> constexpr auto kFind = [](Call c) {
    const std::size_t index = FindIndex(c, last);
    return index == kNowhere ? DefaultOf(&Own(c).Element()) : ItemAt(c, index);
};

Items Where(Call c, bool wanted) {
    Items found;
    for (const StackSlot& item : (Budget::Work(Size(c)), Items(Own(c).items)))
        if (Matches(c, item) == wanted) found.push_back(item);
    return found;
}

int Compare(const StackSlot& comparison, const StackSlot& a, const StackSlot& b) {
    Budget::Work(8);
    if (comparison.IsNull()) return a.IsNull() || b.IsNull() ? b.IsNull() - a.IsNull() : CompareValues(a, b);
    StackSlot pair[] = {a, b};
    const auto* const delegate = comparison.As<DelegateCell>();  // a delegate's type would cut the result to a whole number
    const bool isLambda = delegate && delegate->target.As<LambdaValue>();
    const StackSlot order = InvokeValue(isLambda ? delegate->target : comparison, pair);
    return !order.IsNumeric() ? 0 : int(order.AsDoubleUnchecked() > 0) - int(order.AsDoubleUnchecked() < 0);
}

// A merge sort on a copy: a script's comparison may contradict itself or change the list, and std::sort would run wild.
constexpr auto kSort = [](Call c) {
    const StackSlot comparison = c.Count() > c.member.isStatic ? Operand(c) : StackSlot();
    Items from = Own(c).items, into(from.size());
    const std::size_t size = from.size();
    for (std::size_t width = 1; width < size; width *= 2, from.swap(into))
        for (std::size_t start = 0; start < size; start += 2 * width) {
            const std::size_t middle = std::min(start + width, size), end = std::min(middle + width, size);
            for (std::size_t left = start, right = middle, out = start; out < end; out++) {
                const bool takesLeft = right == end || (left < middle && Compare(comparison, from[left], from[right]) <= 0);
                into[out] = std::move(from[takesLeft ? left++ : right++]);
            }
        }
    Changed(c) = std::move(from);
};

// Returns the item's index, or the complement of the index where it would go.
constexpr auto kBinarySearch = [](Call c) {
    int low = 0;
    for (int high = int(Size(c)); low < high;) {
        const int middle = low + (high - low) / 2, order = Compare({}, Own(c).items[std::size_t(middle)], Operand(c));
        if (order == 0) return middle;
        (order < 0 ? low : high) = middle + (order < 0);
    }
    return ~low;
};

constexpr auto kReverse = [](Call c) { std::ranges::reverse(Changed(c, Size(c))); };

template <bool backwards> bool NextItem(EnumeratorCell& walk) {
    const ListCell& list = *walk.source.As<ListCell>();
    walk.Expect(list.version);
    if (list.head + walk.next >= list.items.size()) return false;
    walk.current = Loaded(list.items[backwards ? list.items.size() - 1 - walk.next : list.head + walk.next], list.Element());
    walk.next++;
    return true;
}
template <bool backwards>
constexpr auto kGetEnumerator = [](Call c) { return Make<EnumeratorCell>(c.self, NextItem<backwards>, Own(c).version); };

// The part of the list that two arguments describe: the one at `first` is its index, the one at `count` its length.
std::span<StackSlot> RangeOf(Call c, ListCell& list, std::size_t first, std::size_t count) {
    const std::span rest = std::span(list.items).subspan(c.Index(first, list.items.size() + 1));
    Budget::Work(c.Index(count, rest.size() + 1));
    return rest.first(std::size_t(c.Int(count)));
}

LibraryMembers Searches(const std::string& lead, const std::string& first, const std::string& item) {
    const auto declare = [&](const char* pattern) { return lead + fmt::format(fmt::runtime(pattern), first, item); };
    return {
        {declare("int IndexOf({0}{1} item)"), [](Call c) { return IndexOf(c); }},
        {declare("int LastIndexOf({0}{1} item)"), [](Call c) { return IndexOf(c, true); }},
        {declare("int BinarySearch({0}{1} item)"), kBinarySearch},
        {declare("bool Exists({0}Predicate<{1}> match)"), [](Call c) { return FindIndex(c) != kNowhere; }},
        {declare("int FindIndex({0}Predicate<{1}> match)"), [](Call c) { return FindIndex(c); }},
        {declare("{1} Find({0}Predicate<{1}> match)"), kFind<false>},
        {declare("void Sort({0})"), kSort},
        {declare("void Sort({0}Comparison<{1}> comparison)"), kSort},
        {declare("void Reverse({0})"), kReverse},
    };
}

void CopyItems(std::span<const StackSlot> from, std::span<StackSlot> to, const HostType& element) {
    Items converted;
    for (const StackSlot& item : from) Budget::Work(4), converted.push_back(Stored(item, element));
    std::ranges::move(converted, to.begin());
}

LibraryMembers OfArray() {
    return Searches("static ", "Array array, ", "object") +
           LibraryMembers{
               {"int Length", [](Call c) { return Size(c); }},
               {"long LongLength", [](Call c) { return int64_t(Size(c)); }},
               {"int Rank", [](Call c) { return 1; }},
               {"int GetLength(int dimension)", [](Call c) { return c.Index(0, 1), Size(c); }},
               {"int GetLowerBound(int dimension)", [](Call c) { return c.Index(0, 1); }},
               {"int GetUpperBound(int dimension)", [](Call c) { return c.Index(0, 1), Size(c) - 1; }},
               {"IEnumerator GetEnumerator()", kGetEnumerator<false>},
               {"generic static T[] Empty()", [](Call c) { return MakeArray(*c.member.typeArguments[0], 0); }},
               {"static void Clear(Array array, int index, int length)",
                [](Call c) { std::ranges::fill(RangeOf(c, Own(c), 1, 2), DefaultOf(&Own(c).Element())); }},
               {"static void Copy(Array source, Array destination, int length)",
                [](Call c) {
                    ListCell& to = c.Argument<ListCell>(1);
                    CopyItems(std::span(Own(c).items).first(c.Index(2, std::min(Size(c), to.items.size()) + 1)), to.items,
                              to.Element());
                }},
               {"static void Copy(Array source, int sourceIndex, Array destination, int destinationIndex, int length)",
                [](Call c) {
                    ListCell& to = c.Argument<ListCell>(2);
                    CopyItems(RangeOf(c, Own(c), 1, 4), RangeOf(c, to, 3, 4), to.Element());
                }},
           };
}

LibraryMembers OfAnyList() {
    const auto make = [](Call c) {
        const auto list = Make<ListCell>(*c.member.owner);
        if (c.Count() && c[0].IsInt())
            Budget::CountAllocation(int64_t(c.Index(0, INT32_MAX)), list->type->shortName + "..ctor");
        else if (c.Count())
            for (const StackSlot& item : ItemsOf(c, 0)) Append(*list, item);
        return list;
    };
    return {
        {"new()", make},
        {"new(int capacity)", make},
        {"new(IEnumerable collection)", make},
        {"int Count", [](Call c) { return Size(c) - Own(c).head; }},
        {"bool Contains(T item)", [](Call c) { return IndexOf(c) != kNowhere; }},
        {"void Clear()", [](Call c) { Items().swap(Changed(c, Size(c))), Own(c).head = 0; }},
    };
}

constexpr auto kAdd = [](Call c) { Append(Own(c), c[0]); };
constexpr auto kToArray = [](Call c) { return Filled(*c.member.type, std::span(Own(c).items).subspan(Own(c).head)); };

void InsertAt(Call c, std::size_t index, Items items) {
    for (StackSlot& item : items) Budget::Work(4), item = Stored(item, Own(c).Element());
    Budget::CountGrowth(int64_t(Size(c) + items.size()), int64_t(items.size()), Own(c).type->shortName);
    Items& own = Changed(c, Size(c) - index);
    own.insert(own.begin() + std::ptrdiff_t(index), items.begin(), items.end());
}

void Erase(Call c, std::size_t index, std::size_t count) {
    const auto first = Changed(c, Size(c) - index).begin() + std::ptrdiff_t(index);
    Own(c).items.erase(first, first + std::ptrdiff_t(count));
}

void CopyTo(Call c) {
    ListCell& to = c.Argument<ListCell>(0);
    const std::size_t at = c.Count() > 1 ? c.Index(1, to.items.size() + 1) : 0;
    if (to.items.size() - at < Size(c)) Raise("ArgumentException", "Destination array was not long enough.");
    CopyItems(Own(c).items, std::span(to.items).subspan(at), to.Element());
}

LibraryMembers OfList() {
    return OfAnyList() + Searches("", "", "T") +
           LibraryMembers{
               {"T this[int index]", [](Call c) { return ItemAt(c, c.Index(0, Size(c))); },
                [](Call c) { Changed(c)[c.Index(0, Size(c))] = Stored(c[1], Own(c).Element()); }},
               {"void Add(T item)", kAdd},
               {"void AddRange(IEnumerable collection)",
                [](Call c) {
                    for (const StackSlot& item : ItemsOf(c, 0)) Append(Own(c), item);
                }},
               {"void Insert(int index, T item)", [](Call c) { InsertAt(c, c.Index(0, Size(c) + 1), {c[1]}); }},
               {"void InsertRange(int index, IEnumerable collection)",
                [](Call c) {
                    Items items = ItemsOf(c, 1);  // copied first, since walking the items may shorten the list
                    InsertAt(c, c.Index(0, Size(c) + 1), std::move(items));
                }},
               {"bool Remove(T item)",
                [](Call c) {
                    const std::size_t index = IndexOf(c);
                    if (index != kNowhere) Erase(c, index, 1);
                    return index != kNowhere;
                }},
               {"void RemoveAt(int index)", [](Call c) { Erase(c, c.Index(0, Size(c)), 1); }},
               {"void RemoveRange(int index, int count)",
                [](Call c) { Erase(c, std::size_t(c.Int(0)), RangeOf(c, Own(c), 0, 1).size()); }},
               {"int RemoveAll(Predicate<T> match)",
                [](Call c) {
                    const std::size_t before = Size(c);
                    Items kept = Where(c, false);
                    return before - (Changed(c) = std::move(kept)).size();
                }},
               {"List<T> GetRange(int index, int count)",
                [](Call c) { return Filled(*Own(c).type, RangeOf(c, Own(c), 0, 1)); }},
               {"List<T> FindAll(Predicate<T> match)", [](Call c) { return Filled(*Own(c).type, Where(c, true)); }},
               {"List<object> ConvertAll(Func<T, object> converter)",
                [](Call c) {
                    const auto made = Make<ListCell>(*c.member.type);
                    for (const StackSlot& item : (Budget::Work(Size(c)), Items(Own(c).items))) {
                        StackSlot argument = Loaded(item, Own(c).Element());
                        Append(*made, InvokeValue(c[0], {&argument, 1}));
                    }
                    return made;
                }},
               {"void CopyTo(T[] array)", [](Call c) { CopyTo(c); }},
               {"void CopyTo(T[] array, int arrayIndex)", [](Call c) { CopyTo(c); }},
               {"int Capacity", [](Call c) { return Size(c); }, [](Call c) { c.Index(0, INT32_MAX); }},
               {"T FindLast(Predicate<T> match)", kFind<true>},
               {"int FindLastIndex(Predicate<T> match)", [](Call c) { return FindIndex(c, true); }},
               {"bool TrueForAll(Predicate<T> match)",
                [](Call c) {
                    return FindWhere(c, false, [&](const StackSlot& item) { return !Matches(c, item); }) == kNowhere;
                }},
               {"void ForEach(Action<T> action)",
                [](Call c) { FindWhere(c, false, [&](const StackSlot& item) { return Matches(c, item), false; }); }},
               {"T[] ToArray()", kToArray},
               {"IEnumerator GetEnumerator()", kGetEnumerator<false>},
           };
}

// Returns the next item of a queue or a stack.
template <bool isQueue, bool removes> StackSlot TakeNext(Call c) {
    ListCell& list = Own(c);
    if (Size(c) == list.head) Raise("InvalidOperationException", isQueue ? "Queue empty." : "Stack empty.");
    StackSlot item = ItemAt(c, isQueue ? list.head : Size(c) - 1);
    if (!removes) return item;
    if (isQueue) Changed(c)[list.head++] = {};
    else Changed(c).pop_back();
    if (list.head * 2 > Size(c))
        list.items.erase(list.items.begin(), list.items.begin() + std::ptrdiff_t(std::exchange(list.head, 0)));
    return item;
}

template <bool isQueue, bool removes> LibraryMembers Taking(const std::string& name) {
    return {{"T " + name + "()", [](Call c) { return TakeNext<isQueue, removes>(c); }},
            {"bool Try" + name + "(out T result)", [](Call c) {
                 const bool any = Size(c) > Own(c).head;
                 c[0] = any ? TakeNext<isQueue, removes>(c) : DefaultOf(&Own(c).Element());
                 return any;
             }}};
}

LibraryMembers OfQueue() {
    return OfAnyList() + Taking<true, true>("Dequeue") + Taking<true, false>("Peek") +
           LibraryMembers{{"void Enqueue(T item)", kAdd},
                          {"T[] ToArray()", kToArray},
                          {"IEnumerator GetEnumerator()", kGetEnumerator<false>}};
}

LibraryMembers OfStack() {
    const auto topFirst = [](Call c) {
        const Held<ListCell> array = kToArray(c);
        std::ranges::reverse(array->items);
        return array;
    };
    return OfAnyList() + Taking<false, true>("Pop") + Taking<false, false>("Peek") +
           LibraryMembers{{"void Push(T item)", kAdd},
                          {"T[] ToArray()", topFirst},
                          {"IEnumerator GetEnumerator()", kGetEnumerator<true>}};
}

LibraryMembers OfEnumerator() {
    return {{"bool MoveNext()", [](Call c) { return c.This<EnumeratorCell>().step(c.This<EnumeratorCell>()); }},
            {"object Current", [](Call c) { return c.This<EnumeratorCell>().current; }},
            {"void Dispose()", [](Call c) {}}};
}

const HostType& EnumeratorType() {
    static const HostType& type = *FindLibraryType("Enumerator");
    return type;
}

}  // namespace

EnumeratorCell::EnumeratorCell(StackSlot source, Advance step, uint32_t version)
    : CellOf(EnumeratorType()), source(std::move(source)), step(step), version(version) {}

void EnumeratorCell::Expect(uint32_t version) const {
    if (version != this->version)
        Raise("InvalidOperationException", "Collection was modified; enumeration operation may not execute.");
}

HeapVector<StackSlot> ItemsOf(Call c, std::size_t argument) {
    if (c[argument].IsNull()) c.RefuseArgument(argument);
    Items items;
    for (Enumeration walk(c[argument]); walk.MoveNext();) {
        Budget::CountGrowth(int64_t(items.size()) + 1, 1, "List`1");
        items.push_back(walk.Current());
    }
    return items;
}

void Append(ListCell& list, StackSlot item) {
    Budget::CountGrowth(int64_t(list.items.size() - list.head) + 1, 1, list.type->shortName);
    Budget::Work(0);
    list.items.push_back(Stored(std::move(item), list.Element()));
    list.version++;
}

void AddLists(LibraryTypes& types) {
    using enum TypeKind;
    types.push_back({"System.Collections.IEnumerable+Enumerator", Class, "IEnumerator, IDisposable", OfEnumerator()});
    types.push_back({"System.Array", Class, "IEnumerable", OfArray()});
    types.push_back({"System.Array<T>", Array, "Array, IList<T>, IReadOnlyList<T>"});  // what T[] stands for
    types.push_back({"System.Collections.Generic.List<T>", Class, "IList<T>, IReadOnlyList<T>", OfList()});
    types.push_back({"System.Collections.Generic.Queue<T>", Class, "IReadOnlyCollection<T>", OfQueue()});
    types.push_back({"System.Collections.Generic.Stack<T>", Class, "IReadOnlyCollection<T>", OfStack()});
}

}  // namespace game::scripting
