#pragma once

#include <map>

#include "game/scripting/behaviours/script_behaviour.h"

namespace game {

struct ModPrivateField {
    std::string name, type, initializer;  // as written, with each run of blanks as one

    auto operator<=>(const ModPrivateField&) const = default;
};

// Takes the private state of a running script over to the copy that was made from its edited source: the fields that
// are declared as before and hold plain data.
class ModFieldCarry {
public:
    static std::vector<ModPrivateField> PrivateFields(const std::string& source);
    static ModFieldCarry Capture(const ScriptBehaviour&, const std::string& source);

    int ApplyTo(const ScriptBehaviour&, const std::string& newSource) const;  // returns how many fields were set
    std::size_t Count() const { return values_.size(); }

private:
    std::map<ModPrivateField, engine::Value> values_;
};

}  // namespace game
