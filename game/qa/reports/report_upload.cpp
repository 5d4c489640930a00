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
constexpr std::size_t kToldOfAnswer = 300;

using Names = std::set<std::string>;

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

// With files that belong to one of these kinds of evidence; "" stands for those that go in any case.
Task<Form> FormOf(std::string metadata, ReportFiles files, Names evidence) {
    return Workers::Run([=] {
        Form form;
        if (!metadata.empty()) form.Text("metadata", metadata);
        for (const ManagedPendingFile& file : *files)
            if (evidence.contains(file.evidence)) AddFilePart(form, file);
        return form;
    });
}

Task<UploadEnd> Upload(std::string metadata, ReportFiles files) {
    const SnagwireHttp::Result reply =
        co_await SnagwireHttp::Post("/api/issues/ingest", co_await FormOf(metadata, files, {""}), kIngestLimit);
    if (!reply.ok) {
        Warn("ingest failed", reply);
        co_return reply.MayWorkLater() ? UploadEnd::TryLater : UploadEnd::Refused;
    }
    IngestReply asked = Read(reply.body);
    asked.collect.erase("");
    SnagwireRecentReports::Record(metadata, *files, asked.issueId);
    const bool has = std::ranges::any_of(*files, [&](const auto& file) { return asked.collect.contains(file.evidence); });
    if (asked.eventId.empty() || !has) co_return UploadEnd::Arrived;

    const std::string path = "/api/issues/events/" + Web::Escape(asked.eventId) + "/enrich";
    const SnagwireHttp::Result enriched =
        co_await SnagwireHttp::Post(path, co_await FormOf("", files, asked.collect), kEnrichLimit);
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
