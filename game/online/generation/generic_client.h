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
    std::string previousEventId = {};                  // the result that an edit changes
    std::vector<engine::Parse::Map> editStrokes = {};  // marks that limit an edit; none: it may change everything
};

namespace AIGenericClient {

using engine::Cancel;
using engine::Task;
using engine::Parse::Map;

// Used for all orders until they are changed.
inline Map SelectedPills;    // chosen options
inline Map Context;          // "truckName", "logoText", "referenceImageUrl"
inline std::string BaseKey;  // key of the picture that a new one is based on

inline std::optional<engine::Vec3> SelectedRotation;  // of the chosen options together; kept for the screens

inline constinit engine::Event<int> OnEstimateReceived;  // seconds

// These return the id of the new event.
Task<Response<std::string>> Generate(GenericOrder, Cancel = {});
Task<Response<std::string>> Edit(GenericOrder, Cancel = {});        // fails without a previous event
Task<Response<std::string>> EditOrSeed(GenericOrder, Cancel = {});  // without a previous event, it starts from BaseKey

// Works once for each event that was ordered since the game started. After that, the picture is in the file cache.
Task<Response<std::shared_ptr<AIGenericEvent>>> WaitForResult(std::string eventId, Cancel = {});

std::string NormalizeMaskKey(std::string_view);  // " Left Door!" is left_door

}  // namespace AIGenericClient
}  // namespace game
