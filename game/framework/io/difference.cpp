#include "game/framework/io/difference.h"

#include <zstd.h>

#include <memory>
#include <new>

using namespace engine;

namespace game {

// kWindow: the size of the window as a power of 2. It must hold the old bytes and the new ones
static constexpr int kLevel = 3, kWindow = 23;

Bytes PackDifference(Span bytes, Span before) {
    const std::unique_ptr<ZSTD_CCtx, std::size_t (*)(ZSTD_CCtx*)> packer(ZSTD_createCCtx(), &ZSTD_freeCCtx);
    if (!packer) throw std::bad_alloc();
    ZSTD_CCtx_setParameter(packer.get(), ZSTD_c_compressionLevel, kLevel);
    ZSTD_CCtx_setParameter(packer.get(), ZSTD_c_windowLog, kWindow);
    ZSTD_CCtx_refPrefix(packer.get(), before.data(), before.size());
    Bytes packed(ZSTD_compressBound(bytes.size()));
    const std::size_t size = ZSTD_compress2(packer.get(), packed.data(), packed.size(), bytes.data(), bytes.size());
    if (ZSTD_isError(size)) throw std::bad_alloc();  // the only thing that can go wrong here
    packed.resize(size);
    packed.shrink_to_fit();
    return packed;
}

bool UnpackDifference(Span packed, Span before, std::span<std::byte> into) {
    thread_local const std::unique_ptr<ZSTD_DCtx, std::size_t (*)(ZSTD_DCtx*)> unpacker(ZSTD_createDCtx(), &ZSTD_freeDCtx);
    if (!unpacker) throw std::bad_alloc();
    ZSTD_DCtx_reset(unpacker.get(), ZSTD_reset_session_only);  // the last unpacking may have ended early
    ZSTD_DCtx_refPrefix(unpacker.get(), before.data(), before.size());
    return ZSTD_decompressDCtx(unpacker.get(), into.data(), into.size(), packed.data(), packed.size()) == into.size();
}

}  // namespace game
