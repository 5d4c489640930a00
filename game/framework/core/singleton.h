#pragma once

#include <string>

#include "engine/core/log.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/record.h"

namespace game {

// Finds the only component of its class in the loaded scenes. If there is none, it adds one to a new object with this name.
template <class T> T& FindOrCreate(std::string_view objectName, bool keepAcrossLoads = false) {
    static engine::Ref<T> known;
    if (known) return *known;
    const auto found = engine::Find::All<T>();
    if (found.size() > 1)
        engine::Log::Error(
            "[Singleton] Something went really wrong  - there should never be more than 1 singleton! Reopening the scene "
            "might "
            "fix it.");
    if (!found.empty()) return *(known = found[0]);
    engine::SceneObject& object = engine::SceneObject::Create(std::string(objectName));
    if (keepAcrossLoads) object.KeepAcrossLoads();
    return *(known = &object.Add<T>());
}

// For components that exist for the whole run of the game:
//     Singleton<AudioListen>::Instance().GetTransform().SetParent(&camera);
template <class T> struct Singleton {
    static T& Instance() {
        static const std::string name = "(singleton) " + std::string(engine::RecordOf<T>().Name());
        return FindOrCreate<T>(name, true);
    }
};

}  // namespace game
