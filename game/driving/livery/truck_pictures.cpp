#include "game/driving/livery/truck_pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/random.h"
#include "engine/core/threads.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/light.h"
#include "engine/render/render_texture.h"
#include "engine/render/renderer.h"
#include "engine/scene/layers.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/driving/livery/truck_dress.h"
#include "game/framework/platform/foreground.h"

using namespace engine;

namespace game::ZOZizizaClient {
namespace {

constexpr float kFieldOfView = 40;
constexpr Vec3 kIconView{8, 162, 0};  // how the camera looks at a truck that looks along z
constexpr float kDistanceOfNothing = 9;
constexpr int kLargestReference = 1024, kSmallestReference = 256;  // pixels a side
constexpr std::size_t kReferenceBytes = 512 << 10;                 // the largest file that the backend takes

// While it lives, the truck and all below it are on the layer that only its camera sees.
class OnCaptureLayer {
public:
    explicit OnCaptureLayer(const SceneObject& truck) {
        for (Transform* part : truck.GetAll<Transform>(Where::Below, Inactive::Include)) {
            former_.emplace_back(&part->GetObject(), part->GetObject().Layer());
            part->GetObject().SetLayer(engine::Layers::Index("Studio"));
        }
    }
    OnCaptureLayer(const OnCaptureLayer&) = delete;
    ~OnCaptureLayer() {
        for (const auto& [object, layer] : former_)
            if (object) object->SetLayer(layer);
    }

private:
    std::vector<std::pair<Ref<SceneObject>, int>> former_;
};

// Draws a part of a texture into a picture of this size.
Image CopyOf(const Texture& source, Size size, Vec2 scale = {1, 1}, Vec2 offset = {}) {
    const Temporary copy({size.width, size.height});
    Graphics::Copy(source, &*copy, nullptr, 0, scale, offset);
    const DrawInto into(&*copy);
    return Graphics::Read({0, 0, size.width, size.height});
}

// A camera for one picture.
class Eye {
public:
    Eye(const char* name, Quat rotation, float fieldOfView, Colour background)
        : camera(SceneObject::Create(name).Add<Camera>()) {
        camera.SetEnabled(false);
        camera.GetTransform().SetRotation(rotation);
        camera.SetFieldOfView(fieldOfView);
        camera.SetMask(engine::Layers::Mask({"Studio"}));
        camera.SetClearing(ClearWith::Colour);
        camera.SetBackground(background);
        camera.SetNear(0.1f);
    }
    Eye(const Eye&) = delete;
    ~Eye() { Destroy(&camera.GetObject()); }

    // Moves the camera back until all renderers fit. `room`: 1 is without any margin.
    void Frame(const List<Renderer*>& renderers, Vec3 otherwise, float aspect, float room, float distanceMul) {
        std::optional<Bounds> all;
        const auto isSeen = [](const Renderer* r) { return Length(r->WorldBounds().half) > 0; };
        for (const Renderer* renderer : renderers) {
            if (!isSeen(renderer)) continue;
            if (all) all->Include(renderer->WorldBounds());
            else all = renderer->WorldBounds();
        }
        Transform& place = camera.GetTransform();
        Vec3 centre = otherwise;
        float distance = kDistanceOfNothing;
        if (all) {
            Vec2 least{kInfinity, kInfinity}, most{-kInfinity, -kInfinity};
            for (const Renderer* renderer : renderers) {
                if (!isSeen(renderer)) continue;
                const Bounds box = renderer->LocalBounds();
                for (int corner = 0; corner < 8; corner++) {
                    const Vec3 sign{corner & 1 ? 1.f : -1.f, corner & 2 ? 1.f : -1.f, corner & 4 ? 1.f : -1.f};
                    const Vec3 at = renderer->GetTransform().PointToWorld(box.centre + sign * box.half) - all->centre;
                    const Vec2 seen{Dot(at, place.Right()), Dot(at, place.Up())};
                    least = {std::min(least.x, seen.x), std::min(least.y, seen.y)};
                    most = {std::max(most.x, seen.x), std::max(most.y, seen.y)};
                }
            }
            const Vec2 half = (most - least) / 2, middle = (most + least) / 2;
            distance = std::max(half.x / aspect, half.y) / std::tan(camera.FieldOfView() / 2 * kRadians) * room;
            centre = all->centre + place.Right() * middle.x + place.Up() * middle.y;
        }
        distance *= distanceMul;
        place.SetPosition(centre - place.Forward() * distance);
        camera.SetFar(5 * distance);
    }

