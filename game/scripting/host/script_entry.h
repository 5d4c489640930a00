#pragma once

#include "game/scripting/host/catalog.h"
#include "game/scripting/host/loader.h"

namespace game {

// Everything that is needed to check an entry.
struct ScriptEntryContext {
    const ModScriptLoader& loader;
    ModEntrySchema::ObjectTest objectExists;
};

// A game mode or a mod of a level. Its questions compile the source only after that, or the path, has changed.
class ScriptEntry : public IModEntry {
public:
    int aiTrucks = 0;
    std::string modeRef;       // "id:version", of what came from the community
    std::string edition;       // the upload that this was, or was made from; see CommunityGameMode
    std::string templateName;  // the template that the script was made from

    std::optional<std::string> ModeRefId() const;
    const ScriptProperties& Properties(const ScriptEntryContext& context) const { return Schema(context).Properties(); }
    std::optional<std::string> CompileError(const ScriptEntryContext& context) const { return Schema(context).compileError; }
    std::optional<std::string> Problem(const ScriptEntryContext&) const;
    std::optional<std::string> RunProblem(const ScriptEntryContext&) const;  // begins with the path
    bool IsValid(const ScriptEntryContext& context) const { return !Problem(context); }
    bool IsFilled(const ScriptPropertyInfo&, const ScriptEntryContext&) const;

private:
    const ModEntrySchema& Schema(const ScriptEntryContext&) const;

    mutable ModEntrySchema schema_;
};

}  // namespace game
