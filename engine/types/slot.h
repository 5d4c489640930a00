#pragma once

#include <cstdint>

#include "engine/types/details.h"

// Members and items in their places, for code that does not know their types. A slot of type T holds a T itself; of an Object
// a Ref<T>, of a shared class a std::shared_ptr<T>. For the source files of this folder.
namespace engine {

struct GenericObject;

class SlotAccess {
public:
    static const detail::Storage& Of(const TypeRecord& type) { return type.storage_; }
    static auto* Details(const TypeRecord& type) { return type.described_; }
    static const auto& Whole(const TypeRecord& type) { return type.Whole(); }

    static ObjectRef& Reference(Value& value) { return *reinterpret_cast<ObjectRef*>(value.bytes_); }
    static const ObjectRef& Reference(const Value& value) { return *reinterpret_cast<const ObjectRef*>(value.bytes_); }
    static void* Shared(Value& value) { return value.bytes_; }  // the std::shared_ptr<void> to the whole object
    static const void* Shared(const Value& value) { return value.bytes_; }
    static void SetType(Value& value, const TypeRecord& type) { value.type_ = &type; }
};

namespace detail {

// The described class behind a reference, and where it lies in the object. A class without a description counts as its
// nearest described base.
struct ClassPlace {
    const TypeRecord* nearest;  // nullptr: none of its bases is `as`
    std::ptrdiff_t offset;      // bytes from the beginning of the whole object
};
ClassPlace FindClass(const std::type_info& itsClass, const TypeRecord& as);
void* InstanceOf(Object&, const TypeRecord& itsClass);  // the address of the object's part that has this class
const Object& ObjectIn(const TypeRecord& itsClass, const void* instance);  // the way back
const TypeRecord& FormOf(const TypeRecord& itsClass, void* object);        // the closed type of an object of a definition
GenericObject* GenericIn(const TypeRecord& itsClass, void* object);        // nullptr: the class isn't generic
void SetForm(Value&, const TypeRecord& closed);                            // for an object of a generic definition
void* Upcast(void* object, const TypeRecord& from, const TypeRecord& to);  // nullptr: `from` doesn't derive from `to`

const ListAccess* ItemsOf(const TypeRecord&);  // of lists, and of optionals as lists of none or one

void Make(const TypeRecord&, void* at);
void End(const TypeRecord&, void*);
void Copy(const TypeRecord&, void* at, const void* from);  // `at` is raw memory
void Assign(const TypeRecord&, void* to, const void* from);
bool Equal(const TypeRecord&, const void*, const void*);
std::size_t HashOf(const TypeRecord&, const void*);

// Owns a value of any type that a slot can hold.
class Temporary {
public:
    explicit Temporary(const TypeRecord&);
    Temporary(const Temporary&) = delete;
    ~Temporary();
    void* Place() const { return place_; }

private:
    const TypeRecord& type_;
    void* place_;
    alignas(16) std::byte room_[256];
};

// Whether a place of this type can take the value: it has exactly this type or a derived class, or is none where that is
// allowed
bool Fits(const TypeRecord&, const Value&);
void Write(const TypeRecord&, void* slot, const Value&);
bool Holds(const TypeRecord&, const void* slot, const Value&);  // whether the slot has an equal value

// bool, char, all integers and enumerations. Wide enough for each of them.
using Integer = __int128;
bool IsInteger(Kind);
Integer ReadInteger(const TypeRecord&, const void*);
bool WriteInteger(const TypeRecord&, void*, Integer);  // false, and nothing has changed: it does not fit

}  // namespace detail
}  // namespace engine
