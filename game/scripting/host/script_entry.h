#pragma once

#include "game/scripting/host/catalog.h"
#include "game/scripting/host/loader.h"

namespace KRB::Scripting {

namespace Modding = VYRGames::Scripting::Modding;

// What entries are judged by.
struct ScriptEntryContext {
    const Modding::ModScriptLoader& Loader;
    Modding::ModEntrySchema::ObjectTest ObjectExists;
};

// A game mode or a mod of a level. Its questions compile the source only after that, or the path, has changed.
class ScriptEntry : public Modding::IModEntry {
public:
    int AiTrucks = 0;
    std::string ModeRef;   // "id:version", of what came from the community
    std::string Template;  // that it was made from

    std::optional<std::string> ModeRefId() const;
    const Modding::ScriptProperties& Properties(const ScriptEntryContext& context) const {
        return Schema(context).Properties();
    }
    std::optional<std::string> CompileError(const ScriptEntryContext& context) const { return Schema(context).CompileError; }
    std::optional<std::string> Problem(const ScriptEntryContext&) const;
    std::optional<std::string> RunProblem(const ScriptEntryContext&) const;  // begins with the path
    bool IsValid(const ScriptEntryContext& context) const { return !Problem(context); }
    bool IsFilled(const Modding::ScriptPropertyInfo&, const ScriptEntryContext&) const;

private:
    const Modding::ModEntrySchema& Schema(const ScriptEntryContext&) const;

    mutable Modding::ModEntrySchema schema_;
};

}  // namespace KRB::Scripting
