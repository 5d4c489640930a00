#include "game/online/generation/generation_config.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/cloud_functions.h"

using namespace engine;

namespace game::AIGenericClient {
namespace {

using Parse::Data;
using Parse::Map;

constexpr const char *kStored = "ai_generation_config_v1", *kStoredPills = "ai_pills_";  // preferences
constexpr double kPatience = 20;

// All that the backend has said. A model is named by the hash of its shape, by its name and by an id.
struct Placement {
    std::string key, label;
    static void Describe(Type<Placement>& t) {
        t.Name("PlacementOptionJson").Storable();
        t.Field("Key", &Placement::key);
        t.Field("Label", &Placement::label);
    }
};
struct Model {
    std::string key;
    std::vector<Placement> options;
    static void Describe(Type<Model>& t) {
        t.Name("PlacementEntryJson").Storable();
        t.Field("Key", &Model::key);
        t.Field("Options", &Model::options);
    }
};
struct Target {
    std::string key;
    PillGroups groups;
    static void Describe(Type<Target>& t) {
        t.Name("PillTargetJson").Storable();
        t.Field("Target", &Target::key);
        t.Field("Groups", &Target::groups);
    }
};
struct Offer {
    std::vector<Model> placements;
    std::vector<Target> pills;
    static void Describe(Type<Offer>& t) {
        t.Name("GenerationConfigCacheJson").Storable();
        t.Field("Placements", &Offer::placements);
        t.Field("Pills", &Offer::pills);
    }
};
struct PillList {
    PillGroups groups;
    static void Describe(Type<PillList>& t) {
        t.Name("PillGroupListJson").Storable();
        t.Field("Groups", &PillList::groups);
    }
};

std::optional<Offer> offer;
bool isPrefetched = false;
std::optional<Promise<>> fetching;

template <class T> std::optional<T> ReadStored(const std::string& key) {
    const std::string text = Preferences::Text(key);
    if (text.empty()) return {};
    try {
        return FromJson<T>(text);
    } catch (const FormatError& error) {
        Log::Warning(fmt::format("[AIGenericClient] The stored {} cannot be read: {}", key, error.what()));
        return {};
    }
}

std::string ModelKey(std::string_view text) {
    std::string key(Trim(text));
    for (char& c : key)
        if (c >= 'A' && c <= 'Z') c = char(c + 32);
    return key;
}

Offer ReadOffer(const Map& answer) {
    Offer read;
    for (const Data& model : answer["placements"].List()) {
        std::vector<Placement> places;
        for (const Data& place : model["placements"].List())
            if (place["key"] && place["label"])
                places.push_back({Conversion::TextOf(place["key"]), Conversion::TextOf(place["label"])});
        for (const char* name : {"fbxHash", "prefabName", "id"})
            if (const std::string key = ModelKey(model[name].Text()); !key.empty() && !places.empty())
                read.placements.push_back({key, places});
    }
    for (const auto& [target, value] : answer["pills"].Map())
        read.pills.push_back({target, ParsePillGroups(value.Map().Has("groups") ? value["groups"] : value)});
    return read;
}

// All who ask meanwhile wait for the same answer.
Task<> Fetch() {
    if (fetching) {
        const Promise<> running = *fetching;
        co_await running;
        co_return;
    }
    const Promise<> own = fetching.emplace();
    const auto answer = co_await ParseUtil::CallWithin<Map>(kPatience, "AI_GetGenerationConfig");
    if (answer.Success()) {
        offer = ReadOffer(answer.Value());
        Preferences::Set(kStored, ToJson(*offer));
        isPrefetched = true;
    } else {
        Log::Warning("[AIGenericClient] AI_GetGenerationConfig failed: " + ParseUtil::WhyFailed(answer));
    }
    fetching.reset();
    own.TrySet();
}

void Store(const std::string& targetKey, const PillGroups& groups) {
    Preferences::Set(kStoredPills + targetKey, ToJson(PillList{groups}));
}

}  // namespace

// After a failure, the next call tries again.
Task<> PrefetchGenerationConfig(bool force) {
    if (isPrefetched && !force) co_return;
    if (!offer) offer = ReadStored<Offer>(kStored);
    if (offer) Fetch().Forget();
    else co_await Fetch();
}

std::optional<Placements> GetCachedPlacements(std::string_view fbxHash, std::string_view truckModelName) {
    if (!offer) return {};
    for (const std::string_view name : {fbxHash, truckModelName}) {
        const auto found = std::ranges::find(offer->placements, ModelKey(name), &Model::key);
        if (found == offer->placements.end()) continue;
        Placements placements;
        for (const auto& [key, label] : found->options) placements.emplace_back(key, label);
        return placements;
    }
    return {};
}

// ---- Pills

PillGroups ParsePillGroups(const Data& value) {
    const auto text = [](const Data& from, const char* key) { return Conversion::TextOf(from[key]); };
    const auto number = [](const Data& from, const char* key) { return float(Conversion::AsNumber(from[key]).Number()); };
    PillGroups groups;
    for (const Data& from : value.List()) {
        PillGroup group{text(from, "key"), text(from, "label"), {}};
        if (group.Key.empty()) continue;
        for (const Data& one : from["options"].List()) {
            if (one.GetKind() != Data::Kind::Map) continue;
            PillOption& option = group.Options.emplace_back();
            option.Key = text(one, "key"), option.Label = text(one, "label");
            option.Snippet = text(one, "snippet"), option.Note = text(one, "note");
            if (const Data& turn = one["rotation"]; turn.GetKind() == Data::Kind::Map)
                option.Rotation = Vec3{number(turn, "pitch"), number(turn, "yaw"), number(turn, "roll")};
            if (const float fov = number(one, "fov"); fov > 0) option.Fov = fov;
            option.SvgPath = text(one, "svgPath");
            option.SvgWidth = number(one, "svgWidth"), option.SvgHeight = number(one, "svgHeight");
            for (const Data& variation : one["variations"].List())
                option.Variations.push_back({text(variation, "key"), text(variation, "label"), text(variation, "snippet")});
        }
        groups.push_back(std::move(group));
    }
    return groups;
}

std::optional<PillGroups> TryGetPrefetchedPills(std::string_view targetKey) {
    if (!offer) return {};
    const auto found = std::ranges::find(offer->pills, targetKey, &Target::key);
    return found == offer->pills.end() ? std::nullopt : std::optional(found->groups);
}

std::optional<PillGroups> LoadCachedPills(std::string_view targetKey) {
    if (targetKey.empty()) return {};
    auto stored = ReadStored<PillList>(kStoredPills + std::string(targetKey));
    return stored ? std::optional(std::move(stored->groups)) : std::nullopt;
}

Task<Response<PillGroups>> GetPills(std::string targetKey, Cancel cancel) {
    if (targetKey.empty()) co_return Error("targetKey is required");
    std::optional<PillGroups> groups = TryGetPrefetchedPills(targetKey);
    if (!groups) {
        const auto answer = co_await ParseUtil::CallWithin<Map>(10, "AI_GetPills", {{"targetKey", targetKey}}, cancel);
        if (!answer.Success()) co_return answer.Typeless();
        groups = ParsePillGroups(answer.Value()["groups"]);
    }
    Store(targetKey, *groups);
    co_return *std::move(groups);
}

// ---- Types

void PillVariation::Describe(Type<PillVariation>& t) {
    t.Name("PillVariation").Storable();
    t.Field("Key", &PillVariation::Key);
    t.Field("Label", &PillVariation::Label);
    t.Field("Snippet", &PillVariation::Snippet);
}
void PillOption::Describe(Type<PillOption>& t) {
    t.Name("PillOption").Storable();
    t.Field("Key", &PillOption::Key);
    t.Field("Label", &PillOption::Label);
    t.Field("Snippet", &PillOption::Snippet);
    t.Field("Note", &PillOption::Note);
    t.Field("Rotation", &PillOption::Rotation);
    t.Field("Fov", &PillOption::Fov);
    t.Field("SvgPath", &PillOption::SvgPath);
    t.Field("SvgWidth", &PillOption::SvgWidth);
    t.Field("SvgHeight", &PillOption::SvgHeight);
    t.Field("Variations", &PillOption::Variations);
}
void PillGroup::Describe(Type<PillGroup>& t) {
    t.Name("PillGroup").Storable();
    t.Field("Key", &PillGroup::Key);
    t.Field("Label", &PillGroup::Label);
    t.Field("Options", &PillGroup::Options);
}

}  // namespace game::AIGenericClient
