// Files of the game's own folders; links lead nowhere:
//     GET  /files/paths     /files/list?path=...     /files/info?path=...     /files/read?path=...&maxBytes=1000
//     POST /files/write?path=... (the body; with base64=true of bytes)        /files/mkdir?path=...
//     POST /files/delete?path=...&recursive=true
//     GET  /files/zip?path=...            a folder as one archive; zip_jobs.cpp has it in pieces
//     POST /files/unzip?path=...          the archive's files, as base64, take the folder's place; with clear=false they join it
#include <algorithm>
#include <map>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/threads.h"
#include "game/framework/util/base64.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/words.h"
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

// Also what lets a tester of this machine in: others may read here too.
bool IsSecret(const Path& file) { return file.extension() == ".key" || file.filename() == "remote.curl"; }

// Keys stay secret, and a whole root is no file of anybody's.
Path Allowed(const RemoteRequest& request, To use) {
    const Path path = fs::weakly_canonical(request.Text("path"));
    for (const auto& [name, root] : Roots(use)) {
        const Path inside = path.lexically_relative(fs::weakly_canonical(root));
        if (inside.empty() || *inside.begin() == ".." || IsSecret(path)) continue;
        if (use == To::Read || inside != ".") return path;
    }
    throw ArgumentError("Access denied");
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
            {"size", entry.is_regular_file() ? int64_t(entry.file_size()) : 0}};
}

Json GetFileInfo(const RemoteRequest& request) {
    const fs::directory_entry entry(Allowed(request, To::Read));
    return entry.exists() ? InfoOf(entry).Set("exists", true) : Json::Map{{"exists", false}};
}

Json ListDirectory(const RemoteRequest& request) {
    Json::List all;
    for (const auto& entry : fs::directory_iterator(Allowed(request, To::Read))) all.push_back(InfoOf(entry));
    return all;
}

Task<RemoteReply> ReadFile(RemoteRequest request) {
    std::optional<Bytes> bytes = Files::Read(Allowed(request, To::Read));
    if (!bytes) throw ArgumentError("There is no such file");
    bytes->resize(std::min(bytes->size(), std::size_t(std::max(request.Int("maxBytes", 1 << 20), 0))));
    co_return RemoteReply("application/octet-stream", std::string(AsText(*bytes)));
}

Bytes Base64Body(const RemoteRequest& request) {
    if (std::optional<Bytes> bytes = FromBase64(request.body)) return *std::move(bytes);
    throw ArgumentError("Invalid base64");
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
    if (!(request.Flag("recursive") ? fs::remove_all(path) > 0 : fs::remove(path)))
        throw ArgumentError("There is no such file");
    return Done();
}

// ---- Archives

constexpr std::string_view kUnfinished = ".unzip-";  // how folders begin that are being unpacked

Task<RemoteReply> Zip(RemoteRequest request) {
    const auto packing = std::make_shared<Packing>(Allowed(request, To::Read));
    const Bytes archive = co_await Workers::Run([packing] { return Pack(*packing); });
    co_return RemoteReply("application/zip", std::string(AsText(archive)));
}

// Whole first, beside its place: a damaged archive or a full disk takes nothing away.
void Unpack(const Path& folder, Bytes archive, bool clear) {
    const Path fresh = folder.parent_path() / (std::string(kUnfinished) + RandomId());
    try {
        fs::create_directories(fresh);
        ZipReader reader(std::move(archive));
        while (const ZipEntry* const entry = reader.Next()) {
            const std::optional<Path> place = Files::Inside(fresh, entry->name);
            if (!place) throw ArgumentError("A name in the archive leads out of the folder");
            if (!entry->name.ends_with('/')) Files::Replace(*place, reader.ReadAll());
        }
        if (clear) return Files::ReplaceFolder(folder, fresh);
        for (const auto& entry : fs::recursive_directory_iterator(fresh)) {  // links in the folder lead nowhere either
            const Path place = folder / entry.path().lexically_relative(fresh);
            if (fs::weakly_canonical(place) != place) throw ArgumentError("Access denied");
        }
        fs::copy(fresh, folder, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
        fs::remove_all(fresh);
    } catch (...) {
        std::error_code failure;
        fs::remove_all(fresh, failure);
        throw;
    }
}

Task<RemoteReply> Unzip(RemoteRequest request) {
    Bytes packed = Base64Body(request);
    if (packed.empty()) throw ArgumentError("The body holds no archive");  // it would count as one without files
    co_await Workers::Run([folder = Allowed(request, To::Write), archive = std::move(packed),
                           clear = request.Flag("clear", true)]() mutable { Unpack(folder, std::move(archive), clear); });
    co_return Done();
}

const RemoteRoute paths{"GET /files/paths", &GetPaths}, list{"GET /files/list", &ListDirectory},
    info{"GET /files/info", &GetFileInfo}, read{"GET /files/read", &ReadFile}, write_{"POST /files/write", &WriteFile},
    makeFolder{"POST /files/mkdir", &CreateDirectory}, remove_{"POST /files/delete", &DeletePath},
    zip{"GET /files/zip", &Zip}, unzip{"POST /files/unzip", &Unzip};

bool IsLeftOut(const fs::directory_entry& folder, const Packing& packing) {
    const std::string name = InCapitals(folder.path().filename().string());
    return folder.path().filename().string().starts_with(kUnfinished) ||
           std::ranges::any_of(packing.without, [&](const auto& start) { return name.starts_with(InCapitals(start)); });
}

}  // namespace

Path ReadablePath(const RemoteRequest& request) { return Allowed(request, To::Read); }

Bytes Pack(Packing& packing) {
    ZipWriter archive;
    for (fs::recursive_directory_iterator entry(packing.folder), end; entry != end; ++entry) {
        if (packing.cancelled) throw Error("Zip cancelled");
        if (!entry->is_symlink() && entry->is_directory() && IsLeftOut(*entry, packing)) entry.disable_recursion_pending();
        if (entry->is_symlink() || !entry->is_regular_file() || IsSecret(entry->path())) continue;
        const Bytes bytes = Files::Read(entry->path()).value_or(Bytes());
        if (++packing.files > packing.limits.files || (packing.bytes += int64_t(bytes.size())) > packing.limits.bytes)
            throw Error("The folder is too large");
        archive.Add(entry->path().lexically_relative(packing.folder).generic_string(), bytes);
    }
    return archive.Finish();
}

}  // namespace game
