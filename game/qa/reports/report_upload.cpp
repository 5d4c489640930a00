#include "game/qa/reports/report_upload.h"

#include <algorithm>
#include <set>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/io/json.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/reports/recent_reports.h"
#include "game/qa/reports/short_text.h"

using namespace engine;

namespace game {
namespace {

constexpr double kIngestLimit = 30, kEnrichLimit = 60;  // seconds
constexpr double kSlowest = 150'000;                    // bytes a second: large reports get more time on a slow connection
constexpr std::size_t kToldOfAnswer = 300;

using Names = std::set<std::string>;

bool IsFilm(const ManagedPendingFile& file) { return file.contentType == "video/mp4"; }

struct IngestReply {
    std::string eventId, issueId;
    Names collect;
};

void Warn(const char* what, const SnagwireHttp::Result& reply) {
    Log::Warning(std::string("[Snagwire.SnagwireManagedReporter] ") + what + " (" + std::to_string(reply.code) +
                 "): " + FirstLetters(reply.body, kToldOfAnswer));
}

IngestReply Read(std::string_view body) {
    IngestReply reply;
    try {
        const Json::Map answer = Json::ParseObject(body);
        reply.eventId = answer.GetString("eventId");
        reply.issueId = answer.GetString("issueId");
        if (const Json::List* const list = answer["collect"].AsList())
            for (const Json& name : *list)
                if (name.AsText()) reply.collect.insert(*name.AsText());
    } catch (const FormatError& failure) {
        Log::Warning(std::string("[Snagwire.SnagwireManagedReporter] ingest response parse failed: ") + failure.what());
    }
    return reply;
}

struct Parcel {
    Form form;
    std::size_t bytes = 0;  // the size of all its files
};

// Packs a report with the files that belong to one of these kinds of evidence. "" stands for files that are always sent.
Task<Parcel> Pack(std::string metadata, ReportFiles files, Names evidence, bool withFilm = true) {
    return Workers::Run([=] {
        Parcel parcel;
        if (!metadata.empty()) parcel.form.Text("metadata", metadata);
        for (const ManagedPendingFile& file : *files) {
            if (!evidence.contains(file.evidence) || file.bytes.empty() || (!withFilm && IsFilm(file))) continue;
            AddFilePart(parcel.form, file);
            parcel.bytes += file.bytes.size();
        }
        return parcel;
    });
}

Task<SnagwireHttp::Result> Send(std::string path, Parcel parcel, double limit) {
    return SnagwireHttp::Post(std::move(path), parcel.form, limit + double(parcel.bytes) / kSlowest);
}

// If the service has no room for a film, the report is sent without it.
Task<SnagwireHttp::Result> Ingest(std::string metadata, ReportFiles files) {
    constexpr const char* kPath = "/api/issues/ingest";
    constexpr int kTooLarge = 413, kFull = 507;
    SnagwireHttp::Result reply = co_await Send(kPath, co_await Pack(metadata, files, {""}), kIngestLimit);
    if ((reply.code == kTooLarge || reply.code == kFull) && std::ranges::any_of(*files, &IsFilm))
        reply = co_await Send(kPath, co_await Pack(metadata, files, {""}, false), kIngestLimit);
    co_return reply;
}

// The files that the service asked for. Some are made only now.
Task<ReportFiles> Complete(ReportFiles files, Names asked) {
    auto complete = std::make_shared<std::vector<ManagedPendingFile>>();
    for (const ManagedPendingFile& file : *files) {
        if (!asked.contains(file.evidence)) continue;
        complete->push_back(file);
        if (file.make) complete->back().bytes = co_await file.make();
    }
    co_return complete;
}

Task<UploadEnd> Upload(std::string metadata, ReportFiles files) {
    const SnagwireHttp::Result reply = co_await Ingest(metadata, files);
    if (!reply.ok) {
        Warn("ingest failed", reply);
        co_return reply.MayWorkLater() ? UploadEnd::TryLater : UploadEnd::Refused;
    }
    IngestReply asked = Read(reply.body);
    asked.collect.erase("");
    SnagwireRecentReports::Record(metadata, *files, asked.issueId);
    const ReportFiles wanted = co_await Complete(files, asked.collect);
    if (asked.eventId.empty() || wanted->empty()) co_return UploadEnd::Arrived;

    const std::string path = "/api/issues/events/" + Web::Escape(asked.eventId) + "/enrich";
    const SnagwireHttp::Result enriched = co_await Send(path, co_await Pack("", wanted, asked.collect), kEnrichLimit);
    if (!enriched.ok) Warn("enrich failed, evidence dropped", enriched);
    co_return UploadEnd::Arrived;
}

}  // namespace

Task<UploadEnd> UploadReport(std::string metadata, ReportFiles files) {
    try {
        co_return co_await Upload(std::move(metadata), std::move(files));
    } catch (const std::exception& failure) {
        Log::Warning(std::string("[Snagwire.SnagwireManagedReporter] upload failed: ") + failure.what());
        co_return UploadEnd::TryLater;
    }
}

}  // namespace game
