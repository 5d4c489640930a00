#include "game/framework/rendering/heights/height_map.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/framework/rendering/shader_utils.h"

using namespace engine;

namespace game {

static float HalfSide(const Bounds& bounds) { return std::max(bounds.half.x, bounds.half.z); }

Image HeightMapGenerator::Generate(const Bounds& bounds, int size, uint32_t layerMask) {
    static const Property kLowest{"_HeightMap_MinHeight"}, kHighest{"_HeightMap_MaxHeight"};
    const float min = bounds.Min().y, max = bounds.Max().y;
    Log::Info(fmt::format("GetHeightMap bounds=({}, {}) +-{} min={} max={}", bounds.centre.x, bounds.centre.z,
                          HalfSide(bounds), min, max));
    Shader& shader = ShaderUtils::FindShader("VYR Games/HeightMap");
    Shader::Globals().Set(kLowest, min);
    Shader::Globals().Set(kHighest, max);

    const Temporary picture({.width = size, .height = size, .format = Format::Data, .depthBits = 16});
    SceneObject& object = SceneObject::Create("HeightmapCamera");
    object.GetTransform().SetPose({bounds.centre.x, max, bounds.centre.z}, Quat::Look(-Vec3::Up(), Vec3::Forward()));
    auto& camera = object.Add<Camera>();
    camera.SetEnabled(false);
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground(Colour::Black());
    camera.SetHalfHeight(HalfSide(bounds));
    camera.SetNear(0);
    camera.SetFar(max - min);
    camera.SetMask(layerMask);
    camera.SetReplacement(&shader);
    camera.SetTarget(&*picture);
    camera.Draw();
    Destroy(&object);

    const DrawInto reading(&*picture);
    return Graphics::Read({0, 0, size, size});
}

HeightMapData HeightMapData::Create(const Bounds& bounds, int size, uint32_t layerMask) {
    const Image picture = HeightMapGenerator::Generate(bounds, size, layerMask);
    HeightMapData map;
    map.bounds = bounds;
    map.resolution = size;
    for (std::size_t red = 0; red < picture.bytes.size(); red += 4) map.heights.push_back(uint8_t(picture.bytes[red]));
    return map;
}

float HeightMapData::GetHeightAt(Vec2 position) const {
    const float half = HalfSide(bounds);
    const Vec2 at = (position - Vec2{bounds.centre.x - half, bounds.centre.z - half}) / (2 * half) * float(resolution);
    return GetHeightAt(at.x, at.y);
}

float HeightMapData::GetHeightAt(float x, float y) const {
    const int x0 = TruncateToInt(std::floor(x)), x1 = TruncateToInt(std::ceil(x));
    const auto alongX = [&](float row) {
        return Lerp(GetHeightAt(x0, TruncateToInt(row)), GetHeightAt(x1, TruncateToInt(row)), x - std::floor(x));
    };
    return Lerp(alongX(std::floor(y)), alongX(std::ceil(y)), y - std::floor(y));
}

float HeightMapData::GetHeightAt(int x, int y) const {
    if (x < 0 || y < 0 || x >= resolution || y >= resolution) return bounds.centre.y;
    return Lerp(bounds.Min().y, bounds.Max().y, float(heights[std::size_t(x + y * resolution)]) / 255);
}

}  // namespace game
