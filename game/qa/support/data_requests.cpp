#include "game/qa/support/data_requests.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>

#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/error.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/io/secret_files.h"
#include "game/framework/util/words.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/profiler/memory_governor.h"
#include "game/qa/remote/ide_tunnel.h"
#include "game/qa/remote/remote_route.h"
#include "game/qa/support/device_snapshots.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

constexpr int64_t MaxChatFileUploadBytes = 25 << 20;
constexpr int64_t kMostPacked = 512 << 20;  // bytes of a folder before it is packed, since the archive is made in memory
constexpr std::size_t kPreview = 8 << 10, kInsteadOfUpload = 64 << 10;
constexpr double kUploadLimit = 60, kResultLimit = 15;  // seconds

std::string GuessMimeForFile(const Path& path) {
    constexpr std::pair<std::string_view, const char*> kKnown[] = {
        {".gz", "application/gzip"}, {".jpg", "image/jpeg"},        {".jpeg", "image/jpeg"},
        {".png", "image/png"},       {".mp4", "video/mp4"},         {".log", "text/plain"},
        {".txt", "text/plain"},      {".json", "application/json"}, {".zip", "application/zip"}};
    const std::string ending = InCapitals(path.extension().string());
    const auto known = std::ranges::find_if(kKnown, [&](const auto& each) { return InCapitals(each.first) == ending; });
    return known == std::end(kKnown) ? "application/octet-stream" : known->second;
}

// Returns the name that the file has there; empty if it did not arrive.
Task<std::string> UploadChatFile(Bytes bytes, std::string name, std::string mime) {
    const Form form = co_await Workers::Run([=] {
        Form made;
        made.File("file", name, mime, bytes);
        return made;
    });
    const SnagwireHttp::Result answer = co_await SnagwireHttp::Post("/api/v1/chat/upload", form, kUploadLimit);
    if (answer.ok) {
        const Json::Map reply = Json::ParseObject(answer.body);
        co_return reply.GetString("ref", reply.GetString("url"));
    }
    Log::Warning(fmt::format("[Snagwire.SnagwireClient] chat file upload failed: HTTP {} {}", answer.code, answer.body));
    co_return "";
}

Json::List Attachment(std::string url, const std::string& mime, std::size_t size, std::string name) {
    const char* const type = mime.starts_with("video/") ? "video" : mime.starts_with("image/") ? "image" : "file";
    return {Json::Map{
        {"type", type}, {"url", std::move(url)}, {"mime", mime}, {"size", int64_t(size)}, {"name", std::move(name)}}};
}

// ---- Folders

struct Packed {
    Bytes archive;
    int files = 0, skipped = 0;
};

// Links are left out, since they may lead anywhere.
template <class F> void EachFile(const Path& folder, const F& call) {
    std::error_code failure;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, failure);
    for (; entry != fs::recursive_directory_iterator(); entry.increment(failure))
        if (!entry->is_symlink(failure) && entry->is_regular_file(failure) && !IsSecretFile(entry->path()))
            call(entry->path(), int64_t(entry->file_size(failure)));
}

// Runs on a worker.
Packed Pack(const Path& folder) {
    Packed packed;
    ZipWriter zip;
    int64_t size = 0;
    EachFile(folder, [&](const Path& file, int64_t bytesOfFile) {
        if ((size += bytesOfFile) > kMostPacked)
            throw Error(fmt::format("folder too large to send (more than {} bytes)", kMostPacked));
        std::optional<Bytes> bytes;
        try {
            bytes = Files::Read(file);
        } catch (const fs::filesystem_error&) {
        }
        if (!bytes) {
            packed.skipped++;
            return;
        }
        zip.Add(file.lexically_relative(folder).generic_string(), *bytes);
        packed.files++;
    });
    if (packed.files) packed.archive = zip.Finish();
    return packed;
}

Task<DataOutcome> FulfillFolderRequest(Path folder) {
    if (SnagwireMemoryGovernor::IsCritical())
        co_return {{}, "device is under memory pressure — folder not sent, try again shortly"};
    Packed packed = co_await Workers::Run([folder] { return Pack(folder); });
    const std::size_t size = packed.archive.size();
    if (!packed.files) co_return {{}, "folder is empty or unreadable: " + folder.string()};
    if (int64_t(size) > MaxChatFileUploadBytes)
        co_return {{}, fmt::format("folder too large to send ({} bytes zipped > {})", size, MaxChatFileUploadBytes)};
    const std::string name = folder.filename().string() + ".zip", mime = "application/zip";
    const std::string url = co_await UploadChatFile(std::move(packed.archive), name, mime);
    if (url.empty()) co_return {{}, "upload failed for " + name};
    const std::string skipped = packed.skipped ? fmt::format(", {} unreadable skipped", packed.skipped) : "";
    co_return {fmt::format("[uploaded {} — {} files, {} bytes zipped{}]", name, packed.files, size, skipped),
               {},
               Attachment(url, mime, size, name)};
}

