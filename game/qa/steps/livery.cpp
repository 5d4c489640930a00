// Painted trucks without the designer's screens, for tours with a backend.
//     paint tyres "green flames"                                         the player's, on the truck in sight
//     paint flag "a gold lion"                                           one more to choose from in the garage
//     hang poster poster_center "a red robot"                            where the player waits with others
//     paint truck livery_pickup_1 "green flames and a skull" Grimrot     orders the paint, waits for it, and drives that truck
//     next picture refused                                               what the painter answers from now on: also "damaged",
//                                                                        "wrong-sized", "late" (none comes) or "made"
//     remember paint                                                     that of the truck in sight, and the very picture, for:
//     expect paint                                                       it still wears these
//     remember outfit                                                    all that is saved of the truck in sight, for:
//     expect outfit                                                      it soon is so again, also in another mode
//     expect other outfit
//     expect posters poster_left poster_right                            these places on the wall soon show one, and no others

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/net/web.h"
#include "engine/render/image.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/store/database.h"
#include "game/data/store/player.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/saving/serialization_helper.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/customisation/ai_tyre_data.h"
#include "game/screens/designer/posters/poster_assignment.h"
#include "game/screens/designer/posters/poster_store.h"
#include "game/shell/generator.h"

using namespace engine;

namespace game {
namespace {

Task<> PaintTruck(std::vector<std::string> words) {
    if (words.size() != 3) throw ArgumentError("Say a body, a prompt and a name");
    const TruckAsset* const body = Database::LiveryTemplateByBody(words[0]);
    if (!body) throw ArgumentError("There is no " + words[0]);
    const auto made = co_await ZOZizizaClient::CreateLivery(
        {.userPrompt = words[1], .truckName = words[2], .truckModelName = body->body, .zoZizizaId = body->body});
    made.Throw();
    const int truck = Database::SetUnlockedLivery(*body);
    Database::SetLiveryEventObjectId(truck, made.Value()->Id(), true);
    Database::SaveTruckNameOverride(truck, words[2], true);
    Database::profile->truck = truck;
    Database::Save();
    Log::Info(fmt::format("Truck {} wears {}", truck, made.Value()->Id()));
}

Task<std::shared_ptr<AIGenericEvent>> Order(std::string kind, engine::Size size, std::string prompt) {
    const auto id = co_await AIGenericClient::Generate(
        {.targetKey = kind, .promptTemplate = kind + "_generate", .userPrompt = prompt, .outputSize = size});
    id.Throw();
    const auto made = co_await AIGenericClient::WaitForResult(id.Value());
    made.Throw();
    co_return made.Value();
}

Task<> PaintTyres(std::vector<std::string> words) {
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    if (words.size() != 1 || !truck) throw ArgumentError("Say a prompt, with a truck in sight");
    const auto made = co_await Order("tyres", {1024, 1024}, words[0]);
    co_await Generator::Trucks::playerTruck->Get<AITyreData>(Where::Below)->ApplyEvent(made);
}

Task<> PaintFlag(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say a prompt");
    co_await Order("flag", {1024, 1024}, words[0]);
}

Task<> HangPoster(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say a place and a prompt");
    const auto made = co_await Order("poster", {1024, 1280}, words[1]);
    PosterStore::Set(words[0], made->Id(), made->resultImageKtx2().url);
}

// ---- A painter that fails

Task<> NextPicture(std::vector<std::string> words) {
    static const std::map<std::string, WebReply> kAnswers = [] {
        Image low;
        low.width = 64, low.height = 32;
        low.bytes.resize(64 * 32 * 4, std::byte(200));
        Bytes damaged = WriteKtx2(low);
        damaged.resize(damaged.size() / 2);
        const Span no = AsBytes("The painter has no such colours.");
        return std::map<std::string, WebReply>{
            {"refused", {.end = WebEnd::ErrorStatus, .status = 422, .body = Bytes(no.begin(), no.end())}},
            {"damaged", {.end = WebEnd::Ok, .status = 200, .body = std::move(damaged)}},
            {"wrong-sized", {.end = WebEnd::Ok, .status = 200, .body = WriteKtx2(low)}},
            {"late", {.end = WebEnd::Ok, .status = 204}}};
    }();
    static Subscription answering;
    static std::string asked;  // for a picture still being made: the painter takes only a few orders at a time
    answering = {};
    if (!asked.empty()) co_await Web::Send({.url = std::exchange(asked, {}), .limit = 120});
    const auto answer = kAnswers.find(words.at(0));
    if (answer == kAnswers.end() && words[0] != "made") throw ArgumentError("No painter answers so");
    if (answer != kAnswers.end())
        answering = Web::Answer([reply = answer->second](const WebRequest& request) -> std::optional<WebReply> {
            if (!request.url.contains("/pictures/") && !request.url.ends_with("picture.ktx2")) return {};
            if (request.url.contains("/pictures/")) asked = request.url;
            return reply;
        });
}

struct Worn {
    std::string event, name;
    const Texture* paint = nullptr;
    bool operator==(const Worn&) const = default;
};
Worn WornNow() {
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    const ZOZizizaData* const livery = truck ? truck->Get<ZOZizizaData>(Where::Below) : nullptr;
    if (!livery) throw Error("No truck that wears paint is in sight");
    return {livery->eventObjectId, livery->liveryTruckName, livery->CachedTexture()};
}
Worn remembered;

Task<> RememberPaint(std::vector<std::string>) {
    remembered = WornNow();
    if (!remembered.paint) throw Error("It wears none");
    co_return;
}
Task<> ExpectPaint(std::vector<std::string>) {
    if (WornNow() != remembered) throw Error("It wears something else");
    co_return;
}

// ---- What the truck wears, and what hangs on the wall

constexpr double kPatience = 10;  // seconds, since pictures come from a server

using Outfit = std::map<std::string, std::string>;  // each saved member, as a text

Outfit OutfitNow() {
    const TruckRoot* const truck = Generator::Trucks::playerTruck.Get();
    Outfit outfit;
    if (!truck) return outfit;
    const auto parts = truck->GetObject().GetAll<ISaveableComponentData>(Where::Below, Inactive::Include);
    for (const auto& [part, members] : SerializationHelper::SaveDataToPropertyMaps(parts))
        if (part != "reward_customSuspension")  // says how the truck stands just now, too
            for (const auto& [member, value] : members) outfit[part + "." + member] = value.Text();
    return outfit;
}
Outfit rememberedOutfit;

std::string WhatDiffers(const Outfit& now) {
    for (const auto& [member, value] : now)
        if (const auto before = rememberedOutfit.find(member); before == rememberedOutfit.end() || before->second != value)
            return fmt::format("{} is {}, and was {}", member, value,
                               before == rememberedOutfit.end() ? "not there" : before->second);
    return now.size() == rememberedOutfit.size() ? "" : "Something of the truck has gone";
}

Task<> RememberOutfit(std::vector<std::string>) {
    rememberedOutfit = OutfitNow();
    if (rememberedOutfit.empty()) throw Error("No truck is in sight");
    co_return;
}
Task<> ExpectOutfit(bool isSame) {
    for (const double latest = Time::Real() + kPatience;; co_await NextFrame()) {
        const Outfit now = OutfitNow();
        const std::string other = WhatDiffers(now);
        if (!now.empty() && other.empty() == isSame) co_return;
        if (Time::Real() > latest) throw Error(isSame ? other : "The truck is as it was");
    }
}

Task<> ExpectPosters(std::vector<std::string> words) {
    const std::set<std::string> wanted(words.begin(), words.end());
    for (const double latest = Time::Real() + kPatience;; co_await NextFrame()) {
        std::set<std::string> shown;
        for (const PosterAssignment* place : Find::All<PosterAssignment>())
            if (place->CurrentTexture()) shown.insert(place->Key());
        if (shown == wanted) co_return;
        if (Time::Real() > latest) throw Error(fmt::format("There are {}", fmt::join(shown, ", ")));
    }
}

const TourStep rememberOutfit{"remember outfit", &RememberOutfit},
    expectOutfit{"expect outfit", [](std::vector<std::string>) { return ExpectOutfit(true); }},
    expectOtherOutfit{"expect other outfit", [](std::vector<std::string>) { return ExpectOutfit(false); }},
    expectPosters{"expect posters", &ExpectPosters};
const TourStep next{"next picture", &NextPicture}, remember{"remember paint", &RememberPaint},
    expectPaint{"expect paint", &ExpectPaint};
const TourStep paintTruck{"paint truck", &PaintTruck}, paintTyres{"paint tyres", &PaintTyres},
    paintFlag{"paint flag", &PaintFlag}, hangPoster{"hang poster", &HangPoster};

}  // namespace
}  // namespace game
