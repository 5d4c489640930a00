// Steps of tours for whoever works on the looks of trucks and arenas. tools/sheets uses them.
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include <ctime>
#include <fstream>
#include <map>
#include <ranges>

#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/core/tour.h"
#include "engine/input/screen.h"
#include "engine/render/camera.h"
#include "engine/render/graphics.h"
#include "engine/render/particles.h"
#include "engine/render/renderer.h"
#include "engine/render/surroundings.h"
#include "engine/scene/find.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/records/database_assets.h"
#include "game/driving/factory/cameras.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/catalog/spawnable_asset_collection.h"
#include "game/editor/entities/markers.h"
#include "game/framework/rendering/ktx2_texture.h"
#include "game/framework/scene/layers.h"
#include "game/levels/objects/level.h"
#include "game/qa/driving/player_truck.h"
#include "game/qa/levels/contact_sheet.h"
#include "game/qa/levels/photographs.h"
#include "game/run/player_truck.h"
#include "game/screens/podium/podium_showcase.h"
#include "game/shell/generator.h"
#include "game/shell/quality.h"

using namespace engine;

namespace game {
namespace {

using Words = std::vector<std::string>;

constexpr float kStanding = 0.95f;  // metres from the ground to the root of a truck that stands

// Takes pictures for sheets, one sheet for each view.
class Photographer final : public Behaviour {
public:
    std::string caption;

    static Photographer& Create(int subjects) {
        SceneObject& object = SceneObject::Create("Photographer");
        object.KeepAcrossLoads();
        Photographer& photographer = object.Add<Photographer>();
        photographer.subjects_ = subjects;
        Camera& camera = object.Add<Camera>();
        camera.SetMask(Layers::Instance().gameCameras);
        camera.SetNear(0.1f);
        camera.SetFar(1500);
        return photographer;
    }

    Task<> Take(std::string view, Vec3 from, Vec3 at, float fieldOfView) {
        Camera& camera = *Get<Camera>();
        GetTransform().SetPose(from, Quat::Look(at - from));
        camera.SetFieldOfView(fieldOfView);
        camera.SetEnabled(true);
        co_await TakeScreen(std::move(view));
        camera.SetEnabled(false);  // loading takes many frames
    }

    Task<> TakeScreen(std::string view) {
        ContactSheet& sheet = sheets_.try_emplace(view, subjects_, Get<Camera>()->Aspect()).first->second;
        sheet.Add(co_await Graphics::Capture(sheet.PictureHeight()));
    }

    Task<> TakeFromSeat(const TruckRoot& truck) {
        const auto below = truck.GetAll<Transform>(Where::Below, Inactive::Include);
        const Transform& eyes = **std::ranges::find(below, "CockpitPivot", &Transform::Name);
        for (Transform* child : eyes.Children())
            // switched off on trucks without a cab: see OpenSeat
            if (child->Name() == "Dashboard") child->GetObject().SetActive(true);
        return Take("seat", eyes.Position(), eyes.PointToWorld(Vec3::Forward()), 80);
    }

    void Finish(const Path& folder, std::string_view subject) {
        for (const auto& [view, sheet] : sheets_)
            Files::Replace(Files::In(folder, fmt::format("{}_{}.png", subject, view)), WritePng(sheet.Page()));
        Destroy(&GetObject());
    }

