#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/core/maths.h"
#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"

namespace engine {
template <class T> class Type;
}

// Which choices the backend offers beside a prompt. They are fetched once, and a copy lasts from one start of the game to the
// next.
namespace game::AIGenericClient {

struct PillVariation {
    std::string Key, Label, Snippet;
    static void Describe(engine::Type<PillVariation>&);
};
struct PillOption {
    std::string Key, Label;
    std::string Snippet;  // words for the prompt
    std::string Note;
    std::optional<engine::Vec3> Rotation;  // pitch, yaw and roll of a pose
    std::optional<float> Fov;
    std::string SvgPath;  // the outline of a shape
    float SvgWidth = 0, SvgHeight = 0;
    std::vector<PillVariation> Variations;
    static void Describe(engine::Type<PillOption>&);
};
struct PillGroup {
    std::string Key, Label;  // "STYLE", "POSE", "SHAPE"
    std::vector<PillOption> Options;
    static void Describe(engine::Type<PillGroup>&);
};
using PillGroups = std::vector<PillGroup>;
using Placements = std::vector<std::pair<std::string, std::string>>;  // key and label

engine::Task<> PrefetchGenerationConfig(bool force = false);
std::optional<Placements> GetCachedPlacements(std::string_view fbxHash, std::string_view truckModelName);

// `targetKey`: "flag", "logo", "poster" or "tyres".
engine::Task<Response<PillGroups>> GetPills(std::string targetKey, engine::Cancel = {});
std::optional<PillGroups> TryGetPrefetchedPills(std::string_view targetKey);
// The options as the server last sent them, from the cache
std::optional<PillGroups> LoadCachedPills(std::string_view targetKey);

PillGroups ParsePillGroups(const engine::Parse::Data&);

}  // namespace game::AIGenericClient
