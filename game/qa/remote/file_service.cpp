// Files of the game's own folders. Links that lead out of them are refused:
//     GET  /files/paths     /files/list?path=...     /files/info?path=...
//     GET  /files/read?path=...&maxBytes=1000       as text, or as base64 where it is none
//     POST /files/write?path=... (the body; with base64=true of bytes)        /files/mkdir?path=...
//     POST /files/delete?path=...&recursive=true
// Whole folders: archives.cpp
#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <bit>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/net/base64.h"
#include "game/framework/io/secret_files.h"
#include "game/qa/remote/game_folders.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

enum class To { Read, Write };

std::vector<std::pair<const char*, Path>> Roots(To use) {
    const AppInfo& app = Application::Info();
    if (use == To::Write) return {{"Persistent", app.persistent}, {"Cache", app.cache}};
    return {
        {"Persistent", app.persistent}, {"Cache", app.cache}, {"Data", app.installed / "content"}, {"ConsoleLog", app.log}};
}

// Checks a path. Files with keys stay secret, and the game's root folders themselves can only be read.
Path Allowed(const RemoteRequest& request, To use) {
    if (request.Text("path").empty()) throw ArgumentError("Path is required");
    const Path path = fs::weakly_canonical(request.Text("path"));
    for (const auto& [name, root] : Roots(use)) {
        const Path inside = path.lexically_relative(fs::weakly_canonical(root));
        if (inside.empty() || *inside.begin() == ".." || IsSecretFile(path)) continue;
        if (use == To::Read || inside != ".") return path;
    }
    const bool isRoot =
        std::ranges::any_of(Roots(use), [&](const auto& root) { return fs::weakly_canonical(root.second) == path; });
    throw ArgumentError(isRoot ? "Access denied: the game writes into this root. Name a folder in it"
                               : "Access denied: path is outside allowed roots");
}

Json Done() { return Json::Map{{"ok", true}}; }

Json GetPaths(const RemoteRequest&) {
    Json::List all;
    for (const auto& [name, root] : Roots(To::Read))
        if (!root.empty())
            all.push_back(Json::Map{{"name", name}, {"path", root.string()}, {"exists", fs::is_directory(root)}});
    return all;
}

// The file may be gone by now, since the game writes new files under a temporary name first.
Json::Map InfoOf(const fs::directory_entry& entry) {
    std::error_code failure;
    int64_t size = entry.is_regular_file(failure) ? int64_t(entry.file_size(failure)) : 0;
    if (failure) size = 0;
    return {{"name", entry.path().filename().string()},
            {"isDirectory", entry.is_directory(failure)},
            {"size", size},
            {"modified", Files::WrittenAt(entry.path()).Text()}};
}

std::string MadeAt(const Path& path) {
    struct statx facts = {};
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &facts) != 0 || !(facts.stx_mask & STATX_BTIME))
        return Files::WrittenAt(path).Text();  // the file system doesn't know when the file was made
    return DateTime::FromUnix(double(facts.stx_btime.tv_sec) + facts.stx_btime.tv_nsec / 1e9).Text();
}

Json GetFileInfo(const RemoteRequest& request) {
    const fs::directory_entry entry(Allowed(request, To::Read));
    if (!entry.exists()) throw ArgumentError("Path not found");
    Json::Map info = InfoOf(entry).Set("ok", true).Set("path", entry.path().string());
    if (!entry.is_directory()) info.Set("extension", entry.path().extension().string());
    return info.Set("created", MadeAt(entry.path()));
}

Json ListDirectory(const RemoteRequest& request) {
    Json::List all;
    const Path folder = Allowed(request, To::Read);
    if (!fs::is_directory(folder)) throw ArgumentError("Directory not found: " + folder.string());
    for (const auto& entry : fs::directory_iterator(folder)) all.push_back(InfoOf(entry));
    std::ranges::partition(all, [](const Json& entry) { return entry.AsMap()->GetBool("isDirectory"); });
    return all;
}

// Whether these are the bytes of a UTF-8 text: no zero near the beginning, and whole letters, except that the last one may
// be cut off.
bool IsText(std::string_view bytes) {
    constexpr std::size_t kLooked = 8192;
    if (bytes.substr(0, kLooked).contains('\0')) return false;
    const auto onesAt = [&](std::size_t at) { return std::countl_one(uint8_t(bytes[at])); };
    for (std::size_t at = 0; at < bytes.size();) {
        const int ones = onesAt(at);
        if (ones == 1 || ones > 4) return false;
        const std::size_t end = at + std::size_t(std::max(ones, 1));
        if (end > bytes.size()) return true;
        while (++at < end)
            if (onesAt(at) != 1) return false;
    }
    return true;
}

Json ReadFile(const RemoteRequest& request) {
    const Path path = Allowed(request, To::Read);
    const std::optional<Bytes> bytes = fs::is_regular_file(path) ? Files::Read(path) : std::nullopt;
    if (!bytes) throw ArgumentError("File not found: " + path.string());
    const Span seen =
        Span(*bytes).first(std::min(bytes->size(), std::size_t(std::max(request.Int("maxBytes", 1 << 20), 0))));
    const bool isText = IsText(AsText(seen));
    Json::Map answer{
        {"ok", true}, {"content", isText ? std::string(AsText(seen)) : ToBase64(seen)}, {"size", int64_t(bytes->size())}};
    if (seen.size() < bytes->size()) answer.Set("truncated", true).Set("readBytes", int64_t(seen.size()));
    return answer.Set("encoding", isText ? "utf-8" : "base64");
}

Json WriteFile(const RemoteRequest& request) {
    const Path path = Allowed(request, To::Write);
    const Bytes decoded = request.Flag("base64") ? Base64Body(request) : Bytes();
    const Span bytes = request.Flag("base64") ? Span(decoded) : AsBytes(request.body);
    Files::Replace(path, bytes);
    return Json::Map{{"ok", true}, {"size", int64_t(bytes.size())}};
}

Json CreateDirectory(const RemoteRequest& request) {
    fs::create_directories(Allowed(request, To::Write));
    return Done();
}

Json DeletePath(const RemoteRequest& request) {
    const Path path = Allowed(request, To::Write);
    if (fs::is_directory(path) && !request.Flag("recursive"))
        throw ArgumentError("Path is a directory — set recursive=true to delete");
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
