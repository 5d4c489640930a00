#include "game/qa/profiler/memory_map.h"

#include <fmt/format.h>
#include <malloc.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>

#include "engine/audio/clip.h"
#include "engine/core/date_time.h"
#include "engine/core/object.h"
#include "engine/core/time.h"
#include "engine/render/graphics.h"
#include "engine/render/material.h"
#include "engine/render/mesh_buffers.h"
#include "engine/scene/animation.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "game/framework/qa/snagwire_runtime.h"
#include "game/qa/profiler/memory_governor.h"

using namespace engine;

namespace game {
namespace {

constexpr std::size_t kTold = 25;
constexpr double kFresh = 2, kFreshWhenCritical = 120;  // seconds

struct Asset {
    const char* kind;
    std::string_view name;
    int64_t bytes;
    std::string info;
};

double Mb(int64_t bytes) { return std::round(double(bytes) / (1 << 20) * 10) / 10; }

int64_t BytesOfPixels(const Texture& texture) {
    const int64_t pixels = int64_t(texture.Width()) * texture.Height();
    const auto* const target = dynamic_cast<const RenderTexture*>(&texture);
    const int64_t whole = pixels * BytesIn(texture.GetFormat());
    if (!target) return texture.Levels() > 1 ? whole * 4 / 3 : whole;
    return whole * target->Look().samples + pixels * target->Look().depthBits / 8;
}

std::vector<Asset> LoadedAssets() {
    std::vector<Asset> all;
    for (const Texture* texture : LoadedObjects<Texture>())
        all.push_back({dynamic_cast<const RenderTexture*>(texture) ? "rendertex" : "texture", texture->Name(),
                       BytesOfPixels(*texture), fmt::format("{}x{}", texture->Width(), texture->Height())});
    for (const AudioClip* clip : LoadedObjects<AudioClip>())
        all.push_back({"audio", clip->Name(), int64_t(clip->Frames()) * clip->Channels() * 2,
                       fmt::format("{:.1f} s", clip->Length())});
    for (const Mesh* mesh : LoadedObjects<Mesh>())
        if (IsInMemory(*mesh))
            all.push_back(
                {"mesh", mesh->Name(), BytesOf(mesh->Data()), fmt::format("{} verts", mesh->Data().points.size())});
    for (const Material* material : LoadedObjects<Material>()) {
        const Shader* const shader = material->GetShader();
        all.push_back({"material", material->Name(), int64_t(sizeof(Material)), shader ? shader->Name() : ""});
    }
    for (const AnimationClip* clip : LoadedObjects<AnimationClip>()) {
        int64_t bytes = sizeof(AnimationClip);
        for (const AnimationClip::Track& track : clip->Tracks())
            bytes += int64_t(sizeof(track) + track.curve.keys.size() * sizeof(track.curve.keys[0]));
        all.push_back({"anim", clip->Name(), bytes, fmt::format("{:.1f} s", clip->Length())});
    }
    std::ranges::sort(all, std::greater(), &Asset::bytes);
    return all;
}

int64_t ResidentBytes() {
    int64_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * 4096;
}

// The program's threads. Those with the same name are counted together, and all that aren't running wait for something.
Json::Map Threads() {
    struct Group {
        int all = 0, running = 0;
    };
    std::map<std::string, Group> groups;
    Group sum;
    std::error_code failure;
    for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task", failure)) {
        std::string name, stat;
        std::getline(std::ifstream(thread.path() / "comm"), name);
        std::getline(std::ifstream(thread.path() / "stat"), stat);  // "17 (game) R 1 ..."
        const std::size_t end = stat.rfind(") ");
        const bool runs = end != stat.npos && stat[end + 2] == 'R';
        for (Group* group : {&groups[name], &sum}) group->all++, group->running += runs;
    }
    std::vector<std::pair<std::string, Group>> largest(groups.begin(), groups.end());
    std::ranges::sort(largest, std::greater(), [](const auto& group) { return group.second.all; });
    Json::List list;
    for (const auto& [name, group] : largest)
        list.push_back(Json::Map{{"name", name}, {"n", group.all}, {"running", group.running}});
    return {{"n", sum.all}, {"running", sum.running}, {"groups", std::move(list)}};
}

Json::Map Capture() {
    const std::vector<Asset> assets = LoadedAssets();
    std::map<std::string_view, std::pair<int64_t, int>> kinds;
    for (const Asset& asset : assets) kinds[asset.kind].first += asset.bytes, kinds[asset.kind].second++;

    const struct mallinfo2 heap = mallinfo2();
    const Counters& card = Graphics::LastFrame();
    Json::List categories, largest;
    for (const auto& [kind, sum] : kinds)
        categories.push_back(Json::Map{{"k", kind}, {"mb", Mb(sum.first)}, {"n", sum.second}});
    for (const Asset& asset : assets | std::views::take(kTold))
        largest.push_back(Json::Map{{"k", asset.kind},
                                    {"name", asset.name.empty() ? std::string_view("(unnamed)") : asset.name},
                                    {"mb", Mb(asset.bytes)},
                                    {"info", asset.info}});
    return {{"t", int64_t(DateTime::Now().UnixSeconds() * 1000)},
            {"scene", SnagwireRuntime::Scene()},
            {"tot", Json::Map{{"alloc", Mb(int64_t(heap.uordblks + heap.hblkhd))},
                              {"res", Mb(int64_t(heap.arena + heap.hblkhd))},
                              {"unused", Mb(int64_t(heap.fordblks))},
                              {"gfx", Mb(card.textureBytes + card.meshBytes)},
                              {"ws", Mb(ResidentBytes())}}},
            {"threads", Threads()},
            {"cat", std::move(categories)},
            {"top", std::move(largest)},
            {"objs", Json::Map{{"go", int(LoadedObjects<SceneObject>().size())}}}};
}

struct {
    std::mutex mutex;
    Json::Map map = {};
    DateTime at = {};
} parked;

}  // namespace

bool IsInMemory(const Mesh& mesh) {
    constexpr double kLately = 60;  // seconds
    return DrawnLately(mesh, kLately);
}

int64_t BytesOf(const MeshData& data) {
    const auto size = []<class T>(const std::vector<T>& all) { return int64_t(all.size() * sizeof(T)); };
    return size(data.points) + size(data.normals) + size(data.tangents) + size(data.colours) + size(data.uv) +
           size(data.uv2) + size(data.indices) + size(data.weights) + size(data.bindPoses);
}

int ResidentMegabytes() { return int(ResidentBytes() >> 20); }

void ParkPressureSnapshot() {
    const Json::Map& now = GetMemoryMap();
    const std::lock_guard lock(parked.mutex);
    parked.map = now, parked.at = DateTime::Now();
}

Json::Map GetParkedPressureSnapshot() {
    constexpr double kOldest = 120;  // seconds
    const std::lock_guard lock(parked.mutex);
    return DateTime::Now().SecondsSince(parked.at) <= kOldest ? parked.map : Json::Map();
}

const Json::Map& GetMemoryMap() {
    static Json::Map last;
    static double at = -1e9;
    const double fresh = SnagwireMemoryGovernor::IsCritical() ? kFreshWhenCritical : kFresh;
    if (last.IsEmpty() || Time::Real() - at >= fresh) last = Capture(), at = Time::Real();
    return last;
}

}  // namespace game
