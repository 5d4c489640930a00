#pragma once

#include <optional>
#include <string>

#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "engine/core/task.h"
#include "engine/render/texture.h"

namespace engine {
class Renderer;
class RenderTexture;
class SceneObject;
}  // namespace engine

// Pictures of trucks that stand in the scene, and pictures that a player gives as an example.
namespace game::ZOZizizaClient {

struct TruckScreenshot {
    engine::Bytes icon;   // a PNG of 256 pixels a side, clear around the truck
    engine::Bytes admin;  // a JPEG of 512 pixels a side, on grey
};
// Empty: there was nothing to see. Try again later.
engine::Task<TruckScreenshot> CaptureTruckScreenshotAsync(engine::Ref<engine::Renderer> target,
                                                          engine::Ref<engine::SceneObject> truckRoot);

struct SingleView {
    engine::Vec3 rotationOffset = {};  // angles by which the truck turns for it; not with an anchor
    std::optional<engine::Quat> anchorRotation = {};
    std::optional<float> fovOverride = {};
    float distanceMul = 1;
};
// Takes a picture of the truck's side, as a PNG of 1024 by 1280 pixels. Empty: that failed.
engine::Task<engine::Bytes> CaptureSingleViewReferenceAsync(engine::Ref<engine::Renderer> target,
                                                            engine::Ref<engine::SceneObject> truckRoot, SingleView = {});

// A file that the backend takes, at most 1024 pixels a side: a JPEG, or a PNG if something of it is clear. Empty: too large,
// or no texture.
engine::Bytes PrepareReferenceImage(const engine::Texture* source, bool& tooLarge);

bool IsDegenerateCapture(engine::Span rgba32, int width, int height);  // whether the picture is blank, or of one colour

}  // namespace game::ZOZizizaClient
