#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>

#include "engine/core/error.h"
#include "engine/core/path.h"
#include "game/framework/io/json.h"

namespace game {

using TextMap = std::map<std::string, std::string, std::less<>>;

// A path that leads out of the workspace, or a change to one that is only to be read.
struct WorkspaceAccessError : engine::Error {
    using Error::Error;
};
struct WorkspaceNotFound : engine::Error {
    WorkspaceNotFound(std::string message, std::string path) : Error(std::move(message)), path(std::move(path)) {}
    std::string path;
};
struct WorkspaceError : engine::Error {
    using Error::Error;
};

// The text files of modes and mods, by paths like "Level/Mods/Race/hud.uxml".
class IScriptWorkspace {
public:
    virtual ~IScriptWorkspace() = default;

    virtual bool Exists(std::string_view path) const = 0;
    virtual std::optional<std::string> ReadOrNull(std::string_view path) const = 0;
    virtual void Write(std::string_view path, std::string content) = 0;
    virtual void Delete(std::string_view path) = 0;
    virtual std::vector<std::string> FilesUnder(std::string_view folder) const = 0;  // the files at any depth, sorted
};

// Where a workspace is kept, as one text.
class IWorkspaceStore {
public:
    virtual ~IWorkspaceStore() = default;

    virtual std::optional<std::string> Load() = 0;         // throws if what is there could not be read
    virtual void Save(const std::string&) = 0;             // throws if the text could not be saved
    virtual void SetAside(std::string_view /*ending*/) {}  // keeps what is there: it will soon be replaced
    // Where to save while this store can't be read. Null: there is no such place.
    virtual std::shared_ptr<IWorkspaceStore> Spare() const { return nullptr; }
};

// Keeps a workspace in a file, which is replaced in one step. Other files beside it hold what was set aside, and what was
// written meanwhile.
class FileWorkspaceStore final : public IWorkspaceStore {
public:
    explicit FileWorkspaceStore(engine::Path file) : file_(std::move(file)) {}

    std::optional<std::string> Load() override;
    void Save(const std::string&) override;  // "" removes the file
    void SetAside(std::string_view ending) override;
    std::shared_ptr<IWorkspaceStore> Spare() const override;

private:
    engine::Path file_;
};

// Why files aren't stored as they should be. Empty texts: they are.
struct WorkspaceTrouble {
    std::string unread;   // what was kept earlier can't be read now. What is new is kept, and both join once it can be
    std::string unsaved;  // the last change could not be written

    bool Any() const { return !unread.empty() || !unsaved.empty(); }
};

// Files and folders in memory, saved whole after every change, by a thread of their own. Any thread may use it.
class Workspace final : public IScriptWorkspace {
public:
    explicit Workspace(std::shared_ptr<IWorkspaceStore> store = {}, std::string_view rootLabel = {}, bool readOnly = false);
    ~Workspace() override;

    const std::string& Root() const { return root_; }  // a label for the workspace
    bool ReadOnly() const { return readOnly_; }
    int64_t Revision() const;  // grows with each change
    WorkspaceTrouble Trouble() const;

    std::string Read(std::string_view path) const;  // throws the errors above
    std::optional<std::string> ReadOrNull(std::string_view path) const override;
    bool Exists(std::string_view path) const override;  // a file, or a folder that was made as such
    std::vector<std::string> FilesUnder(std::string_view folder) const override;
    Json::List Tree() const;  // files and folders, as the editor shows them
    // finds the first place in each line
    Json::List Search(std::string_view query, bool caseSensitive, int maxResults) const;

    // These throw if they refuse, and then have changed nothing. Each returns the path in its plain form.
    void Write(std::string_view path, std::string content) override;
    std::string CreateFile(std::string_view path);
    std::string CreateDirectory(std::string_view path);
    void Delete(std::string_view path) override;  // also deletes a folder with all that is in it
    std::string Rename(std::string_view path, std::string_view newPath);
    void Reload();

    bool Flush();  // waits until all is saved. false: it could not be; the next change, or Flush, tries again

    static std::string NormalizePath(std::string_view path);

private:
    struct File {
        std::string content;
        int64_t modified = 0;  // milliseconds since 1970
    };
    struct Content {
        std::map<std::string, File, std::less<>> files;
        std::set<std::string, std::less<>> folders;
    };

    Content ContentOf(IWorkspaceStore&);
    std::string Text() const;
    void CheckWritable() const;
    void Change(const std::function<void(Content&)>&);
    void LoadFromStore();
    void Join(const Content& meanwhile, IWorkspaceStore& spare);

    class Saver;
    const std::shared_ptr<IWorkspaceStore> store_;  // null: in memory only
    std::shared_ptr<Saver> saver_;                  // saves into the store, or into its spare
    const std::string root_;
    const bool readOnly_;
    mutable std::mutex lock_;
    Content content_;
    int64_t revision_ = 0;
    std::string unread_;  // see Trouble
};

}  // namespace game
