// Whole folders as archives; zip_jobs.cpp and unzip_jobs.cpp have them in pieces:
//     GET  /files/zip?path=...                    the archive. Databases are in it as JSON too
//     POST /files/unzip?path=...                  the archive's files, as base64, take the folder's place
//     POST /files/unzip?path=...&clear=false      they join it
//     POST /files/unzip?path=...&preserveDirPrefixes=saves,replays       folders whose names begin like this stay
#include <algorithm>
#include <mutex>
#include <ranges>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/framework/io/secret_files.h"
#include "game/framework/util/random_id.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/qa/remote/databases.h"
#include "game/qa/remote/game_folders.h"

using namespace engine;

namespace game {
namespace {

namespace fs = std::filesystem;

// How names begin: of folders into which an archive is being unpacked, and of archives that are being packed
constexpr std::string_view kUnfinished = ".unzip-", kWork = "zip_job_";

Task<RemoteReply> Zip(RemoteRequest request) {
    const auto packing = std::make_shared<Packing>(ReadablePath(request));
    if (!fs::is_directory(packing->folder)) throw ArgumentError("Directory not found: " + packing->folder.string());
    const Bytes archive = co_await Workers::Run([packing] {
        const WorkFile work;
        Pack(*packing, work);
        return Files::Read(work.path).value();
    });
    co_return RemoteReply("application/zip", std::string(AsText(archive)));
}

Task<RemoteReply> Unzip(RemoteRequest request) {
    Bytes packed = Base64Body(request);
    // it would count as an archive without files, and empty the folder
    if (packed.empty()) throw ArgumentError("The body holds no archive");
    co_await Unpack({WritablePath(request), request.Flag("clear", true), PrefixesIn(request.Text("preserveDirPrefixes"))},
                    std::move(packed));
    co_return Json(Json::Map{{"ok", true}});
}

const RemoteRoute zip{"GET /files/zip", &Zip}, unzip{"POST /files/unzip", &Unzip};

// The number of files, from the archive's last record. An archive that was cut off between two files lacks that record, and
// would otherwise pass for whole.
int EntriesIn(Span archive) {
    static constexpr std::string_view kMark{"PK\5\6", 4};
    constexpr std::size_t kRecord = 22, kCount = 10;
    const std::string_view text = AsText(archive);
    const std::size_t record = text.rfind(kMark);
    if (record == text.npos || text.size() - record < kRecord) throw ArgumentError("The archive is damaged: it has no end");
    return uint8_t(text[record + kCount]) | uint8_t(text[record + kCount + 1]) << 8;
}

void UnpackInto(const Path& fresh, Bytes archive) {
    std::size_t missing = std::size_t(EntriesIn(archive));
    ZipReader reader(std::move(archive), kFolderLimits);
    while (const ZipEntry* const entry = reader.Next()) {
        missing--;
        const std::optional<Path> place = Files::Inside(fresh, entry->name);
        if (!place) throw ArgumentError("Zip contains an unsafe path: " + entry->name);
        Files::Replace(*place, reader.ReadAll());
    }
    for (const std::string& folder : reader.Folders()) {  // some programs list folders, too
        // the name without the slash at its end
        const std::optional<Path> place = Files::Inside(fresh, folder.substr(0, folder.size() - 1));
        if (!place) throw ArgumentError("Zip contains an unsafe path: " + folder);
        fs::create_directories(*place);
        missing--;
    }
    if (missing) throw ArgumentError("The archive is damaged: files are missing");
}

// Puts folders that must stay into the new folder, below what the archive has brought.
void Keep(const Path& folder, const Path& fresh, const std::vector<std::string>& kept) {
    if (kept.empty() || !fs::is_directory(folder)) return;
    for (const auto& entry : fs::directory_iterator(folder))
        if (entry.is_directory() && !entry.is_symlink() && BeginsWithAny(entry.path(), kept))
            fs::copy(entry.path(), fresh / entry.path().filename(),
                     fs::copy_options::recursive | fs::copy_options::skip_existing | fs::copy_options::copy_symlinks);
}

void Join(const Path& folder, const Path& fresh) {
    // also checks that no link in the folder leads out of it
    for (const auto& entry : fs::recursive_directory_iterator(fresh)) {
        const Path place = folder / entry.path().lexically_relative(fresh);
        if (fs::weakly_canonical(place) != place) throw ArgumentError("Access denied");
    }
    fs::copy(fresh, folder, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    fs::remove_all(fresh);
}

// Adds a readable copy of what a database holds. If it can't be read, the archive is made without the copy.
void AddReadable(ZipFileWriter& archive, const Path& file, const std::string& name) {
    try {
        if (const auto text = DatabaseAsText(file))
            archive.Add("_databases/" + name + ".json", Bytes(AsBytes(*text).begin(), AsBytes(*text).end()));
    } catch (const std::exception& failure) {
        Log::Warning("[FileService] " + name + " cannot be read: " + failure.what());
    }
}

// Unpacks everything beside the folder first, so that a damaged archive or a full disk destroys nothing.
void PutInPlace(const Unpacking& unpacking, Bytes archive) {
    const Path fresh = Files::In(unpacking.folder.parent_path(), std::string(kUnfinished) + RandomId());
    try {
        fs::create_directories(fresh);
        UnpackInto(fresh, std::move(archive));
        if (!unpacking.clear) return Join(unpacking.folder, fresh);
        Keep(unpacking.folder, fresh, unpacking.kept);
        Files::ReplaceFolder(unpacking.folder, fresh);
    } catch (...) {
        std::error_code failure;
        fs::remove_all(fresh, failure);
        throw;
    }
}

bool LiesIn(const Path& file, const Path& folder) {
    const Path way = fs::weakly_canonical(file).lexically_relative(fs::weakly_canonical(folder));
    return !way.empty() && *way.begin() != "..";
}

}  // namespace

std::vector<std::string> PrefixesIn(std::string_view text) {
    std::vector<std::string> all;
    for (const auto part : text | std::views::split(','))
        if (const std::string_view name = Trim(std::string_view(part)); !name.empty()) all.emplace_back(name);
    return all;
}

bool BeginsWithAny(const Path& folder, const std::vector<std::string>& prefixes) {
    const std::string name = InCapitals(folder.filename().string());
    return std::ranges::any_of(prefixes, [&](const std::string& start) { return name.starts_with(InCapitals(start)); });
}

// Closes the save store meanwhile if it lies there: it keeps its files open, and would go on writing into deleted ones.
Task<> Unpack(Unpacking unpacking, Bytes archive) {
    const Path store = Database::DbPath();
    const bool reopens = Database::Opened() && (LiesIn(store, unpacking.folder) || LiesIn(unpacking.folder, store));
    if (reopens) Database::Close();
    std::exception_ptr failure;
    try {
        co_await Workers::Run(
            [unpacking, archive = std::move(archive)]() mutable { PutInPlace(unpacking, std::move(archive)); });
    } catch (...) {
        failure = std::current_exception();
    }
    if (reopens) {
        co_await Database::OpenAsync();
        Careers::opened.Raise();
    }
    if (failure) std::rethrow_exception(failure);
}

static void RemoveLeftovers(const Path& folder) {  // of a program that was killed
    std::error_code failure;
    for (const auto& entry : fs::directory_iterator(folder, failure))
        if (entry.path().filename().string().starts_with(kWork)) fs::remove(entry.path(), failure);
}

WorkFile::WorkFile() {
    const Path folder = Application::Info().cache;
    fs::create_directories(folder);
    static std::once_flag first;
    std::call_once(first, RemoveLeftovers, folder);
    path = Files::In(folder, std::string(kWork) + RandomId() + ".zip");
}
WorkFile::~WorkFile() {
    std::error_code failure;
    fs::remove(path, failure);
}

void Pack(Packing& packing, const WorkFile& work) {
    const auto checkBytes = [&](std::size_t more) {
        if (packing.cancelled) throw Error("Zip cancelled");
        if ((packing.bytes += int64_t(more)) > packing.limits.bytes)
            throw Error("Zip byte limit exceeded (" + std::to_string(packing.limits.bytes) + ")");
    };
    ZipFileWriter archive(work.path);
    for (fs::recursive_directory_iterator entry(packing.folder), end; entry != end; ++entry) {
        if (packing.cancelled) throw Error("Zip cancelled");
        if (entry->is_symlink()) continue;
        if (entry->is_directory() &&
            (entry->path().filename().string().starts_with(kUnfinished) || BeginsWithAny(entry->path(), packing.without)))
            entry.disable_recursion_pending();
        const bool isWork = entry->path().filename().string().starts_with(kWork);
        if (!entry->is_regular_file() || isWork || IsSecretFile(entry->path())) continue;
        if (++packing.files > packing.limits.files)
            throw Error("Zip file limit exceeded (" + std::to_string(packing.limits.files) + ")");
        const std::string name = entry->path().lexically_relative(packing.folder).generic_string();
        archive.Add(name, entry->path());
        AddReadable(archive, entry->path(), name);
    }
    archive.Finish(checkBytes);
}

}  // namespace game
