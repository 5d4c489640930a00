// For tours that somebody looks into meanwhile:
//     receive testers 300                   the tour goes on when one of them has left, within so many seconds
//     GET  /leave                           whether the tour has come that far
//     POST /leave                           with a text: why the tour has failed
#include "engine/core/task.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "game/qa/remote/remote_route.h"

using namespace engine;

namespace game {
namespace {

bool receives = false;
std::optional<std::string> farewell;

Task<> Receive(std::vector<std::string> words) {
    farewell.reset();
    receives = true;
    const double latest = Time::Real() + (words.empty() ? 300 : std::stod(words[0]));
    for (; !farewell; co_await NextFrame())
        if (Time::Real() > latest) throw Error("Nobody came, or somebody forgot to leave");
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
