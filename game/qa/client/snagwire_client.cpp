#include "game/qa/client/snagwire_client.h"

#include <fmt/format.h>
#include <memory>

#include "engine/app/application.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/loop.h"
#include "engine/core/threads.h"
#include "engine/core/turns.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/board/debug_widget.h"
#include "game/qa/client/game_config.h"
#include "game/qa/client/snagwire_config.h"
#include "game/qa/client/snagwire_http.h"
#include "game/qa/profiler/memory_governor.h"
#include "game/qa/reports/managed_reporter.h"
#include "game/qa/reports/upload_queue.h"
#include "game/qa/reports/video_ring.h"
#include "game/qa/support/chat_poller.h"
#include "game/qa/support/inbox_board.h"
#include "game/qa/support/report_chooser.h"
#include "game/qa/support/request_help_picker.h"
#include "game/qa/support/talk.h"

using namespace engine;

namespace game {

static std::unique_ptr<SnagwireClient> client;

// Called on any thread.
static void Take(SnagwireReport report) {
    if (!RoleState::IsInternal() || report.type != "bug") return SnagwireManagedReporter::Submit(std::move(report));
    Main::Post([report = std::move(report)]() mutable {
        SnagwireReportChooser::Show(std::move(report), SnagwireRecentReports::RecentCommentable());
    });
}

// Tells the service who plays together, since most of them will never send a report.
static Task<> TellWhoPlaysTogether(std::string id, Snagwire::Properties info) {
    constexpr double kPatience = 15;  // seconds
    Json::Map properties{{"linkedSessionId", std::move(id)}};
    for (auto& [key, value] : info)
        if (!key.empty() && key != "linkedSessionId") properties.Set(key, std::move(value));
    const Json events = Json::List{Json::Map{{"type", "design"},
                                             {"name", "linked_session.join"},
                                             {"properties", std::move(properties)},
                                             {"platform", Application::Info().platform},
                                             {"deviceId", SnagwireHttp::DeviceId()},
                                             {"sessionId", SnagwireRuntime::SessionId()}}};
    const auto answer = co_await SnagwireHttp::PostJson("/api/v1/analytics/events",
                                                        Json(Json::Map{{"events", events}}).Serialize(), kPatience);
    if (!answer.ok) Log::Warning(fmt::format("linked-session register failed ({})", answer.code));
}

static void AutoInitialize() {
    const SnagwireConfig* const config = SnagwireConfig::Load();
    if (!config || !config->Works()) return;
    Log::Info("[Snagwire.SnagwireClient] Reports go to " + config->HttpBaseUrl());
    SnagwireRuntime::receiver = &Take;
    SnagwireRuntime::linked = [](std::string id, Snagwire::Properties info) {
        TellWhoPlaysTogether(std::move(id), std::move(info)).Forget();
    };
    SnagwireManagedUploadQueue::giveBack = [](std::string text) { SupportDraft::At("bug")->Append(text); };
    SnagwireRuntime::started = true;
    Snagwire::RequestHelp = &SnagwireRequestHelpPicker::Open;
    Snagwire::RequestFeature = [] { SnagwireInboxBoard::Open(SnagwireInboxBoard::Wishes); };
    client = std::make_unique<SnagwireClient>();
    SnagwireDebugWidget::Show();
    Lifecycle::Unloading
        .Add([] {
            SupportTalk::EndAll();
            client.reset();
        })
        .Forget();
}
static const StartupHook hook{Startup::AfterFirstScene, &AutoInitialize};

SnagwireClient* SnagwireClient::Instance() { return client.get(); }

SnagwireClient::SnagwireClient()
    : queue_(SnagwireManagedUploadQueue::Run()),
      chat_(SnagwirePoller::Run()),
      config_(GameConfig::Run()),
      tick_(Loop::Add(Turns::kTesters, [this] { OnUpdateTick(); })),
      lowMemory_(Lifecycle::LowMemory.Add(&SnagwireMemoryGovernor::OnLowMemory)) {
    if (!RoleState::IsTester()) return;
    screens_.emplace();
    filming_ = SnagwireVideoRing::Run(SnagwireCrashFile::FilmFile());
}

SnagwireClient::~SnagwireClient() { SnagwireRuntime::started = false; }

void SnagwireClient::OnUpdateTick() {
    crashes_.Tick();
    exceptions_.Tick();
    tags_.Tick();
    if (screens_) screens_->Tick();
    SnagwireMemoryGovernor::Tick();
}

}  // namespace game
