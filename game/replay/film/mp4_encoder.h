#pragma once

#include <array>
#include <deque>
#include <memory>

#include "engine/app/movie_writer.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "game/framework/core/response.h"

namespace game {

// Makes an MP4 film of drawn pictures. The graphics card converts each picture for the encoder, and up to three are on their
// way there while the next is drawn. The first failure ends the film, and every later call repeats it.
class ReplayMp4Encoder {
public:
    struct Settings {
        engine::Path path;  // its folder is created if it is missing
        int width = 0, height = 0, fps = 0, videoBitrate = 0;
        int audioSampleRate = 0, audioChannels = 0, audioBitrate = 0;  // no channels: a silent film
        bool alpha = false;
        engine::Colour background = {0, 0, 0, 0};  // the colour behind transparent parts
    };
    using Made = std::shared_ptr<ReplayMp4Encoder>;

    static bool IsSupported();
    static constexpr bool SupportsAlpha = false;
    static constexpr int TargetHeight(int height) { return height * 3 / 2; }

    static Response<Made> Begin(const Settings&);
    ~ReplayMp4Encoder();  // a film that is not finished leaves no file

    Response<> AppendFrame(const engine::Texture* source);
    Response<> AppendAudio(std::span<const float> interleaved);
    Response<> Finish();

private:
    struct PendingFrame {
        engine::Readback request;
        int64_t index;
    };

    explicit ReplayMp4Encoder(const Settings&);
    static Response<> Validate(const Settings&);
    Response<> CheckWritable() const;
    Response<> EncodeCompletedFrames(std::size_t framesToAwait);
    Response<> Abort(std::string why);
    void ReleaseGpu();

    const Settings settings_;
    engine::MovieWriter writer_;
    engine::Ref<engine::RenderTexture> target_;
    engine::Ref<engine::Material> material_;
    std::array<engine::Bytes, 3> readbackSlots_;
    std::deque<PendingFrame> pending_;
    int64_t framesSubmitted_ = 0;
    Response<> failure_ = Response<>::Successful();
    bool finished_ = false;
};

}  // namespace game
