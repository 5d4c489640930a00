#include "game/qa/remote/console_service.h"

#include <cmath>
#include <memory>

#include "engine/core/date_time.h"
#include "engine/core/lifecycle.h"
#include "game/framework/qa/tester_role.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {

static constexpr std::size_t kMostLines = 10'000, kMostBytes = 4 << 20, kLongestStack = 4096;

ConsoleService::ConsoleService()
    : listening_(Log::Listen(ListenOn::AnyThread, [this](const LogEntry& entry) {
          const std::lock_guard lock(mutex_);
          lines_.push_back({nextId_++, DateTime::Now().UnixSeconds(), entry.kind, entry.message,
                            entry.kind == LogKind::Exception ? entry.stack.Text().substr(0, kLongestStack) : ""});
          bytes_ += lines_.back().message.size() + lines_.back().stack.size();
          while (lines_.size() > 1 && (lines_.size() > kMostLines || bytes_ > kMostBytes)) {
              bytes_ -= lines_.front().message.size() + lines_.front().stack.size();
              lines_.pop_front();
          }
      })) {}

Json ConsoleService::GetLogs(int sinceId) const {
    static constexpr const char* kKinds[] = {"Error", "Assert", "Warning", "Log", "Exception"};
    const std::lock_guard lock(mutex_);
    Json::List all;
    for (const Line& line : lines_) {
        if (line.id <= sinceId) continue;
        Json::Map entry{{"recid", line.id},
                        {"second", std::round(line.time * 1000) / 1000},
                        {"type", kKinds[int(line.kind)]},
                        {"message", line.message},
                        {"stacktrace", line.stack}};
        if (line.kind != LogKind::Info)  // colours for the row in the testers' table
            entry.Set("w2ui", Json::Map{{"style", line.kind == LogKind::Warning ? "background-color: #ffcc00; color: #000"
                                                                                : "background-color: #ff6666"}});
        all.push_back(std::move(entry));
    }
    return all;
}

static std::unique_ptr<ConsoleService> console;

static const StartupHook hook{Startup::Earliest, [] {
                                  if (!RoleState::IsInternal()) return;
                                  console = std::make_unique<ConsoleService>();
                                  Lifecycle::Unloading.Add([] { console.reset(); }).Forget();
                              }};

// GET /log?logId=120: all entries after number 120
static const RemoteRoute log{"GET /log", [](const RemoteRequest& request) -> Json {
                                 return console ? console->GetLogs(request.Int("logId")) : Json(Json::List());
                             }};

}  // namespace game
