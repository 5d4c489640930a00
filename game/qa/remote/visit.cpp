// For tours that somebody looks into meanwhile:
//     receive testers 300                   waits until a tester has looked in and left, at most for so many real seconds:
//                                           a game without a window plays hours meanwhile
//     GET  /leave                           whether the tour has come that far
//     POST /leave                           with a text: why the tour has failed
#include <chrono>

#include "engine/core/task.h"
#include "engine/core/tour.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

bool receives = false;
std::optional<std::string> farewell;

Task<> Receive(std::vector<std::string> words) {
    using Clock = std::chrono::steady_clock;
    farewell.reset();
    receives = true;
    const auto latest = Clock::now() + std::chrono::seconds(words.empty() ? 300 : std::stoi(words[0]));
    for (; !farewell; co_await NextFrame())
        if (Clock::now() > latest) throw Error("Nobody came, or somebody forgot to leave");
    receives = false;
    if (!farewell->empty()) throw Error(*farewell);
}

Json IsReceived(const RemoteRequest&) { return Json::Map{{"received", receives}}; }

Json Leave(const RemoteRequest& request) {
    farewell = request.body;
    return Json::Map{{"ok", true}};
}

const TourStep receive{"receive testers", &Receive};
const RemoteRoute received{"GET /leave", &IsReceived}, leave{"POST /leave", &Leave};

}  // namespace
}  // namespace game
