#include <algorithm>
#include <bit>

#include "game/scripting/library/sequences.h"
#include "game/scripting/vm/errors.h"
#include "game/scripting/vm/lambdas.h"

// Dictionary and HashSet.
namespace game::scripting {
namespace {

// Keeps the order in which the keys came, so that a script does the same on every machine.
class TableCell final : public CellOf<CellKind::Table> {
public:
    struct Entry {
        StackSlot key, value;
        uint64_t hash;
        int32_t next;  // index of the next entry in its bucket; -1: none
        bool removed = false;
    };

    using CellOf::CellOf;
    void Trace(Tracer& visit) override {
        for (Entry& entry : entries) visit(entry.key), visit(entry.value);
    }

    Entry* Find(const StackSlot& key) {
        const uint64_t hash = HashOf(key);
        for (int32_t at = buckets_.empty() ? -1 : Bucket(hash); at >= 0; at = entries[std::size_t(at)].next) {
            Budget::Work(4);  // keys can be made to share a bucket
            Entry& entry = entries[std::size_t(at)];
            if (entry.hash == hash && !entry.removed && ItemsEqual(entry.key, key)) return &entry;
        }
        return nullptr;
    }

    void Add(StackSlot key, StackSlot value) {  // the key must not be in the table yet
        Budget::CountGrowth(int64_t(count) + 1, 1, type->shortName);
        const uint64_t hash = HashOf(key);
        if (entries.size() >= buckets_.size()) Rebuild();
        entries.push_back({std::move(key), std::move(value), hash, Bucket(hash)});
        Bucket(hash) = int32_t(entries.size() - 1);
        count++, version++;
    }

    void Remove(Entry& entry) {  // the entry keeps its place, so that a foreach may go on after it
        entry.removed = true;
        entry.key = entry.value = {};
        count--;
    }

    void Clear() {
        Budget::Work(entries.size());
        HeapVector<Entry>().swap(entries);
        HeapVector<int32_t>().swap(buckets_);
        count = 0, version++;
    }

    HeapVector<Entry> entries;
    std::size_t count = 0;
    uint32_t version = 0;

private:
    int32_t& Bucket(uint64_t hash) { return buckets_[(hash * 0x9E3779B97F4A7C15 >> 32) & (buckets_.size() - 1)]; }

    void Rebuild() {
        Budget::Work(entries.size() * 4);
        HeapVector<int32_t>(std::bit_ceil(count * 2 + 4), -1).swap(buckets_);
        std::erase_if(entries, [](const Entry& entry) { return entry.removed; });
        for (int32_t at = 0; Entry & entry : entries) entry.next = std::exchange(Bucket(entry.hash), at++);
        version++;
    }

