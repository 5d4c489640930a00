// Steps of tours for the sound of the show.
#include <algorithm>

#include "engine/audio/source.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/driving/audio/truck_engine.h"
#include "game/driving/hud/crowd.h"
#include "game/shell/jukebox.h"

using namespace engine;

namespace game {
namespace {

bool IsHeard(const AudioSource* source) { return source && source->IsPlaying() && source->volume > 0; }

// expect music: waits for it, but not for ever
Task<> ExpectMusic(std::vector<std::string>) {
    const auto plays = [] { return Jukebox::Instance() && IsHeard(Jukebox::Instance()->Get<AudioSource>()); };
    for (const double latest = Time::Real() + 10; !plays(); co_await NextFrame())
        if (Time::Real() > latest) throw Error("No music is heard");
}

// cheer: the crowd, which has murmured so far, gets up
Task<> Cheer(std::vector<std::string>) {
    const Crowd* const crowd = Crowd::Instance();
    if (!crowd || !IsHeard(crowd->Get<AudioSource>())) throw Error("No crowd murmurs");
    Crowd::Applause(Crowd::CrowdExcitement::High, 6);
    if (!IsHeard(crowd->crowd.at(0).Get())) throw Error("The crowd does not cheer");
    co_return;
}

// expect engines 2: so many trucks are heard here, near or far, one's own included
Task<> ExpectEngines(std::vector<std::string> words) {
    const auto count = [] { return std::ranges::count_if(Find::All<TruckEngine>(), &TruckEngine::Sounds); };
    const auto wanted = std::stoi(words.at(0));
    for (const double latest = Time::Real() + 10; count() != wanted; co_await NextFrame())
        if (Time::Real() > latest) throw Error(std::to_string(count()) + " engines are heard");
}

const TourStep engines{"expect engines", &ExpectEngines};
const TourStep music{"expect music", &ExpectMusic}, cheer{"cheer", &Cheer};

}  // namespace
}  // namespace game
