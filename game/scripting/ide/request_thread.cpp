#include "game/scripting/ide/request_thread.h"

#include <atomic>
#include <thread>

#include "engine/core/frame_work.h"
#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/net/running.h"

namespace game {

void BeginRequestThread(std::function<void()> work, std::function<void()> stop) {
    const auto ended = std::make_shared<std::atomic<bool>>(false);
    auto running = std::make_unique<engine::Running>([ended, stop = std::move(stop)] {
        stop();
        engine::detail::RunPostedUntil([&] { return ended->load(); });
    });
    std::thread([ended, work = std::move(work), running = std::move(running)]() mutable {
        try {
            work();
        } catch (...) {
            engine::Log::Exception(std::current_exception());
        }
        work = nullptr;
        running.reset();
        *ended = true;
        engine::Main::Post([] {});  // wakes the main thread, where somebody may wait for the end
    }).detach();
}

}  // namespace game
