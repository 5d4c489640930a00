#pragma once

#include <chrono>

#include "game/scripting/host/loader.h"
#include "game/scripting/ide/mods/level_host.h"
#include "game/scripting/ide/mods/sync.h"
#include "game/scripting/ide/options.h"

namespace game {

// The settings of the script whose file is open: shows them, sets them, and lets the player pick objects in the level.
class ModIdeProperties final : public IIdePropertyHandler {
public:
    ModIdeProperties(IModPropertyHost& host, ModWorkspaceSync& sync, const ModScriptLoader& loader)
        : host_(host), sync_(sync), loader_(loader) {}

    std::optional<std::string> Get(const std::string& path) override;
    std::optional<std::string> Set(const std::string& request) override;
    std::optional<std::string> Pick(const std::string& request) override;
    std::optional<std::string> Select(const std::string& request) override;

    std::chrono::seconds pickTimeout{100};

private:
    struct Snapshot {
        std::string path, entryId, name, source, scriptPath;
        TextMap values;
        std::vector<ModPropertyChoice> objects, prefabs;
    };

    Snapshot Take(const std::string& path) const;
    ModEntrySchema SchemaOf(const Snapshot&);
    ScriptPropertyInfo PropertyOf(const Snapshot&, const std::string& field);
    std::string Describe(const Snapshot&);
    std::string Apply(const Snapshot&, const std::string& field, const std::string& value);

    IModPropertyHost& host_;
    ModWorkspaceSync& sync_;
    const ModScriptLoader& loader_;
    std::mutex lock_;
    std::map<std::string, ModEntrySchema> schemas_;  // for each entry, by its id
};

}  // namespace game
