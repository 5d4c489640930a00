#pragma once

#include <optional>

#include "game/online/community/views/common.h"

namespace game {

// The preview of whatever its binding holds. It loads only while it can be seen, and all of them together four at a time.
// The former picture stays until the next has come.
class ScreenshotDisplay final : public engine::Behaviour {
public:
    engine::Ref<DataBinding<>> source;
    engine::Ref<canvas::RawImage> image;
    bool prioritizeLoading = false;
    engine::WiredEvent<> onLoading, onLoaded, onLoadFailed;

    void OnAwake() override;
    void OnStart() override;
    void OnEnable() override;
    void OnDestroy() override;
    static void Describe(engine::Type<ScreenshotDisplay>&);

private:
    enum class State { Idle, Loading, Loaded };

    void OnValueChanged(engine::Value);
    void OnCullStateChanged(bool culled);
    void FollowVisibility();
    engine::Task<> LoadNextFrame();
    engine::Task<> Load();
    engine::Task<> FetchAndShow(engine::Cancel);
    void CancelLoad();

    State state_ = State::Idle;
    bool culled_ = false;
    engine::CancelSource cancelSrc_;
    IPreviewImageSource::Image handle_;
};

}  // namespace game
