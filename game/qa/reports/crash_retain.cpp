#include "game/qa/reports/crash_retain.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <memory>

#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "engine/render/graphics.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

constexpr int kLongSide = 540;   // pixels
constexpr double kEvery = 0.25;  // seconds
constexpr uint32_t kComplete = 0x50494321;

// Two places that are written in turn: while one is being written, the other is whole.
struct Kept {
    struct Place {
        std::atomic<uint32_t> state;  // kComplete when the picture is whole
        uint32_t number;              // the place with the higher number is newer
        int32_t width, height;
        std::byte pixels[std::size_t(kLongSide) * kLongSide * 4];
    };
    Place places[2];
};

// Memory that is stored in the file by itself; nullptr if the disk is full.
std::shared_ptr<Kept> Map(const Path& path) {
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0) return nullptr;
    // Space is reserved now: if the disk were full later, writing to this memory would end the game.
    void* const memory = posix_fallocate(file, 0, sizeof(Kept)) == 0
                             ? mmap(nullptr, sizeof(Kept), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                             : MAP_FAILED;
    close(file);
    if (memory == MAP_FAILED) return nullptr;
    return {static_cast<Kept*>(memory), [](Kept* kept) { munmap(kept, sizeof(Kept)); }};
}

void Write(Kept::Place& place, const Image& image, uint32_t number) {
    place.state = 0;
    place.number = number;
    place.width = image.width, place.height = image.height;
    std::ranges::copy(image.bytes, place.pixels);
    place.state = kComplete;
}

Task<> Look(std::shared_ptr<Kept> kept) {
    for (uint32_t number = 1;; co_await RealSeconds(kEvery)) {
        const int width = Graphics::Picture().Width(), height = Graphics::Picture().Height(),
                  longer = std::max(width, height);
        if (SnagwireMemoryGovernor::IsCritical() || std::min(width, height) < 2) continue;
        try {
            const Image image = co_await Graphics::Capture(std::max(height * std::min(kLongSide, longer) / longer, 2));
            Kept::Place& place = kept->places[number % 2];
            if (!image.bytes.empty() && image.bytes.size() <= sizeof place.pixels) Write(place, image, number++);
        } catch (const Error&) {  // the window's size has just changed, so there is no picture this time
        }
    }
}

}  // namespace

SnagwireCrashRetain::SnagwireCrashRetain(Path file) {
    std::error_code failure;
    std::filesystem::remove(file, failure);  // left from a run that ended well
    if (auto kept = Map(file)) looking_ = Look(std::move(kept));
}

std::optional<Image> SnagwireCrashRetain::Read(const Path& file) {
    const std::optional<Bytes> bytes = Files::Read(file);
    if (!bytes || bytes->size() != sizeof(Kept)) return {};
    const auto& kept = *reinterpret_cast<const Kept*>(bytes->data());
    const Kept::Place* newest = nullptr;
    for (const Kept::Place& place : kept.places) {
        const bool fits = place.width > 0 && place.height > 0 && place.width <= kLongSide && place.height <= kLongSide;
        if (place.state == kComplete && fits && (!newest || place.number > newest->number)) newest = &place;
    }
    if (!newest) return {};
    const auto* const pixels = newest->pixels;
    return Image{newest->width, newest->height, Format::Colour,
                 Bytes(pixels, pixels + std::size_t(newest->width) * std::size_t(newest->height) * 4)};
}

}  // namespace game
