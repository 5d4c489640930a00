#pragma once

#include "engine/core/log.h"
#include "game/scripting/ide/bundle/stamp.h"
#include "game/scripting/ide/hosted/session.h"
#include "game/scripting/ide/server.h"

namespace game {

enum class HostedIdePairing { Off, Failed, Connecting, Ready, Connected };

// The script editor as the game holds it: the workspace on this device, the server that answers the page, and the way to the
// page. That is either the editor service, or a browser on this machine.
// As a workspace it is the one whose changes the page sees, too. Main thread, but for its functions as a workspace.
class HostedIde final : public IScriptWorkspace {
public:
    struct Setup {
        IdeOptions options;
        TextMap seedFiles{};    // files that a new workspace gets
        std::string service{};  // "ws://localhost:7470/ws/game". "": the game serves the page itself, to this machine alone
        std::string gameId{"krb"};
        ScriptBundleStamp stamp{};
        std::vector<std::string> hostedFolders{"Level/Modes/", "Level/Mods/"};  // the folders that the service gets to see
        std::shared_ptr<IIdeAssistant> assistant{};
        std::function<std::unique_ptr<IHostedTransport>()> transport{};  // replaces the connection in tests
    };

    HostedIde(const engine::Path& folder, std::string_view label)  // `folder` contains workspace.json
        : workspace_(std::make_shared<FileWorkspaceStore>(folder / "workspace.json"), label) {}
    ~HostedIde() override { Stop(); }

    void Start(Setup);  // does nothing while it is running. Throws what the server throws
    void Stop();
    void Retry();
    bool Running() const { return server_ != nullptr; }

    HostedIdePairing Pairing() const;
    HostedStatus Status() const;   // Code and Url are for the player
    engine::Event<> changed;       // the service has sent another code, or has gone
    std::string ShownUrl() const;  // the page's address without its query
    void PushRunState(std::string json);
    void PushDevice(std::string_view json);

    TextMap HostedFiles() const;               // what the service and the assistant get to see. Any thread
    Workspace& Local() { return workspace_; }  // files written there stay on this machine
    IdeReply Dispatch(std::string_view method, std::string_view path, std::string_view body = {}) {
        if (!server_) throw engine::InvalidOperation("Script IDE server is not running.");
        return server_->Dispatch(method, path, body);
    }
    HostedSession* Session() { return session_.get(); }

    bool Exists(std::string_view path) const override { return workspace_.Exists(path); }
    std::optional<std::string> ReadOrNull(std::string_view path) const override { return workspace_.ReadOrNull(path); }
    void Write(std::string_view path, std::string content) override;
    void Delete(std::string_view path) override;
    std::vector<std::string> FilesUnder(std::string_view folder) const override { return workspace_.FilesUnder(folder); }

private:
    void Forward(const engine::LogEntry&);
    void Connect(Setup&);
    TextMap FilesForService() const;

    Workspace workspace_;
    std::vector<std::string> hostedFolders_;
    std::unique_ptr<ScriptIdeServer> server_;
    std::shared_ptr<HostedSession> session_;  // for a page of the editor service; null if the game serves the page itself
    std::shared_ptr<LocalAssistant> local_;
    engine::Subscription log_, changed_;
};

}  // namespace game