    void Draw(RenderTexture& into, const SceneObject& truck) {
        const OnCaptureLayer now(truck);
        // The truck is far away, so fog would hide it
        const Fog fog = std::exchange(Lighting::Haze(), {.colour = Colour::White()});
        camera.SetTarget(&into);
        camera.Draw();
        camera.SetTarget(nullptr);
        Lighting::Haze() = fog;
    }

    // Call this after a first drawing: the truck then fills the next one. Before, its box had room for smoke and lamps, too.
    void CloseIn(const Texture& drawn, float aspect, float room) {
        constexpr Size kSmall{256, 320};
        const Image seen = CopyOf(drawn, kSmall);
        Vec2 least{1, 1}, most{-1, -1};  // corners of what was drawn, from -1 to 1 across the picture
        for (int i = 0; i < kSmall.width * kSmall.height; i++) {
            if (int(seen.bytes[std::size_t(i) * 4 + 3]) <= 16) continue;
            const Vec2 at{2 * (float(i % kSmall.width) + 0.5f) / float(kSmall.width) - 1,
                          2 * (float(i / kSmall.width) + 0.5f) / float(kSmall.height) - 1};
            least = {std::min(least.x, at.x), std::min(least.y, at.y)};
            most = {std::max(most.x, at.x), std::max(most.y, at.y)};
        }
        if (least.x > most.x) return;
        Transform& place = camera.GetTransform();
        const float slope = std::tan(camera.FieldOfView() / 2 * kRadians), distance = camera.Far() / 5;
        const float aside = (least.x + most.x) / 2 * slope * aspect * distance;
        place.SetPosition(place.Position() + place.Right() * aside);
        const float share = std::max({(most.x - least.x) / 2, -least.y, most.y}) * room;
        camera.SetFieldOfView(2 * std::atan(slope * std::min(share, 1.f)) / kRadians);
    }

