// A large archive that takes the place of a folder, piece by piece. Jobs are dropped after ten minutes, and until then say what
// became of them:
//     POST /files/unzip/start?path=...&expectedSize=1000000     gives the jobId; also what /files/unzip takes
//     POST /files/unzip/chunk?jobId=...&offset=0                a piece as base64, in order
//     POST /files/unzip/finish?jobId=...                        unpacks it
#include <map>
#include <memory>

#include "engine/core/lifecycle.h"
#include "engine/core/time.h"
#include "game/framework/util/random_id.h"
#include "game/qa/remote/game_folders.h"

using namespace engine;

namespace game {
namespace {

constexpr double kKept = 600;  // seconds
constexpr int64_t kLargest = int64_t(512) << 20;

struct UnzipJob {
    Unpacking unpacking;
    int64_t expected = 0;  // 0 if its size was not announced
    double begun = 0;
    Bytes archive = {};
    std::string over = {};  // why it takes no more pieces: an error, or that it is done
};
std::map<std::string, std::shared_ptr<UnzipJob>> jobs;

Json StartUnzipJob(const RemoteRequest& request) {
    std::erase_if(jobs, [](const auto& job) { return Time::Real() - job.second->begun > kKept; });
    const double expected = request.Number("expectedSize");
    if (expected > double(kLargest)) throw ArgumentError("The archive is too large");
    const std::string id = RandomId();
    jobs[id] = std::make_shared<UnzipJob>(
        UnzipJob{{WritablePath(request), request.Flag("clear", true), PrefixesIn(request.Text("preserveDirPrefixes"))},
                 std::max(int64_t(expected), int64_t(0)),
                 Time::Real()});
    return Json::Map{{"ok", true}, {"jobId", id}};
}

std::shared_ptr<UnzipJob> JobOf(const RemoteRequest& request) {
    const auto job = jobs.find(request.Text("jobId"));
    if (job == jobs.end()) throw ArgumentError("Unknown jobId");
    if (!job->second->over.empty()) throw Error(job->second->over);
    return job->second;
}

// A piece that doesn't fit changes nothing, since the right one may follow.
Json AppendUnzipChunk(const RemoteRequest& request) {
    UnzipJob& job = *JobOf(request);
    const Bytes chunk = Base64Body(request);
    const int64_t size = int64_t(job.archive.size() + chunk.size());
    if (request.Number("offset") != double(job.archive.size()))
        throw ArgumentError("Chunk offset does not match current write position");
    if (size > kLargest || (job.expected && size > job.expected)) throw ArgumentError("Chunk exceeds expected zip size");
    job.archive.insert(job.archive.end(), chunk.begin(), chunk.end());
    return Json::Map{{"ok", true}, {"jobId", request.Text("jobId")}, {"bytesReceived", size}};
}

Task<RemoteReply> FinishUnzipJob(RemoteRequest request) {
    const std::shared_ptr<UnzipJob> job = JobOf(request);
    job->over = "Unzip job is not receiving chunks";
    try {
        if (job->archive.empty() || (job->expected && int64_t(job->archive.size()) != job->expected))
            throw ArgumentError("Received zip size does not match expected size");
        co_await Unpack(job->unpacking, std::exchange(job->archive, {}));
    } catch (const std::exception& failure) {
        job->over = failure.what();
        job->archive = {};
        throw;
    }
    co_return Json(Json::Map{{"ok", true}});
}

const RemoteRoute start{"POST /files/unzip/start", &StartUnzipJob}, chunk{"POST /files/unzip/chunk", &AppendUnzipChunk},
    finish{"POST /files/unzip/finish", &FinishUnzipJob};
const StartupHook hook{Startup::Earliest, [] { Lifecycle::Unloading.Add([] { jobs.clear(); }).Forget(); }};

}  // namespace
}  // namespace game
