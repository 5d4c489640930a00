#pragma once

#include "engine/core/object.h"
#include "engine/types/value.h"
#include "game/framework/io/json.h"

namespace engine {
class Transform;
}

// Values of any type, for people and programs that look in from outside.
namespace game {

// {"x":1,"y":0.5}, or as people read them: "(1.000, 0.500)". ValueOf takes both, and turns in degrees, too.
enum class Vectors { AsObjects, AsTexts };

// Objects by name and class; what is no finite number is null.
Json JsonOf(const engine::Value&, Vectors = Vectors::AsObjects);

// Converts JSON to a value of this type. Parts that it doesn't name keep their value from `before`. Objects are named by
// their id. Throws ArgumentError if it doesn't fit.
engine::Value ValueOf(const Json&, const engine::TypeRecord&, const engine::Value& before = {});

bool ContainsText(std::string_view text, std::string_view part);  // in any letter case

const engine::TypeRecord& TypeNamed(std::string_view name);  // full or short. Throws when there is none

std::string PathOf(const engine::Transform&);  // "Truck/Body/Door"

engine::Object* FindObject(int id);  // throws if the object doesn't exist any more
template <class T> T& ObjectAs(int id) {
    if (auto* const found = dynamic_cast<T*>(FindObject(id))) return *found;
    throw engine::ArgumentError("That id belongs to something else");
}

}  // namespace game
