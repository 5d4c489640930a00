#include "game/online/generation/result_wait.h"

#include <algorithm>

#include "engine/app/application.h"
#include "engine/net/web.h"
#include "game/framework/platform/foreground.h"
#include "game/framework/rendering/ktx2_texture.h"

using namespace engine;

namespace game {
namespace {

// For the whole wait, and for one request. All times here are in real seconds.
constexpr double kInAll = 300, kOneRequest = 125;
constexpr double kAfterFailure = 2;
constexpr double kLeastBetween = 1;  // the least time between two requests, for a server that answers at once
constexpr int kFailuresUntilOffline = 3;

class InBackground {
public:
    InBackground() { Application::Stored().runInBackground = true; }
    InBackground(const InBackground&) = delete;
    ~InBackground() { Application::Stored().runInBackground = before_; }

private:
    bool before_ = Application::Stored().runInBackground;
};

}  // namespace

Task<MadePicture> WaitForPicture(std::string url, Cancel cancel) {
    using enum MadePicture::End;
    const InBackground during;
    double begin = Time::Real();
    int resumed = GpuForegroundGate::ResumeCount(), failures = 0;
    for (int attempt = 1;; attempt++) {
        if (Time::Real() - begin >= kInAll) co_return {.end = OutOfTime, .attempts = attempt};
        if (cancel.Requested()) break;
        const double sent = Time::Real();
        const CancelSource either({cancel, GpuForegroundGate::ForegroundResumed()}, kOneRequest);
        WebReply reply = co_await Web::Send({.url = url, .foreign = true}, either.Token());
        if (cancel.Requested()) break;
        const int resumedBefore = std::exchange(resumed, GpuForegroundGate::ResumeCount());
        if (resumedBefore != resumed) begin = Time::Real(), failures = 0;

        if (reply.status == 422) co_return {.end = Refused, .reason = std::string(AsText(reply.body)), .attempts = attempt};
        if (reply.end == WebEnd::Ok && Ktx2Texture::IsLikelyKtx2(reply.body))
            co_return {.ktx2 = std::move(reply.body), .attempts = attempt};
        const bool isUnreachable = reply.end == WebEnd::NoAnswer;
        failures = isUnreachable && Application::IsFocused() ? failures + 1 : 0;
        if (failures == kFailuresUntilOffline) co_return {.end = Offline, .attempts = attempt};
        if (reply.end == WebEnd::Cancelled) continue;
        const double pause = isUnreachable ? kAfterFailure : kLeastBetween - (Time::Real() - sent);
        if (pause > 0) co_await Quiet(RealSeconds(pause, cancel));
    }
    co_return {.end = Cancelled};
}

}  // namespace game
