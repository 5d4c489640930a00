// Files of the game's own folders; links lead nowhere:
//     GET  /files/paths     /files/list?path=...     /files/info?path=...     /files/read?path=...&maxBytes=1000
//     POST /files/write?path=... (the body; with base64=true of bytes)        /files/mkdir?path=...
//     POST /files/delete?path=...&recursive=true
// Whole folders: archives.cpp
#include <algorithm>
#include <map>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "game/framework/io/secret_files.h"
#include "game/framework/util/base64.h"
#include "game/qa/remote/game_folders.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

enum class To { Read, Write };

std::map<std::string, Path> Roots(To use) {
    const AppInfo& app = Application::Info();
    std::map<std::string, Path> all{{"persistent", app.persistent}, {"cache", app.cache}};
    if (use == To::Read) all.emplace("data", app.installed / "content");
    return all;
}

// Keys stay secret, and a whole root is no file of anybody's.
Path Allowed(const RemoteRequest& request, To use) {
    if (request.Text("path").empty()) throw ArgumentError("Path is required");
    const Path path = fs::weakly_canonical(request.Text("path"));
    for (const auto& [name, root] : Roots(use)) {
        const Path inside = path.lexically_relative(fs::weakly_canonical(root));
        if (inside.empty() || *inside.begin() == ".." || IsSecretFile(path)) continue;
        if (use == To::Read || inside != ".") return path;
    }
    throw ArgumentError("Access denied: path is outside allowed roots");
}

Json Done() { return Json::Map{{"ok", true}}; }

Json GetPaths(const RemoteRequest&) {
    Json::Map all;
    for (const auto& [name, root] : Roots(To::Read)) all.Set(name, root.string());
    return all;
}

Json::Map InfoOf(const fs::directory_entry& entry) {
    return {{"name", entry.path().filename().string()},
            {"isDirectory", entry.is_directory()},
            {"size", entry.is_regular_file() ? int64_t(entry.file_size()) : 0},
            {"modified", Files::WrittenAt(entry.path()).UnixSeconds()}};
}

Json GetFileInfo(const RemoteRequest& request) {
    const fs::directory_entry entry(Allowed(request, To::Read));
    return entry.exists() ? InfoOf(entry).Set("exists", true) : Json::Map{{"exists", false}};
}

Json ListDirectory(const RemoteRequest& request) {
    Json::List all;
    const Path folder = Allowed(request, To::Read);
    if (!fs::is_directory(folder)) throw ArgumentError("Directory not found: " + folder.string());
    for (const auto& entry : fs::directory_iterator(folder)) all.push_back(InfoOf(entry));
    return all;
}

Task<RemoteReply> ReadFile(RemoteRequest request) {
    std::optional<Bytes> bytes = Files::Read(Allowed(request, To::Read));
    if (!bytes) throw ArgumentError("File not found: " + request.Text("path"));
    bytes->resize(std::min(bytes->size(), std::size_t(std::max(request.Int("maxBytes", 1 << 20), 0))));
    co_return RemoteReply("application/octet-stream", std::string(AsText(*bytes)));
}

Json WriteFile(const RemoteRequest& request) {
    const Path path = Allowed(request, To::Write);
    if (request.Flag("base64")) Files::Replace(path, Base64Body(request));
    else Files::Replace(path, AsBytes(request.body));
    return Done();
}

Json CreateDirectory(const RemoteRequest& request) {
    fs::create_directories(Allowed(request, To::Write));
    return Done();
}

Json DeletePath(const RemoteRequest& request) {
    const Path path = Allowed(request, To::Write);
    if (!(request.Flag("recursive") ? fs::remove_all(path) > 0 : fs::remove(path))) throw ArgumentError("Path not found");
    return Done();
}

const RemoteRoute paths{"GET /files/paths", &GetPaths}, list{"GET /files/list", &ListDirectory},
    info{"GET /files/info", &GetFileInfo}, read{"GET /files/read", &ReadFile}, write_{"POST /files/write", &WriteFile},
    makeFolder{"POST /files/mkdir", &CreateDirectory}, remove_{"POST /files/delete", &DeletePath};

}  // namespace

Path ReadablePath(const RemoteRequest& request) { return Allowed(request, To::Read); }
Path WritablePath(const RemoteRequest& request) { return Allowed(request, To::Write); }

Bytes Base64Body(const RemoteRequest& request) {
    if (std::optional<Bytes> bytes = FromBase64(request.body)) return *std::move(bytes);
    throw ArgumentError("Invalid base64");
}

}  // namespace game
