#include "game/scripting/ide/hosted/hosted_ide.h"

#include "engine/net/web.h"

namespace game {

void HostedIde::Start(Setup setup) {
    if (Running()) return;
    for (auto& [path, content] : setup.seedFiles)
        if (!workspace_.Exists(path)) workspace_.Write(path, std::move(content));
    hostedFolders_ = setup.hostedFolders;
    setup.options.listen = setup.service.empty();
    if (setup.service.empty()) {
        local_ = std::make_shared<LocalAssistant>(setup.assistant);
        setup.options.assistantHandler = [local = local_](const std::string& method, const std::string& path,
                                                          const std::string& body) {
            return local->Answer(method, path, body);
        };
    }
    server_ = std::make_unique<ScriptIdeServer>(workspace_, setup.options);
    if (!setup.service.empty()) Connect(setup);
    log_ = engine::Log::Listen(engine::ListenOn::AnyThread, [this](const engine::LogEntry& entry) { Forward(entry); });
}

void HostedIde::Connect(Setup& setup) {
    session_ = HostedSession::Create({.server = setup.service,
                                      .gameId = setup.gameId,
                                      .bundleId = setup.stamp.bundleId,
                                      .gameVersion = setup.stamp.gameVersion,
                                      .platform = "linux",
                                      .files = [this] { return FilesForService(); },
                                      .objectsJson = setup.options.objectCatalogProvider,
                                      .transport = setup.transport});
    session_->requestHandler = [this](const std::string& method, const std::string& path, const std::string& body) {
        return server_->Dispatch(method, path, body);
    };
    // What a page did while the connection was broken is checked like all that it does.
    const auto warnOf = [](const IdeReply& reply, const std::string& path) {
        if (reply.status != 200)
            engine::Log::Warning(path + " stays as it was: " + Json::ParseObject(reply.body).GetString("error"));
    };
    session_->fileChanged = [=, this](const std::string& path, const std::string& content) {
        const Json body(Json::Map{{"path", path}, {"content", content}});
        warnOf(server_->Dispatch("PUT", "/api/file", body.Serialize()), path);
    };
    session_->fileDeleted = [=, this](const std::string& path) {
        warnOf(server_->Dispatch("DELETE", "/api/file?path=" + engine::Web::Escape(path)), path);
    };
    session_->desk.assistant = std::move(setup.assistant);
    changed_ = session_->changed.Add([this, known = 0](const HostedStatus& now) mutable {
        if (now.state == HostedStatus::Connected && std::exchange(known, now.reconnects) < now.reconnects)
            session_->Sync(FilesForService(), true);  // while the connection was broken, the service heard of no changes
        changed.Raise();
    });
    session_->Start();
}

TextMap HostedIde::HostedFiles() const {
    TextMap files;
    for (const std::string& folder : hostedFolders_)
        for (const std::string& path : workspace_.FilesUnder(folder)) files[path] = workspace_.ReadOrNull(path).value_or("");
    return files;
}

// The service keeps a megabyte of files, and cuts off a game that sends four without being asked.
TextMap HostedIde::FilesForService() const {
    TextMap files = HostedFiles();
    std::size_t room = 1 << 20;
    std::erase_if(files, [&](const auto& file) {
        const bool fits = file.second.size() <= room;
        if (fits) room -= file.second.size();
        return !fits;
    });
    return files;
}

void HostedIde::Stop() {
    if (!Running()) return;
    log_.End();
    changed_.End();
    if (session_) session_->Stop();  // stopped first, since its threads use the objects below
    if (const auto local = std::exchange(local_, nullptr)) local->Stop();
    server_->Stop();
    session_.reset();
    server_.reset();
    workspace_.Flush();
}

void HostedIde::Retry() {
    if (session_) session_->Start();
}

// Passes on what scripts say, and what goes wrong. An editor on another machine gets all of the game's log.
void HostedIde::Forward(const engine::LogEntry& entry) {
    using Kind = engine::LogKind;
    constexpr std::string_view kOfScripts = "[Script] ";
    const bool isScript = entry.message.starts_with(kOfScripts);
    const char* const level = entry.kind == Kind::Info ? "log" : entry.kind == Kind::Warning ? "warning" : "error";
    std::string message = entry.message.substr(isScript ? kOfScripts.size() : 0);
    if (entry.kind != Kind::Info && entry.kind != Kind::Warning)
        if (const std::string stack = entry.stack.Text(); !stack.empty()) message += '\n' + stack;
    if (isScript || entry.kind != Kind::Info) server_->Log(level, message);
    if (session_) session_->Log(level, message);
}

HostedStatus HostedIde::Status() const {
    if (session_) return session_->Status();
    if (!Running()) return {};
    return {.state = HostedStatus::Connected, .url = server_->Url(), .attached = server_->WasAskedLately()};
}

HostedIdePairing HostedIde::Pairing() const {
    using enum HostedIdePairing;
    if (!Running()) return Off;
    const HostedStatus status = Status();
    if (status.IsOver()) return Failed;
    if (status.state != HostedStatus::Connected || (session_ && status.code.empty())) return Connecting;
    return status.attached ? Connected : Ready;
}

std::string HostedIde::ShownUrl() const {
    const std::string url = Status().url;
    return url.substr(0, url.find('?'));
}

void HostedIde::PushRunState(std::string json) {
    if (session_) session_->PushRunState(std::move(json));
}

void HostedIde::PushDevice(std::string_view json) {
    if (session_) session_->PushDevice(json);
}

// ---- As a workspace

void HostedIde::Write(std::string_view path, std::string content) {
    if (session_) session_->PushFile(std::string(path), content);
    workspace_.Write(path, std::move(content));
}

void HostedIde::Delete(std::string_view path) {
    workspace_.Delete(path);
    if (session_) session_->DeleteFile(std::string(path));
}

}  // namespace game
