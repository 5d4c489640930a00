#pragma once

#include "game/scripting/ide/workspace.h"

namespace game {

// The scripts of the open level, by the ids of their entries.
class IScriptSourceStore {
public:
    virtual ~IScriptSourceStore() = default;

    virtual std::optional<std::string> TryGet(
        const std::string& id) const = 0;  // the entry's source; nothing: there is no such entry
    virtual void Set(const std::string& id, std::string source) = 0;
    virtual std::optional<std::string> PathOf(const std::string& id) const = 0;
    // the entry's files, by their names within the script's folder
    virtual TextMap FilesOf(const std::string& id) const = 0;
    virtual void SetFile(const std::string& id, const std::string& name,
                         std::optional<std::string> content) = 0;  // none: deletes the file
};

// Keeps the scripts of a level and their files in step, both ways. Where both have changed, the editor's text wins.
// Main thread.
class ModWorkspaceSync {
public:
    static constexpr double IntervalSeconds = 0.5;

    ModWorkspaceSync(IScriptWorkspace& workspace, IScriptSourceStore& store) : workspace_(workspace), store_(store) {}

    // Gets files that will be replaced by those of the open level. They are left over from a level that wasn't saved, or
    // from another one.
    std::function<void(const std::string& path, const std::string& source, const TextMap& files)> replacing;

    std::optional<std::string> BoundPath(const std::string& id) const;  // path of an entry that has files

    // Writes its files. Gives its path, if there is such an entry
    std::optional<std::string> BindEntry(const std::string& id);
    void BindMissing(const std::vector<std::string>& ids);  // writes the files of entries that have none, or have lost them
    void Unbind(const std::string& id);                     // removes its files
    // also works for a file in the script's folder; "": it belongs to no entry
    std::string EntryIdForFile(std::string_view file) const;

    bool Update(double unscaledTime);  // true: it was time for an update
    void Sync();

private:
    struct Bound {
        std::string path;
        std::optional<std::string> source;  // the source at the last moment when both sides were equal
        TextMap files;
    };

    void TakeEdits(const std::string& id, Bound&);  // copies changes from the workspace into the level
    void SyncFiles(const std::string& id, Bound&);
    void KeepOthers(const std::string& path, const Bound& fresh);
    void RemoveScriptFiles(const std::string& path);
    bool IsBoundElsewhere(const std::string& path, const std::string& id) const;

    IScriptWorkspace& workspace_;
    IScriptSourceStore& store_;
    std::map<std::string, Bound> bound_;
    double nextCheck_ = 0;
};

}  // namespace game
