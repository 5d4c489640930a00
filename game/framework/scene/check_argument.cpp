#include "game/framework/scene/check_argument.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {

bool CheckArgument(const ObjectRef& object, std::string_view name, const Component* context) {
    if (object.Alive()) return true;
    std::string who, path = "no_context_object";
    if (context) {
        who = fmt::format("{} ({})", context->Name(), RecordOf(*context).ShortName());
        path = context->GetObject().InScene().Name();
        for (const Transform* at = &context->GetTransform(); at; at = at->Parent()) path += "/" + at->Name();
    }
    const std::string_view fault = object.IsNull() ? "null" : "destroyed";
    Log::Error(fmt::format("Argument {} is {}. Context: {} Path: {}", name, fault, who, path), context);
    return false;
}

}  // namespace game
