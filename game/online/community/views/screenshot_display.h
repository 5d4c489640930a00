#pragma once

#include <optional>

#include "game/online/community/views/common.h"

namespace VYRGames::CommunityContent {

// The preview of whatever its binding holds. It loads only while it can be seen, and all of them together four at a time.
// The former picture stays until the next has come.
class ScreenshotDisplay final : public engine::Behaviour {
public:
    engine::Ref<DataBinding<>> m_source;
    engine::Ref<canvas::RawImage> m_image;
    bool m_prioritizeLoading = false;
    engine::WiredEvent<> m_onLoading, m_onLoaded, m_onLoadFailed;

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

    State m_state = State::Idle;
    bool m_culled = false;
    engine::CancelSource m_cancelSrc;
    IPreviewImageSource::Image m_handle;
};

}  // namespace VYRGames::CommunityContent
