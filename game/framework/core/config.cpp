#include "game/framework/core/config.h"

#include <string>

#include "engine/assets/assets.h"
#include "engine/core/error.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

Config& Config::Get(const TypeRecord& type) {
    if (!type.Is(RecordOf<Config>()))
        throw ArgumentError("Must be a type which derives from " + std::string(RecordOf<Config>().Name()) + ".", "type");
    if (Config* found = Find(type)) return *found;
    throw InvalidOperation("Unable to load Config of type " + std::string(type.Name()) + ".");
}

Config* Config::Find(const TypeRecord& type) {
    auto* found = static_cast<Config*>(Assets::Load("Configs/" + std::string(type.Name()), type));
    if (found) found->Validate();
    return found;
}

void Config::Describe(Type<Config>& t) { t.Name("VYRFramework.Config").Base<DataAsset>(); }

}  // namespace game
