#include "game/framework/rendering/ktx2_texture.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <memory>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "engine/render/upload.h"
#include "game/framework/util/budgets.h"

using namespace engine;

namespace game::Ktx2Texture {
namespace {

using Picture = std::vector<Image>;  // the picture and its smaller mipmap levels

Gate& OneAtATime() {
    static Gate gate(1);
    return gate;
}

const char* Explain(Ktx2Error error) {
    static constexpr std::array kTexts{"it is no KTX2 file", "it is damaged", "it is too large",
                                       "its format is not supported"};
    return kTexts.at(std::size_t(error));
}

// Takes long, so it runs on a worker.
Picture Decode(const Bytes& file, const std::string& name, unsigned first, bool mipChain) {
    const auto ktx2 = Ktx2::Open(file, Budgets::kPicture);
    if (!ktx2) throw Error(Explain(ktx2.error()));
    if (ktx2->UpsideDown()) Log::Warning(fmt::format("[Ktx2] {} is stored upside down", name));
    const int last = ktx2->Levels() - 1, begin = int(std::min(first, unsigned(last)));
    Picture levels;
    for (int level = begin; level <= (mipChain ? last : begin); level++) levels.push_back(ktx2->Read(level));
    return levels;
}

Task<Ref<Texture>> Load(Task<std::optional<Bytes>> file, std::string name, Cancel cancel, unsigned mipLevel, bool mipChain) {
    try {
        if (cancel.Requested()) co_return nullptr;
        const Gate::Place place = co_await OneAtATime().Enter(cancel);
        std::optional<Bytes> bytes = co_await std::move(file);
        if (cancel.Requested() || !bytes || bytes->size() < 12) co_return nullptr;
        const auto decode = [kept = std::make_shared<const Bytes>(*std::move(bytes)), name, mipLevel, mipChain] {
            return Decode(*kept, name, mipLevel, mipChain);
        };
        const Picture levels = co_await Workers::Run(decode);
        if (cancel.Requested()) co_return nullptr;
        Texture& texture = Texture::Create(std::move(name), levels);
        texture.SetAnisotropy(8);
        if (mipChain) texture.SetSmoothing(Smooth::Levels);
        UploadOnly(texture, decode);
        co_return &texture;
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        Log::Warning(fmt::format("[Ktx2] decode failed for {}: {}", name, error.what()));
    }
    co_return nullptr;
}

Task<std::optional<Bytes>> Given(Bytes bytes) { co_return bytes; }
Task<std::optional<Bytes>> ReadEntry(CacheEntry entry) { co_return co_await entry.ReadBytesAsync(); }

}  // namespace

Task<Ref<Texture>> LoadAsync(Bytes ktx2, std::string name, Cancel cancel, unsigned mipLevel, bool mipChain) {
    return Load(Given(std::move(ktx2)), std::move(name), std::move(cancel), mipLevel, mipChain);
}
Task<Ref<Texture>> LoadAsync(CacheEntry entry, std::string name, Cancel cancel, unsigned mipLevel, bool mipChain) {
    return Load(ReadEntry(std::move(entry)), std::move(name), std::move(cancel), mipLevel, mipChain);
}

bool IsLikelyKtx2(Span bytes) { return AsText(bytes).starts_with("\xABKTX"); }

}  // namespace game::Ktx2Texture