    Camera& camera;
};

// The parts that must fit into the picture. What hangs loosely on the truck may be cut off.
List<Renderer*> BodyOf(const SceneObject& truck) {
    List<Transform*> loose;
    for (ITruckDress* part : truck.GetAll<ITruckDress>(Where::Below, Inactive::Include))
        for (Transform* object : part->LooseObjects()) loose.push_back(object);
    List<Renderer*> body;
    for (Renderer* renderer : truck.GetAll<Renderer>(Where::Below)) {
        bool isLoose = false;
        for (const Transform* at = &renderer->GetTransform(); at && !isLoose; at = at->Parent())
            isLoose = std::ranges::find(loose, at) != loose.end();
        if (!isLoose) body.push_back(renderer);
    }
    return body;
}

// Reads the texture back, scaled to this size. Empty: the graphics card has lost it.
Task<Image> ReadbackRgba32Async(const Texture& source, int width, int height) {
    co_await GpuForegroundGate::WaitForForegroundAsync();
    const Temporary copy({width, height});
    Graphics::Copy(source, &*copy);
    const DrawInto into(&*copy);
    co_return Graphics::Read({0, 0, width, height});
}

// Transparent parts become mid-grey, since a JPEG has no transparency.
Bytes EncodeAdminJpg(Image picture) {
    auto* pixels = reinterpret_cast<uint8_t*>(picture.bytes.data());
    for (std::size_t i = 0; i + 3 < picture.bytes.size(); i += 4) {
        const int grey = (255 - pixels[i + 3]) * 128 / 255;
        for (int c = 0; c < 3; c++) pixels[i + c] = uint8_t(std::min(pixels[i + c] + grey, 255));
        pixels[i + 3] = 255;
    }
    return WriteJpeg(picture, 85);
}

bool IsClearSomewhere(const Image& picture) {
    for (std::size_t i = 3; i < picture.bytes.size(); i += 4)
        if (int(picture.bytes[i]) < 250) return true;
    return false;
}

int Rounded(float pixels) { return std::max(1, int(std::nearbyint(pixels))); }

}  // namespace

bool IsDegenerateCapture(Span rgba32, int width, int height) {
    const std::size_t count = std::size_t(std::max(width, 0)) * std::size_t(std::max(height, 0));
    if (count == 0 || rgba32.size() < count * 4) return true;
    const auto* pixels = reinterpret_cast<const uint8_t*>(rgba32.data());
    double opaque = 0, sum = 0, squares = 0;
    for (std::size_t i = 0; i < count * 4; i += 4) {
        if (pixels[i + 3] <= 16) continue;
        const double light = 0.299 * pixels[i] + 0.587 * pixels[i + 1] + 0.114 * pixels[i + 2];
        opaque++, sum += light, squares += light * light;
    }
    if (opaque == 0 || opaque / double(count) < 0.01) return true;
    return squares / opaque - sum / opaque * (sum / opaque) < 4;
}

Task<TruckScreenshot> CaptureTruckScreenshotAsync(Ref<Renderer> target, Ref<SceneObject> truck) {
    co_await NextFrame();
    co_await GpuForegroundGate::WaitForForegroundAsync();
    if (!target || !truck) co_return TruckScreenshot();
    const Temporary picture({512, 512, Format::Colour, 24});
    {
        Eye eye("TruckScreenshotCamera", truck->GetTransform().Rotation() * Quat::Euler(kIconView), kFieldOfView,
                {0, 0, 0, 0});
        eye.Frame(BodyOf(*truck), truck->GetTransform().Position(), 1, 1.03f, 1);
        eye.Draw(*picture, *truck);
    }
    Image icon = co_await ReadbackRgba32Async(*picture, 256, 256);
    if (IsDegenerateCapture(icon.bytes, 256, 256)) {
        Log::Warning("[ZOZizizaClient] Truck capture is blank/uniform — will retry when the truck renders.");
        co_return TruckScreenshot();
    }
    Image admin = co_await ReadbackRgba32Async(*picture, 512, 512);
    co_return co_await Workers::Run([icon = std::move(icon), admin = std::move(admin)] {
        return TruckScreenshot{WritePng(icon), EncodeAdminJpg(admin)};
    });
}

Task<Bytes> CaptureSingleViewReferenceAsync(Ref<Renderer> target, Ref<SceneObject> truck, SingleView view) {
    co_await NextFrame();
    co_await GpuForegroundGate::WaitForForegroundAsync();
    if (!target || !truck) co_return Bytes();
    const Size size{1024, 1280};
    const Temporary picture({2 * size.width, 2 * size.height, Format::Colour, 24});  // twice as large, for smooth edges
    {
        Transform& place = truck->GetTransform();
        const Quat own = place.Rotation(), base = view.anchorRotation.value_or(own);
        // The camera looks at the truck's side, a little differently each time.
        const Quat look = Quat::Euler({0, Random::Shared().Range(-5.f, 5.f), 0}) * base * Quat::Euler({0, -90, 0});
        Eye eye("TruckSingleViewCamera", look, view.fovOverride.value_or(kFieldOfView), {0.5f, 0.5f, 0.5f, 0});
        const bool turns = !view.anchorRotation && Dot(view.rotationOffset, view.rotationOffset) > 0.0001f;
        if (turns) place.SetRotation(base * Quat::Euler(view.rotationOffset));
        eye.Frame(truck->GetAll<Renderer>(Where::Below), place.Position(), 0.8f, 1.05f, view.distanceMul);
        eye.Draw(*picture, *truck);
        eye.CloseIn(*picture, 0.8f, 1.1f);
        eye.Draw(*picture, *truck);
        if (turns) place.SetRotation(own);
    }
    Image image = co_await ReadbackRgba32Async(*picture, size.width, size.height);
    co_return co_await Workers::Run([image = std::move(image)] { return WritePng(image); });
}

Bytes PrepareReferenceImage(const Texture* source, bool& tooLarge) {
    tooLarge = false;
    if (!source || source->IsDestroyed()) return {};
    const float width = float(source->Width()), height = float(source->Height());
    float scale = std::min(1.f, kLargestReference / std::max(width, height));
    const auto small = [&] { return CopyOf(*source, {Rounded(width * scale), Rounded(height * scale)}); };
    Image picture = small();
    Bytes file;
    if (IsClearSomewhere(picture)) {  // a JPEG would fill what is clear with black
        file = WritePng(picture);
        while (file.size() > kReferenceBytes && scale * std::max(width, height) > kSmallestReference) {
            scale *= 0.8f;
            file = WritePng(small());
        }
    } else {
        file = WriteJpeg(picture, 70);
    }
    if (file.size() <= kReferenceBytes) return file;
    Log::Warning(fmt::format("[ZOZizizaClient] Reference image too large after compression: {}KB (max {}KB)",
                             file.size() / 1024, kReferenceBytes / 1024));
    tooLarge = true;
    return {};
}

}  // namespace game::ZOZizizaClient