    void OnGui() override {
        ui::gui::Look look = ui::gui::Skin(ui::gui::Part::Box);
        look.size = float(Screen::Height()) / 18;
        ui::gui::Label({0, 0, look.size * (0.56f * float(caption.size()) + 1), look.size * 1.6f}, caption, &look);
    }
    static void Describe(Type<Photographer>& t) { t.Name("SheetPhotographer").Base<Behaviour>(); }

private:
    int subjects_ = 0;
    std::map<std::string, ContactSheet> sheets_;
};

// The words after the folder are parts of the wanted names. Without any, everything is wanted.
bool IsAskedFor(const std::string& name, const Words& words) {
    if (words.empty()) throw ArgumentError("Say a folder");
    return words.size() == 1 ||
           std::any_of(words.begin() + 1, words.end(), [&](const std::string& part) { return name.contains(part); });
}

TruckRoot& Stand(const TruckAsset& asset, Vec3 ground, Quat heading) {
    return Generator::Trucks::Create("sheet", asset, ground + Vec3::Up() * kStanding, heading, {.isUIPreview = true});
}

// sheet trucks FOLDER NAME...: in the scene that is loaded, at its origin
Task<> Trucks(Words words) {
    std::vector<TruckAsset*> trucks = DatabaseAssets::AllTrucksUnfiltered;
    for (TruckAsset* livery : DatabaseAssets::AllLiveryTemplates) trucks.push_back(livery);
    std::erase_if(trucks, [&](const TruckAsset* truck) { return !IsAskedFor(truck->body, words); });
    Photographer& photographer = Photographer::Create(int(trucks.size()));
    for (const TruckAsset* asset : trucks) {
        TruckRoot& truck = Stand(*asset, {}, {});
        photographer.caption = asset->body.substr(asset->body.find('_') + 1);
        co_await photographer.Take("above", {8.6f, 4.6f, 6.4f}, {0, 1.65f, 0.2f}, 24);
        co_await photographer.Take("behind", {4.2f, 4.6f, -9}, {0, 1.7f, -0.3f}, 27);
        co_await photographer.Take("far", {30, 8, 22}, {0, 1.65f, 0.2f}, 27);
        co_await photographer.TakeFromSeat(truck);
        Generator::Trucks::Remove(&truck, false);
    }
    photographer.Finish(words[0], "trucks");
}

// sheet liveries FOLDER: trucks with the pictures in this folder as their paint. Each line of its file list.txt has a body,
// a picture and a caption, with bars between
Task<> Liveries(Words words) {
    const Path folder(words.at(0));
    std::ifstream list(folder / "list.txt");
    std::vector<std::array<std::string, 3>> rows;
    for (std::array<std::string, 3> row;
         std::getline(list, row[0], '|') && std::getline(list, row[1], '|') && std::getline(list, row[2]);)
        rows.push_back(row);
    Photographer& photographer = Photographer::Create(int(rows.size()));
    for (const auto& [body, picture, caption] : rows) {
        const TruckAsset* const asset = Database::LiveryTemplateByBody(body);
        if (!asset) throw ArgumentError("There is no " + body);
        TruckRoot& truck = Stand(*asset, {}, {});
        const Ref<Texture> paint =
            co_await Ktx2Texture::LoadAsync(Files::Read(Files::In(folder, picture)).value_or(Bytes()), picture, {}, 0, true);
        truck.Get<ZOZizizaData>(Where::Below)->SetBodyMainTexture(paint.Get());
        photographer.caption = caption;
        co_await photographer.Take("above", {8.6f, 3.9f, 5}, {0, 1.75f, 0.15f}, 22);
        co_await photographer.Take("behind", {-4.2f, 4.6f, -9}, {0, 1.7f, -0.3f}, 27);
        Generator::Trucks::Remove(&truck, false);
        Destroy(paint.Get());
    }
    photographer.Finish(folder, "liveries");
}

std::vector<LevelAsset> ArenasAskedFor(const Words& words) {
    std::vector<LevelAsset> arenas = DatabaseAssets::AllLevels;
    std::erase_if(arenas, [&](const LevelAsset& arena) { return !IsAskedFor(arena.prefab, words); });
    return arenas;
}

// sheet arenas FOLDER NAME...: arenas as they are when a freestyle run begins
Task<> Arenas(Words words) {
    const std::vector<LevelAsset> arenas = ArenasAskedFor(words);
    Photographer& photographer = Photographer::Create(int(arenas.size()));
    for (const LevelAsset& arena : arenas) {
        co_await Generator::Levels::Create(arena.prefab, "GameModeFreestyle");
        Level& level = *Find::First<Level>();
        level.ShowLineup(std::span(DatabaseAssets::AllTrucks).first(11));
        const Transform& start = *level.freestyleStartPosition;
        TruckRoot& truck = Stand(*DatabaseAssets::AllTrucks[std::size_t(arena.oid)], start.Position(), start.Rotation());
        photographer.caption = arena.prefab;
        const Vec3 half = level.WorldBounds().half;
        co_await photographer.Take("above", Vec3{-1.2f * half.x, 0.3f * half.x + 16, -0.8f * half.z},
                                   {0.1f * half.x, 0, 0.15f * half.z}, 55);
        co_await photographer.Take("behind", start.PointToWorld({0, 5, -9.5f}), start.PointToWorld({0, 3.2f, 0}), 60);
        Log::Info(fmt::format("{} shows {} triangles from the start", arena.prefab, Graphics::LastFrame().triangles));
        co_await photographer.TakeFromSeat(truck);
        Generator::Trucks::Remove(&truck, false);
    }
    photographer.Finish(words[0], "arenas");
}

// sheet drives FOLDER NAME...: arenas as drivers see them, at their usual hour, by day and by night
Task<> Drives(Words words) {
    const std::vector<LevelAsset> arenas = ArenasAskedFor(words);
    Photographer& photographer = Photographer::Create(int(arenas.size()));
    photographer.Get<Camera>()->SetEnabled(false);
    for (const LevelAsset& arena : arenas) {
        co_await Generator::Levels::Create(arena.prefab, "GameModeFreestyle");
        Level& level = *Find::First<Level>();
        const Transform& start = *level.freestyleStartPosition;
        TruckRoot& truck = Generator::Trucks::Create("sheet", *DatabaseAssets::AllTrucks[std::size_t(arena.oid)],
                                                     start.Position(), start.Rotation());
        SetUpPlayerTruck(truck, start.Position(), Heading(start), level.levelCameras.front()->Parent(), &arena);
        Generator::Cameras::EnableCamera("Follow");
        co_await GameSeconds(0.5);
        photographer.caption = arena.prefab;
        co_await photographer.TakeScreen("own");
        SceneObject* hour = &Find::First<Surroundings>()->GetObject();
        for (const char* other : {"noon", "night"}) {
            DestroyNow(hour);
            hour = &Assets::Instantiate(std::string("Assets/Scenes/Levels/Hours/") + other);
            co_await photographer.TakeScreen(other);
        }
        DestroyNow(hour);
        Generator::Trucks::Remove(&truck, false);
    }
    photographer.Finish(words[0], "drives");
}

// sheet podiums FOLDER NAME...: the winners of a match, as its players see them
Task<> Podiums(Words words) {
    const std::vector<LevelAsset> arenas = ArenasAskedFor(words);
    Photographer& photographer = Photographer::Create(int(arenas.size()));
    photographer.Get<Camera>()->SetEnabled(false);
    for (const LevelAsset& arena : arenas) {
        co_await Generator::Levels::Create(arena.prefab, "GameModeFreestyle");
        Vec3 middle;
        const auto& places = Find::First<Level>()->spawnPoints;
        for (const auto& place : places) middle += place->Position() / float(places.size());
        std::vector<FreestylePodiumShowcase::Entry> winners;
        for (const int rank : {1, 2, 3}) {
            const std::size_t truck = std::size_t(arena.oid * 3 + rank) % DatabaseAssets::AllTrucks.size();
            TruckSpawnPayload payload = BuildAssetPayload(*DatabaseAssets::AllTrucks[truck]);
            winners.push_back({.rank = rank,
                               .truckName = payload.displayName,
                               .driverName = fmt::format("Player {}", rank),
                               .reward = "$5,000",
                               .payload = std::move(payload)});
        }
        FreestylePodiumShowcase* const podium = FreestylePodiumShowcase::Play(std::move(winners), middle);
        co_await GameSeconds(4);
        photographer.caption = arena.prefab;
        co_await photographer.TakeScreen("front");
        podium->Dismiss();
    }
    photographer.Finish(words[0], "podiums");
}

// sheet props FOLDER NAME...: props of the editor's catalogue, in the scene that is loaded
Task<> Props(Words words) {
    auto entries = Assets::Load<SpawnableAssetCollection>("Props/Catalog")->list;
    std::erase_if(entries, [&](const auto& entry) { return !IsAskedFor(entry->asset.TemplatePath(), words); });
    Photographer& photographer = Photographer::Create(int(entries.size()));
    for (const auto& entry : entries) {
        SceneObject& prop = Assets::Instantiate(entry->asset.TemplatePath());
        if (const auto* pivot = prop.Get<ICustomPivot>()) prop.GetTransform().SetPosition(-pivot->GetWorldOffset());
        co_await NextFrame();  // some props make their mesh when they start
        Bounds box{{}, Vec3::One() * 0.5f};
        for (MeshRenderer* renderer : prop.GetAll<MeshRenderer>(Where::Below)) {
            renderer->SetEnabled(true);  // visible, as it is in the editor
            box.Include(renderer->WorldBounds());
        }
        if (prop.Get<ParticleSystem>(Where::Below) || entry->Category() == "lights") {
            box.Include(Vec3{0, 7, 0});
            co_await GameSeconds(0.8);
        }
        photographer.caption = entry->DisplayName();
        const Vec3 from = box.centre + Normalise(Vec3{0.62f, 0.42f, -0.8f}) * Length(box.half) * 3.2f;
        co_await photographer.Take("above", from, box.centre, 30);
        DestroyNow(&prop);
    }
    photographer.Finish(words[0], "props");
}

// draw best: with the settings of a machine with a graphics card, even if there is none
Task<> DrawBest(Words) {
    Graphics::Limit(Graphics::Settings() = {.samples = 4});
    Quality::OnDetailApplied.Raise();
    co_return;
}

// draw chosen: again with the settings that the player has chosen, whatever the machine can bear
Task<> DrawChosen(Words) {
    Graphics::Limit({.samples = 16, .detailBias = kInfinity});
    Quality::Apply();
    co_return;
}

}  // namespace

Task<> PhotographFrom(Vec3 from, Vec3 at, float fieldOfView, std::string file, int width) {
    const int height = width * 9 / 16;
    const Temporary large({.width = 2 * width, .height = 2 * height, .depthBits = 24}),
        small({.width = width, .height = height});
    Camera& camera = SceneObject::Create("Photographer").Add<Camera>();
    camera.GetTransform().SetPose(from, Quat::Look(at - from));
    camera.SetMask(Layers::Instance().gameCameras);
    camera.SetFieldOfView(fieldOfView);
    camera.SetTarget(&*large);

    const engine::Quality usual = Graphics::InUse(), chosen = Graphics::Settings();
    Graphics::Limit(Graphics::Settings() = {});
    co_await At(Stage::End);
    Graphics::Limit(usual), Graphics::Settings() = chosen;
    Destroy(&camera.GetObject());

    Graphics::Copy(*large, &*small);
    const DrawInto into(&*small);
    const Image image = Graphics::Read({0, 0, width, height});
    Files::Replace(file, file.ends_with(".jpg") ? WriteJpeg(image, 82) : WritePng(image));
}

namespace {

// photograph truck FILE RIGHT UP AHEAD DEGREES: takes a picture from this place beside the truck, with this field of view
Task<> Photograph(Words words) {
    if (words.size() != 5) throw ArgumentError("Say a file, a place beside the truck and a field of view");
    const Transform& truck = PlayerTruck().GetTransform();
    const Vec3 beside{std::stof(words[1]), std::stof(words[2]), std::stof(words[3])};
    const Vec3 from = truck.Position() + Quat::Euler({0, truck.EulerAngles().y, 0}) * beside;
    co_await PhotographFrom(from, truck.Position() + Vec3::Up() * 0.5f, std::stof(words[4]), words[0]);
}

// photograph arenas FOLDER NAME...: the small pictures for the menus, which lie in content/UI/Arenas
Task<> PhotographArenas(Words words) {
    for (const LevelAsset& arena : ArenasAskedFor(words)) {
        co_await Generator::Levels::Create(arena.prefab, "GameModeFreestyle");
        const Transform& from = *Find::First<Level>()->cameraTransform;
        co_await PhotographFrom(from.Position(), from.PointToWorld(Vec3::Forward()), 60,
                                fmt::format("{}/{}.jpg", words[0], arena.prefab), 320);
    }
}

double Milliseconds(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return 1e3 * double(now.tv_sec) + 1e-6 * double(now.tv_nsec);
}

// Names the visible meshes that have the most triangles, counting all meshes of one name together.
std::string Heaviest() {
    std::map<std::string, std::size_t> triangles;
    for (const MeshRenderer* renderer : Find::All<MeshRenderer>())
        if (const Mesh* mesh = renderer->IsVisible() ? renderer->Get<MeshFilter>()->SharedMesh() : nullptr)
            triangles[std::string(mesh->Name())] += mesh->Data().indices.size() / 3;
    std::vector<std::pair<std::string, std::size_t>> sorted(triangles.begin(), triangles.end());
    std::ranges::sort(sorted, std::greater(), [](const auto& mesh) { return mesh.second; });
    std::string text;
    for (const auto& [name, count] : sorted | std::views::take(16)) text += fmt::format(" {} {},", name, count);
    return text;
}

// report picture: measures what it costs to draw a frame and read it back. Without a graphics card, the main thread draws
// triangles, and others the pixels. The median is used because it is least disturbed by other programs.
Task<> ReportPicture(Words) {
    constexpr int kFrames = 30;
    const double main = Milliseconds(CLOCK_THREAD_CPUTIME_ID), all = Milliseconds(CLOCK_PROCESS_CPUTIME_ID);
    std::array<double, kFrames> clock;
    for (double& passed : clock) {
        const double before = Milliseconds(CLOCK_MONOTONIC);
        co_await Graphics::Capture();
        passed = Milliseconds(CLOCK_MONOTONIC) - before;
    }
    std::ranges::sort(clock);
    const Counters& drawn = Graphics::LastFrame();
    Log::Info(fmt::format(
        "A frame takes {:.1f} ms, {:.1f} ms of the main thread, {:.1f} ms of all; {} triangles in {} draws, {} mappings:{}",
        clock[kFrames / 2], (Milliseconds(CLOCK_THREAD_CPUTIME_ID) - main) / kFrames,
        (Milliseconds(CLOCK_PROCESS_CPUTIME_ID) - all) / kFrames, drawn.triangles, drawn.draws, drawn.mappings, Heaviest()));
}

const TourStep trucks{"sheet trucks", &Trucks}, liveries{"sheet liveries", &Liveries}, arenas{"sheet arenas", &Arenas},
    drives{"sheet drives", &Drives}, podiums{"sheet podiums", &Podiums}, props{"sheet props", &Props},
    best{"draw best", &DrawBest}, chosen{"draw chosen", &DrawChosen}, photograph{"photograph truck", &Photograph},
    photographArenas{"photograph arenas", &PhotographArenas}, report{"report picture", &ReportPicture};

}  // namespace
}  // namespace game
