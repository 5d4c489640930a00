#include "game/replay/recording/object_paths.h"

#include <charconv>
#include <optional>

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"

using namespace engine;

namespace game {
namespace {

struct Segment {
    std::string_view name;
    std::size_t index = 0;
};

std::optional<Segment> ParseSegment(std::string_view text) {
    const std::size_t mark = text.rfind('#');
    if (mark == text.npos) return {};
    Segment segment{text.substr(0, mark)};
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data() + mark + 1, end, segment.index);
    return error == std::errc() && stop == end ? std::optional(segment) : std::nullopt;
}

// Takes the first part off the path, and returns the candidate that it names.
template <class Candidates> auto* Pick(std::string_view& path, const Candidates& candidates) {
    const std::size_t slash = path.find('/');
    const auto segment = ParseSegment(path.substr(0, slash));
    path = slash == path.npos ? "" : path.substr(slash + 1);
    const bool fits = segment && segment->index < candidates.size() && candidates[segment->index]->Name() == segment->name;
    return fits ? candidates[segment->index] : nullptr;
}

}  // namespace

std::string RelativePath(const Transform* root, const Transform& place) {
    if (&place == root) return {};
    const std::string above = place.Parent() ? RelativePath(root, *place.Parent()) : "";
    return above + (above.empty() ? "" : "/") + place.Name() + "#" + std::to_string(place.SiblingIndex());
}

std::string ScenePath(const Transform& place) {
    return place.GetObject().InScene().Name() + ":" + RelativePath(nullptr, place);
}

Transform* ResolveRelative(Transform& root, std::string_view path) {
    Transform* place = &root;
    while (place && !path.empty()) place = Pick(path, place->Children());
    return place;
}

Transform* ResolveScene(std::string_view path) {
    const std::size_t colon = path.find(':');
    if (colon == path.npos) return nullptr;
    const Scene scene = Scenes::Find(path.substr(0, colon));
    if (!scene.IsLoaded()) return nullptr;
    path.remove_prefix(colon + 1);
    const SceneObject* const root = Pick(path, scene.Roots());
    return root ? ResolveRelative(root->GetTransform(), path) : nullptr;
}

bool IsLevelScene(Scene scene) { return scene.Path().contains("/Levels/"); }

std::vector<SceneObject*> LoadedRoots() {
    std::vector<SceneObject*> roots;
    for (const Scene scene : Scenes::All())
        if (scene.IsLoaded())
            for (SceneObject* root : scene.Roots()) roots.push_back(root);
    return roots;
}

RootSet LoadedRootSet() {
    const std::vector<SceneObject*> roots = LoadedRoots();
    return {roots.begin(), roots.end()};
}

}  // namespace game
