#include "game/scripting/host/script_entry.h"

#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"

namespace game {

static std::string MissingWord() { return Said("Missing"); }

const ModEntrySchema& ScriptEntry::Schema(const ScriptEntryContext& context) const {
    schema_.Refresh(context.loader, source, path);
    return schema_;
}

std::optional<std::string> ScriptEntry::ModeRefId() const {
    return modeRef.empty() ? std::nullopt : std::optional(modeRef.substr(0, modeRef.find(':')));
}

std::optional<std::string> ScriptEntry::Problem(const ScriptEntryContext& context) const {
    return Schema(context).Problem(values, context.objectExists, MissingWord());
}

std::optional<std::string> ScriptEntry::RunProblem(const ScriptEntryContext& context) const {
    return Schema(context).RunProblem(path, values, context.objectExists, MissingWord());
}

bool ScriptEntry::IsFilled(const ScriptPropertyInfo& property, const ScriptEntryContext& context) const {
    return ModEntrySchema::IsFilled(property, values, context.objectExists);
}

}  // namespace game
