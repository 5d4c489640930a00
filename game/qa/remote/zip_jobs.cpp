// A large folder as an archive, piece by piece. A job that is done is kept for ten minutes:
//     POST /files/zip/start?path=...&excludeDirPrefixes=cache,tmp        gives the jobId; also maxFiles=1000, maxBytes=1000000
//     GET  /files/zip/progress?jobId=...
//     GET  /files/zip/chunk?jobId=...&offset=0&length=524288             as base64, with the next offset
//     GET  /files/zip/result?jobId=...                                   all of it at once, as base64
//     POST /files/zip/finish?jobId=...      forgets it; /files/zip/cancel stops it
#include <algorithm>
#include <fstream>
#include <map>
#include <memory>

#include "engine/core/lifecycle.h"
#include "engine/core/threads.h"
#include "engine/core/time.h"
#include "engine/net/base64.h"
#include "game/framework/util/random_id.h"
#include "game/qa/remote/game_folders.h"

using namespace engine;

namespace game {
namespace {

constexpr double kKept = 600;  // seconds
constexpr int kUsualChunk = 512 << 10, kLargestChunk = 2 << 20;
constexpr int64_t kLargestWhole = 16 << 20;

struct Job {
    Packing packing;
    std::string stage = "zipping", error = {};
    WorkFile archive = {};
    int64_t size = 0;  // of the whole archive
    double ended = 0;
};
std::map<std::string, std::shared_ptr<Job>> jobs;

Task<> Work(std::shared_ptr<Job> job) {
    try {
        co_await Workers::Run([job] { Pack(job->packing, job->archive); });
        job->size = int64_t(std::filesystem::file_size(job->archive.path));
        job->stage = "done";
    } catch (const std::exception& failure) {
        job->error = failure.what();
        job->stage = "error";
    }
    job->ended = Time::Real();
}

Json StartJob(const RemoteRequest& request) {
    std::erase_if(jobs, [](const auto& job) { return job.second->ended > 0 && Time::Real() - job.second->ended > kKept; });
    const auto job = std::make_shared<Job>();
    job->packing.folder = ReadablePath(request);
    if (!std::filesystem::is_directory(job->packing.folder))
        throw ArgumentError("Directory not found: " + job->packing.folder.string());
    job->packing.without = PrefixesIn(request.Text("excludeDirPrefixes"));
    if (const int files = request.Int("maxFiles"); files > 0) job->packing.limits.files = files;
    if (const double bytes = request.Number("maxBytes"); bytes > 0) job->packing.limits.bytes = int64_t(bytes);
    const std::string id = RandomId();
    jobs[id] = job;
    Work(job).Forget();
    return Json::Map{{"ok", true}, {"jobId", id}};
}

const std::shared_ptr<Job>& JobOf(const RemoteRequest& request) {
    const auto job = jobs.find(request.Text("jobId"));
    if (job == jobs.end()) throw ArgumentError("Unknown jobId");
    return job->second;
}

Json GetProgress(const RemoteRequest& request) {
    const Job& job = *JobOf(request);
    Json::Map progress{{"ok", true},
                       {"jobId", request.Text("jobId")},
                       {"stage", job.stage},
                       {"totalFiles", int(job.packing.files)},
                       {"processedFiles", int(job.packing.files)},
                       {"bytesWritten", int64_t(job.packing.bytes)},
                       {"totalSize", job.size},
                       {"done", job.stage == "done"}};
    if (!job.error.empty()) progress.Set("error", job.error);
    return progress;
}

Bytes Read(const Job& job, int64_t from, int64_t most) {
    Bytes piece(std::size_t(std::min(job.size - from, most)));
    std::ifstream archive(job.archive.path, std::ios::binary);
    archive.seekg(from);
    if (!archive.read(reinterpret_cast<char*>(piece.data()), std::streamsize(piece.size())))
        throw Error("The archive is gone");
    return piece;
}

Json GetChunk(const RemoteRequest& request) {
    const Job& job = *JobOf(request);
    if (!job.error.empty()) throw Error(job.error);
    if (job.stage != "done") return Json::Map{{"ok", false}, {"pending", true}};
    const double offset = request.Number("offset");
    if (!(offset >= 0 && offset <= double(job.size))) throw ArgumentError("offset is past end of zip");
    const int wanted = request.Int("length");
    const auto from = int64_t(offset);
    const Bytes chunk = Read(job, from, wanted < 1 ? kUsualChunk : std::min(wanted, kLargestChunk));
    const int64_t next = from + int64_t(chunk.size());
    return Json::Map{{"ok", true},
                     {"jobId", request.Text("jobId")},
                     {"size", job.size},
                     {"offset", from},
                     {"bytesRead", int64_t(chunk.size())},
                     {"nextOffset", next},
                     {"done", next == job.size},
                     {"base64", ToBase64(chunk)}};
}

Json GetResult(const RemoteRequest& request) {
    const Job& job = *JobOf(request);
    if (!job.error.empty()) throw Error(job.error);
    if (job.stage != "done") return Json::Map{{"ok", false}, {"pending", true}};
    if (job.size > kLargestWhole)
        throw ArgumentError("Zip is " + std::to_string(job.size) + " bytes; use /files/zip/chunk for chunked transfer");
    return Json::Map{{"ok", true}, {"size", job.size}, {"base64", ToBase64(Read(job, 0, kLargestWhole))}};
}

Json Cancel(const RemoteRequest& request) {
    JobOf(request)->packing.cancelled = true;
    return Json::Map{{"ok", true}};
}

Json Finish(const RemoteRequest& request) {
    Cancel(request);  // stops the job, since nobody could ask for it any more
    jobs.erase(request.Text("jobId"));
    return Json::Map{{"ok", true}};
}

const RemoteRoute start{"POST /files/zip/start", &StartJob}, progress{"GET /files/zip/progress", &GetProgress},
    chunk{"GET /files/zip/chunk", &GetChunk}, result{"GET /files/zip/result", &GetResult},
    cancel{"POST /files/zip/cancel", &Cancel}, finish{"POST /files/zip/finish", &Finish};

const StartupHook hook{Startup::Earliest, [] {
                           Lifecycle::Unloading
                               .Add([] {
                                   for (const auto& [id, job] : jobs) job->packing.cancelled = true;
                                   jobs.clear();
                               })
                               .Forget();
                       }};

}  // namespace
}  // namespace game