// ---- Files

Task<DataOutcome> FulfillPath(Path path) {
    if (fs::is_directory(path)) co_return co_await FulfillFolderRequest(path);
    if (!fs::is_regular_file(path)) co_return {{}, "file not found: " + path.string()};
    if (const auto size = int64_t(fs::file_size(path)); size > MaxChatFileUploadBytes)
        co_return {{}, fmt::format("file too large to send ({} bytes > {})", size, MaxChatFileUploadBytes)};
    const Bytes bytes = co_await Workers::Run([path] { return Files::Read(path).value_or(Bytes()); });
    const std::string name = path.filename().string(), mime = GuessMimeForFile(path);
    const std::string url = co_await UploadChatFile(bytes, name, mime);
    const std::string_view text = AsText(bytes);
    if (url.empty() && text.size() <= kInsteadOfUpload) co_return {std::string(text)};
    if (url.empty())
        co_return {fmt::format("[file: {} ({} bytes — upload failed, showing first {})]\n\n{}", path.string(), text.size(),
                               kInsteadOfUpload, text.substr(0, kInsteadOfUpload))};
    const bool isShown = text.size() <= kPreview && (mime == "application/json" || mime == "text/plain");
    co_return {fmt::format("[uploaded {} ({} bytes)]{}{}", name, text.size(), isShown ? "\n\n" : "", isShown ? text : ""),
               {},
               Attachment(url, mime, text.size(), name)};
}

}  // namespace

AskedFiles LookAtFiles(const std::string& path) {
    AskedFiles all;
    try {
        const Path asked = ResolveSandboxPath(path);
        if (fs::is_regular_file(asked)) return {1, int64_t(fs::file_size(asked))};
        EachFile(asked, [&](const Path&, int64_t bytes) { all.count++, all.bytes += bytes; });
    } catch (const std::exception&) {  // can't be read, so nothing would be sent
    }
    return all;
}

Task<DataOutcome> FulfillFileRequest(std::string path) {
    try {
        if (path.empty()) co_return {{}, "no path supplied"};
        co_return co_await FulfillPath(ResolveSandboxPath(path));
    } catch (const std::exception& failure) {
        co_return {{}, failure.what()};
    }
}

// Runs lines in the sandbox for players' scripts, which have neither files nor a connection.
static Task<DataOutcome> RunScript(std::string lines) {
    const RemoteReply reply = co_await RemoteRoute::Ask(RemoteRequest("POST", "/run", std::move(lines)));
    const Json::Map answer = Json::ParseObject(reply.body);
    if (answer.GetBool("ok")) co_return {answer.GetString("output")};
    co_return {{}, reply.body};
}

bool IsFulfillable(const std::string& kind) {
    return kind == "file" || kind == "playerprefs" || kind == "deviceinfo" || kind == "look" || kind == "script";
}

Task<bool> FulfillRequest(DataRequest request) {
    DataOutcome outcome;
    if (request.kind == "file") outcome = co_await FulfillFileRequest(request.what);
    else if (request.kind == "playerprefs") outcome.log = Json(BuildPlayerPrefsJson(request.what)).Serialize();
    else if (request.kind == "deviceinfo") outcome.log = Json(BuildDeviceInfoJson()).Serialize();
    else if (request.kind == "look") IdeTunnel::LetIn(), outcome.log = "He can be looked into, until he ends it.";
    else if (request.kind == "script") outcome = co_await RunScript(std::move(request.what));
    else outcome.error = "Unsupported auto-fulfill kind: " + request.kind;

    Json::Map result{{"messageId", request.id}, {"status", outcome.error ? "error" : "ok"}};
    if (outcome.log) result.Set("log", *outcome.log);
    if (outcome.error) result.Set("error", *outcome.error);
    if (!outcome.attachments.empty()) result.Set("attachments", outcome.attachments);
    const auto answer =
        co_await SnagwireHttp::PostJson("/api/v1/chat/request/result", Json(result).Serialize(), kResultLimit);
    if (!answer.ok)
        Log::Warning(
            fmt::format("[Snagwire.SnagwireClient] PostRequestResult failed: HTTP {} {}", answer.code, answer.body));
    co_return answer.ok;
}

}  // namespace game
