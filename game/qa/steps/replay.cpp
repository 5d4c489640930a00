// For whoever works on the director: a broadcast, watched from start to end.
#include <fmt/format.h>

#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/core/wait.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/value.h"
#include "game/qa/levels/contact_sheet.h"
#include "game/replay/director/filming/framing_checks.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/playback/replay_player.h"

using namespace engine;

namespace game {
namespace {

constexpr float kLeastSeen = 0.9f;

// Nothing: this shot is not about a truck.
std::optional<bool> SeesItsTruck(const ReplayPlayer& player, const ReplayCamera& director) {
    const ReplayCameraRegion* shot = player.Edit().CameraRegionAt(player.CurrentTime());
    if (!shot || !directing::JudgedOnFraming(shot->shot)) return {};
    const Transform& eye = director.Camera()->GetTransform();
    const auto framing = MeasureFraming(director.Set(), shot->truck, player.CurrentTime(),
                                        {eye.Position(), eye.Rotation(), director.Camera()->FieldOfView()});
    return framing.inView >= 0.9f && framing.occluded <= 1;
}

// watch broadcast FILE PICTURES: plays the open replay at twice its speed, and leaves a sheet of so many pictures. Fails if it loses its truck
Task<> Watch(std::vector<std::string> words) {
    const Ref<ReplayPlayer> player = Find::First<ReplayPlayer>();
    const Ref<ReplayCamera> director = Find::First<ReplayCamera>();
    if (words.size() != 2 || !player || !director)
        throw ArgumentError("Open a replay, and say a file and a number of pictures");
    for (const ReplayCameraRegion& shot : player->Edit().cameraRegions)
        Log::Info(
            fmt::format("{:5.1f} to {:5.1f}: {} of truck {}", shot.start, shot.end, Value(shot.shot).Text(), shot.truck));

    const int pictures = std::stoi(words[1]);
    ContactSheet sheet(pictures, director->Camera()->Aspect());
    int taken = 0, frames = 0, seen = 0;
    player->SetTime(player->StartTime()), player->playing = true, player->speed = 2;
    while (player->playing) {
        if (taken < pictures && player->Since(player->StartTime()) >= player->Length() * (taken + 0.5f) / pictures)
            sheet.Add(co_await Graphics::Capture(sheet.PictureHeight())), taken++;
        else co_await NextFrame();
        if (const auto sees = SeesItsTruck(*player, *director)) frames++, seen += *sees;
    }
    Files::Replace(words[0], WritePng(sheet.Page()));
    const std::string verdict = fmt::format("The truck was seen in {} of {} frames", seen, frames);
    if (frames == 0 || seen < kLeastSeen * frames) throw Error(verdict);
    Log::Info(verdict);
}

const TourStep watch{"watch broadcast", &Watch};

}  // namespace
}  // namespace game
