#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/core/shapes.h"
#include "game/framework/core/response.h"
#include "game/online/generation/records.h"

// Has the backend make flags, logos, posters and tyres:
//     const auto id = co_await AIGenericClient::Generate({.targetKey = "flag", .promptTemplate = "flag_generate",
//                                                         .userPrompt = "a skull", .outputSize = {1024, 512}}, Life());
//     const auto made = co_await AIGenericClient::WaitForResult(id.Value(), Life());
//     const auto picture = co_await AIGenericClient::LoadEventTexture(made.Value(), Life());   // generic_images.h
namespace game {

struct GenericOrder {
    std::string targetKey = {}, promptTemplate = {};  // both are needed
    std::string userPrompt = {}, maskKey = {};
    engine::Size outputSize = {1024, 1024};
    std::string previousEventId = {};                  // what an edit starts from
    std::vector<engine::Parse::Map> editStrokes = {};  // where it may change that; none: everywhere
};

namespace AIGenericClient {

using engine::Cancel;
using engine::Task;
using engine::Parse::Map;

// For the next orders, until somebody sets them anew.
inline Map SelectedPills;    // chosen options
inline Map Context;          // "truckName", "logoText", "referenceImageUrl"
inline std::string BaseKey;  // of a picture that a new one starts from

inline std::optional<engine::Vec3> SelectedRotation;  // of the chosen options together; kept for the screens

inline constinit engine::Event<int> OnEstimateReceived;  // seconds

// The id of the new event.
Task<Response<std::string>> Generate(GenericOrder, Cancel = {});
Task<Response<std::string>> Edit(GenericOrder, Cancel = {});        // fails without a previous event
Task<Response<std::string>> EditOrSeed(GenericOrder, Cancel = {});  // without one it starts from BaseKey

// Once for each event that was ordered since the game started. Then its picture lies in the file cache.
Task<Response<std::shared_ptr<AIGenericEvent>>> WaitForResult(std::string eventId, Cancel = {});

std::string NormalizeMaskKey(std::string_view);  // " Left Door!" is left_door

}  // namespace AIGenericClient
}  // namespace game
