#pragma once

#include "game/scripting/host/catalog.h"
#include "game/scripting/host/properties.h"
#include "game/scripting/ide/mods/sync.h"

// Requests of the editor's page that concern the open level. The game implements them. Main thread, unless a function says
// otherwise.
namespace game {

using ModFailure = std::optional<std::string>;  // why it failed, as a text for the player; nothing: it has worked

class IModLevelHost {
public:
    virtual ~IModLevelHost() = default;

    // These return nothing, or false, if it can't be done.
    virtual std::optional<std::string> CreateEntry(const std::string& kind, const std::string& name,
                                                   const std::string& templateId) = 0;  // gives the new id
    virtual bool RenameEntry(const std::string& id, const std::string& name) = 0;
    virtual bool DeleteEntry(const std::string& id) = 0;

    virtual ModLevel Level() = 0;
    virtual int64_t Revision() = 0;         // grows with each change to the level
    virtual ModFailure LockedReason() = 0;  // why it can't be changed now
    virtual ModFailure SetEnabled(const std::string& id, bool enabled) = 0;
    virtual ModFailure SetSetting(const std::string& id, const std::string& field, const std::string& value) = 0;
    virtual ModFailure Move(const std::string& id, int index) = 0;
    virtual ModFailure MakeDefault(const std::string& id) = 0;

    // Add and Update get scripts from a library. Call them on a worker thread, since they may wait for the backend.
    struct Added {
        std::string id;  // "": it wasn't added. The failure says why, if that is known
        ModFailure failure;
    };
    virtual Added Add(const std::string& source, const std::string& item, const std::string& kind,
                      const std::string& name) = 0;
    virtual ModFailure Update(const std::string& id) = 0;
};

enum class ModRunState { Editor, Starting, Playing, Paused, Results, Stopped };

class IModTestHost {
public:
    virtual ~IModTestHost() = default;

    virtual bool IsTesting() const = 0;
    virtual ModFailure StartTest(const std::string& id) = 0;
    virtual std::string EntryName(const std::string& id) const = 0;
    // false: there was nothing to stop, restart, pause or resume.
    virtual bool Stop() = 0;
    virtual bool Restart() = 0;
    virtual bool Pause() = 0;
    virtual bool Resume() = 0;
    virtual bool Arrange() = 0;  // lets the player move the scripts' displays by hand
    virtual ModRunState RunState() const = 0;
    virtual std::string TestedEntryId() const = 0;  // "": none
};

struct ModPropertyChoice {
    std::string value, label, group;
};

class IModPropertyHost {
public:
    virtual ~IModPropertyHost() = default;

    virtual const IModEntry* Entry(const std::string& id) const = 0;
    virtual bool SetValue(const std::string& id, const std::string& field, const std::string& value) = 0;
    virtual std::vector<ModPropertyChoice> Choices(ScriptPropertyKind) = 0;  // for the kinds Object and Prefab
    // The player picks an object in the level. `reference` is "" if they have picked none.
    virtual void BeginPick(std::function<void(std::string reference)> picked) = 0;
    virtual void CancelPick() = 0;
    virtual bool Select(const std::string& reference) = 0;  // selects the object, and shows it
};

// Everything that the editor needs of a game that has levels with scripts.
class IScriptedLevel : public IModLevelHost, public IModTestHost, public IModPropertyHost, public IScriptSourceStore {
public:
    virtual bool IsOpen() const = 0;                        // whether the level is open in the editor
    virtual std::vector<std::string> EntryIds() const = 0;  // ids of the modes, then of the mods
    virtual std::string Signature() const = 0;              // changes whenever Level() does
    virtual std::optional<std::string> AddDraft(std::string_view kind, std::string source, std::string name,
                                                TextMap files) = 0;

    std::function<void(const IModEntry&)> leaving;  // hears of an entry that is about to be deleted
};

}  // namespace game
