// Lets tours practise tricks with keys. Needs a freestyle run.
//     stunt "BACK FLIP" at=18,-47 turn=90 run=40 speed=60 keys=W1.2,S0.4     until it scores; stuntman.h says what the words mean
//     watch stunts flips.png     the open replay of that run. Leaves a picture of each in the moment that it scored
#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "engine/app/tour_player.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/scene/find.h"
#include "game/qa/driving/stuntman.h"
#include "game/qa/levels/contact_sheet.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/playback/replay_player.h"
#include "game/replay/recorder/replay_recorder.h"

using namespace engine;

namespace game {
namespace {

constexpr int kTries = 80;

std::vector<std::string> practised;  // static: a program only plays one tour

// The first try is the one that is known to work. Later ones are a little faster or slower, as after a change to trucks. Tricks
// that were landed on the way to others need none.
Task<> Land(std::vector<std::string> words) {
    static std::set<std::string> landed;
    if (words.size() < 2) throw ArgumentError("Say a trick and how to do it");
    const std::string wanted = words[0];
    const Stunt stunt = Stunt::Read({words.begin() + 1, words.end()});
    practised.push_back(wanted);
    for (int tries = 0; !landed.contains(wanted); tries++) {
        if (tries == kTries) throw Error(wanted + " is not landed");
        Stunt again = stunt;
        again.speed += float(tries % 2 ? (tries + 1) / 2 : -tries / 2);
        co_await TourStep::Find("leave seconds")->run({"90"});  // else the run could end on the way
        const StuntOutcome outcome = co_await Perform(again);
        landed.insert(outcome.tricks.begin(), outcome.tricks.end());
        Log::Info(fmt::format("{}, try {}: {}; {}", wanted, tries + 1, fmt::join(outcome.tricks, ", "),
                              outcome.stands ? "stands" : "lies"));
    }
}

Task<> Watch(std::vector<std::string> words) {
    const Ref<ReplayPlayer> player = Find::First<ReplayPlayer>();
    const Ref<ReplayCamera> director = Find::First<ReplayCamera>();
    if (words.size() != 1 || !player || !director) throw ArgumentError("Open a replay, and say a file");
    const ReplayRecording& recording = player->Recording();
    ContactSheet sheet(int(practised.size()), director->Camera()->Aspect());
    director->EnterOrbit();
    director->Zoom(100), director->Zoom(-125);  // zooms in as far as it goes, and then back to 9 m
    for (const std::string& name : practised) {
        const auto scored = std::ranges::find_if(recording.events, [&](const ReplayEvent& event) {
            return event.type == ReplayEventType::Trick && event.text == ReplayRecorder::TrickId(name);
        });
        if (scored == recording.events.end()) throw Error(name + " is not in the replay");
        const float at = recording.tickTimes[std::size_t(scored->tick)];
        player->SetTime(at - 1), player->playing = true;
        while (player->playing && player->CurrentTime() < at) co_await NextFrame();
        sheet.Add(co_await Graphics::Capture(sheet.PictureHeight()));
        Log::Info(fmt::format("{:5.1f} s: {}", at, name));
    }
    Files::Replace(BesidePictures(words[0]), WritePng(sheet.Page()));
}

const TourStep land{"stunt", &Land}, watch{"watch stunts", &Watch};

}  // namespace
}  // namespace game
