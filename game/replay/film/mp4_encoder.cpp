#include "game/replay/film/mp4_encoder.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"

using namespace engine;

namespace game {

bool ReplayMp4Encoder::IsSupported() { return MovieWriter::Supported() && RenderTexture::Supports(Format::R8); }

Response<> ReplayMp4Encoder::Validate(const Settings& s) {
    const auto wrong = [](std::string why) { return Response<>(ArgumentError(why, "settings")); };
    if (!IsSupported()) return Error("Replay MP4 export is not supported on this device.");
    if (s.path.empty()) return wrong("Settings.Path is empty.");
    if (s.width < 1 || s.height < 1 || s.width % 2 || s.height % 2)
        return wrong(fmt::format("Frame size {}x{} must be positive and even.", s.width, s.height));
    if (s.fps < 1 || s.videoBitrate < 1)
        return wrong(fmt::format("Fps ({}) and VideoBitrate ({}) must be positive.", s.fps, s.videoBitrate));
    if (s.audioChannels < 0 || s.audioChannels > 2)
        return wrong(fmt::format("AudioChannels must be 0, 1 or 2 (got {}).", s.audioChannels));
    if (s.audioChannels > 0 && (s.audioSampleRate < 1 || s.audioBitrate < 1))
        return wrong(
            fmt::format("AudioSampleRate ({}) and AudioBitrate ({}) must be positive.", s.audioSampleRate, s.audioBitrate));
    if (s.alpha) return Error("This device cannot encode video with an alpha channel.");
    return Response<>::Successful();
}

Response<ReplayMp4Encoder::Made> ReplayMp4Encoder::Begin(const Settings& settings) try {
    if (const Response<> valid = Validate(settings); !valid.Success()) return valid;
    std::filesystem::create_directories(settings.path.parent_path());
    std::filesystem::remove(settings.path);
    const Made encoder(new ReplayMp4Encoder(settings));
    const MovieLook look{.width = settings.width,
                         .height = settings.height,
                         .rate = settings.fps,
                         .bitRate = settings.videoBitrate,
                         .soundRate = settings.audioSampleRate,
                         .soundChannels = settings.audioChannels,
                         .soundBitRate = settings.audioBitrate};
    if (!encoder->writer_.Begin(settings.path, look)) return Error(encoder->writer_.LastError());
    return encoder;
} catch (const std::exception&) {
    return std::current_exception();
}

ReplayMp4Encoder::ReplayMp4Encoder(const Settings& settings)
    : settings_(settings),
      target_(&RenderTexture::Create(
          "ReplayMp4Encode", {.width = settings.width, .height = TargetHeight(settings.height), .format = Format::R8})),
      material_(&Material::Create(*Assets::Load<Shader>("Shaders/Replay/ReplayEncode"))) {
    target_->SetSmoothing(Smooth::None);
    const Colour& below = settings.background;
    material_->Set(Property("_OutputSize"), Vec4{float(settings.width), float(settings.height)});
    material_->Set(Property("_Background"), Vec4{below.r, below.g, below.b, below.a});
    for (Bytes& slot : readbackSlots_) slot.resize(std::size_t(settings.width) * TargetHeight(settings.height));
}

ReplayMp4Encoder::~ReplayMp4Encoder() { ReleaseGpu(); }

void ReplayMp4Encoder::ReleaseGpu() {
    for (PendingFrame& frame : pending_) frame.request.Wait();  // the graphics card still writes into these buffers
    pending_.clear();
    Destroy(target_.Get());
    Destroy(material_.Get());
}

Response<> ReplayMp4Encoder::CheckWritable() const {
    if (finished_) return InvalidOperation("The encoder has already finished.");
    return failure_;
}

Response<> ReplayMp4Encoder::Abort(std::string why) {
    writer_.Cancel();
    return failure_ = InvalidOperation(std::move(why));
}

Response<> ReplayMp4Encoder::AppendFrame(const Texture* source) {
    if (const Response<> open = CheckWritable(); !open.Success()) return open;
    if (!source) return ArgumentError("There is no picture.", "source");
    if (const Response<> done = EncodeCompletedFrames(pending_.size() >= readbackSlots_.size()); !done.Success())
        return done;
    Graphics::Copy(*source, target_.Get(), material_.Get());
    const int64_t index = framesSubmitted_++;
    pending_.push_back({Graphics::ReadLater(*target_, Format::R8, readbackSlots_[index % readbackSlots_.size()]), index});
    return Response<>::Successful();
}

// Encodes the frames in their order, each as soon as the graphics card has finished it.
Response<> ReplayMp4Encoder::EncodeCompletedFrames(std::size_t framesToAwait) {
    for (; !pending_.empty(); pending_.pop_front()) {
        PendingFrame& frame = pending_.front();
        if (!frame.request.Done()) {
            if (framesToAwait < 1) break;
            frame.request.Wait();
        }
        if (frame.request.Failed()) return Abort(fmt::format("GPU readback of frame {} failed.", frame.index));
        if (!writer_.AppendFrame(readbackSlots_[frame.index % readbackSlots_.size()],
                                 frame.index * 1'000'000 / settings_.fps))
            return Abort(writer_.LastError());
        if (framesToAwait > 0) framesToAwait--;
    }
    return Response<>::Successful();
}

Response<> ReplayMp4Encoder::AppendAudio(std::span<const float> interleaved) {
    if (const Response<> open = CheckWritable(); !open.Success()) return open;
    const int channels = settings_.audioChannels;
    if (channels == 0) return InvalidOperation("The encoder was started without an audio track.");
    if (interleaved.size() % std::size_t(channels))
        return ArgumentError(
            fmt::format("Audio buffer length {} is not a multiple of {} channels.", interleaved.size(), channels),
            "interleaved");
    return interleaved.empty() || writer_.AppendAudio(interleaved) ? Response<>::Successful() : Abort(writer_.LastError());
}

Response<> ReplayMp4Encoder::Finish() {
    if (const Response<> open = CheckWritable(); !open.Success()) return open;
    if (const Response<> done = EncodeCompletedFrames(pending_.size()); !done.Success()) return done;
    if (!writer_.Finish()) return Abort(writer_.LastError());
    finished_ = true;
    ReleaseGpu();
    return Response<>::Successful();
}

}  // namespace game
