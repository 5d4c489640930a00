#include "game/framework/ui/main_thread.h"

#include <string>

#include "engine/core/log.h"
#include "engine/core/threads.h"

using namespace engine;

namespace game {

void OnMainThread(const Object& object, std::string_view operation, std::function<void()> call) {
    auto whileAlive = [known = ObjectRef(&object), call = std::move(call)] {
        if (known.Alive()) call();
    };
    if (Main::Here()) return whileAlive();
    Log::Info(std::string(operation) + " returning to main thread before proceeding");
    Main::Post(std::move(whileAlive));
}

}  // namespace game
