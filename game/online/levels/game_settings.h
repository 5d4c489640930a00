#pragma once

#include <map>

#include "engine/net/parse/record.h"

namespace game {

// A setting that the operator of the backend can change.
class GameSettings final : public engine::Parse::Record {
public:
    using All = std::map<std::string, engine::Parse::Data>;  // keys in small letters

    const std::string& Key() const { return (*this)["Key"].Text(); }
    const engine::Parse::Data& Value() const { return (*this)["Value"]; }

    static engine::Task<> Initialize(
        engine::Cancel = {});  // loads all, once; a failure is a warning, and may be tried again
    static inline std::optional<All> loaded;
};

}  // namespace game