    HeapVector<int32_t> buckets_;  // their number is a power of two
};

TableCell& Own(Call c) { return c.This<TableCell>(); }
bool IsDictionary(const TableCell& table) { return table.type->arguments.size() == 2; }

TableCell::Entry* Find(Call c) {
    if (c[0].IsNull() && IsDictionary(Own(c))) c.RefuseArgument(0);
    return Own(c).Find(c[0] = Stored(c[0], c.TypeArgument(0)));
}

bool AddNew(TableCell& table, const StackSlot& given, const StackSlot& value = {}) {
    StackSlot key = Stored(given, *table.type->arguments[0]);
    if (table.Find(key)) return false;
    table.Add(std::move(key), IsDictionary(table) ? Stored(value, *table.type->arguments[1]) : StackSlot());
    return true;
}

bool NextEntry(EnumeratorCell& walk) {
    const TableCell& table = *walk.source.As<TableCell>();
    walk.Expect(table.version);
    for (; walk.next < table.entries.size() && table.entries[walk.next].removed; walk.next++) Budget::Work(0);
    if (walk.next >= table.entries.size()) return false;
    const TableCell::Entry& entry = table.entries[walk.next++];
    if (!IsDictionary(table)) return walk.current = Loaded(entry.key, *table.type->arguments[0]), true;

    const auto pair = Make<TupleCell>(*ElementTypeOf(*table.type));
    pair->items = {entry.key, entry.value};
    walk.current = pair;
    return true;
}

// A copy, so that a foreach over the keys may change the dictionary.
template <StackSlot TableCell::Entry::* part> constexpr auto kListOf = [](Call c) {
    const auto list = Make<ListCell>(*c.member.type);
    Budget::Work(Own(c).entries.size());
    for (const TableCell::Entry& entry : Own(c).entries)
        if (!entry.removed) Append(*list, entry.*part);
    return list;
};

void AddAll(TableCell& table, const HeapVector<StackSlot>& items) {
    for (const StackSlot& item : items) {
        const auto* const pair = item.As<TupleCell>();
        if (!IsDictionary(table)) AddNew(table, item);
        else if (pair && pair->items.size() == 2) AddNew(table, pair->items[0], pair->items[1]);
        else Raise("ArgumentException", "A dictionary is made of pairs.");
    }
}

LibraryMembers OfAnyTable() {
    const auto make = [](Call c) {
        const auto table = Make<TableCell>(*c.member.owner);
        if (c.Count() && c[0].IsInt())
            Budget::CountAllocation(int64_t(c.Index(0, INT32_MAX)), table->type->shortName + "..ctor");
        else if (c.Count()) AddAll(*table, ItemsOf(c, 0));
        return table;
    };
    return {
        {"new()", make},
        {"new(int capacity)", make},
        {"new(IEnumerable collection)", make},
        {"int Count", [](Call c) { return Own(c).count; }},
        {"void Clear()", [](Call c) { Own(c).Clear(); }},
        {"bool Remove(K key)",
         [](Call c) {
             TableCell::Entry* const entry = Find(c);
             if (entry) Own(c).Remove(*entry);
             return entry != nullptr;
         }},
        {"IEnumerator GetEnumerator()", [](Call c) { return Make<EnumeratorCell>(c.self, NextEntry, Own(c).version); }},
    };
}

LibraryMembers OfDictionary() {
    const auto valueOrDefault = [](Call c) {
        const TableCell::Entry* const entry = Find(c);
        return entry ? Loaded(entry->value, c.TypeArgument(1)) : c.Count() > 1 ? c[1] : DefaultOf(&c.TypeArgument(1));
    };
    return {
        {"V this[K key]",
         [](Call c) {
             if (const TableCell::Entry* entry = Find(c)) return Loaded(entry->value, c.TypeArgument(1));
             Raise("KeyNotFoundException",
                   "The given key '" + Utf8Of(TextOf(c[0])) + "' was not present in the dictionary.");
         },
         [](Call c) {
             if (TableCell::Entry* entry = Find(c)) entry->value = Stored(c[1], c.TypeArgument(1));
             else Own(c).Add(c[0], Stored(c[1], c.TypeArgument(1)));
         }},
        {"void Add(K key, V value)",
         [](Call c) {
             if (Find(c)) Raise("ArgumentException", "An item with the same key has already been added.");
             Own(c).Add(c[0], Stored(c[1], c.TypeArgument(1)));
         }},
        {"bool TryAdd(K key, V value)", [](Call c) { return !Find(c) && AddNew(Own(c), c[0], c[1]); }},
        {"bool ContainsKey(K key)", [](Call c) { return Find(c) != nullptr; }},
        {"bool ContainsValue(V value)",
         [](Call c) {
             Budget::Work(Own(c).entries.size() * 4);
             return std::ranges::any_of(Own(c).entries,
                                        [&](auto& entry) { return !entry.removed && ItemsEqual(entry.value, c[0]); });
         }},
        {"bool TryGetValue(K key, out V value)",
         [](Call c) {
             const TableCell::Entry* const entry = Find(c);
             c[1] = entry ? Loaded(entry->value, c.TypeArgument(1)) : DefaultOf(&c.TypeArgument(1));
             return entry != nullptr;
         }},
        {"V GetValueOrDefault(K key)", valueOrDefault},
        {"V GetValueOrDefault(K key, V defaultValue)", valueOrDefault},
        {"List<K> Keys", kListOf<&TableCell::Entry::key>},
        {"List<V> Values", kListOf<&TableCell::Entry::value>},
    };
}

template <bool common> constexpr auto kKeep = [](Call c) {
    const auto other = Make<TableCell>(*c.member.owner);
    AddAll(*other, ItemsOf(c, 0));
    Budget::Work(Own(c).entries.size() * 4);
    for (TableCell::Entry& entry : Own(c).entries)
        if (!entry.removed && (other->Find(entry.key) != nullptr) != common) Own(c).Remove(entry);
};

// How many of the others are in the set, and how many others there are, each counted once.
struct Shared {
    std::size_t both = 0, others = 0;
};
Shared SharedWith(Call c) {
    const auto other = Make<TableCell>(*c.member.owner);
    AddAll(*other, ItemsOf(c, 0));
    Budget::Work(other->entries.size() * 4);
    Shared shared{0, other->count};
    for (const TableCell::Entry& entry : other->entries) shared.both += !entry.removed && Own(c).Find(entry.key);
    return shared;
}

// Works on a copy, since the lambda may change the set.
constexpr auto kRemoveWhere = [](Call c) {
    HeapVector<StackSlot> items;
    for (const TableCell::Entry& entry : Own(c).entries)
        if (Budget::Work(4); !entry.removed) items.push_back(entry.key);
    const std::size_t before = Own(c).count;
    for (const StackSlot& item : items) {
        StackSlot argument = Loaded(item, c.TypeArgument(0));
        if (!InvokeValue(c[0], {&argument, 1}).i64) continue;
        if (TableCell::Entry* entry = Own(c).Find(item)) Own(c).Remove(*entry);
    }
    return before - Own(c).count;
};

LibraryMembers OfHashSet() {
    return {
        {"bool Add(K item)", [](Call c) { return AddNew(Own(c), c[0]); }},
        {"bool Contains(K item)", [](Call c) { return Find(c) != nullptr; }},
        {"void UnionWith(IEnumerable other)", [](Call c) { AddAll(Own(c), ItemsOf(c, 0)); }},
        {"void IntersectWith(IEnumerable other)", kKeep<true>},
        {"void ExceptWith(IEnumerable other)", kKeep<false>},
        {"bool Overlaps(IEnumerable other)", [](Call c) { return SharedWith(c).both > 0; }},
        {"bool IsSubsetOf(IEnumerable other)", [](Call c) { return SharedWith(c).both == Own(c).count; }},
        {"bool IsSupersetOf(IEnumerable other)",
         [](Call c) {
             const Shared shared = SharedWith(c);
             return shared.both == shared.others;
         }},
        {"bool SetEquals(IEnumerable other)",
         [](Call c) {
             const Shared shared = SharedWith(c);
             return shared.both == shared.others && shared.both == Own(c).count;
         }},
        {"int RemoveWhere(Predicate<K> match)", kRemoveWhere},
    };
}

}  // namespace

void AddTables(LibraryTypes& types) {
    types.push_back({"System.Collections.Generic.Dictionary<K,V>", TypeKind::Class,
                     "IDictionary<K,V>, IReadOnlyDictionary<K,V>", OfAnyTable() + OfDictionary()});
    types.push_back({"System.Collections.Generic.HashSet<K>", TypeKind::Class, "ICollection<K>, IReadOnlyCollection<K>",
                     OfAnyTable() + OfHashSet()});
}

}  // namespace game::scripting
