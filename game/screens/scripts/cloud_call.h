#pragma once

#include "game/scripting/assistant/cloud_backend.h"

namespace game {

// The assistant's way to the backend, for whoever is signed in. Any thread may call.
void CallCloudForAssistant(std::string function, Json::Map parameters, engine::Cancel, CloudAiBackend::Done);

}  // namespace game
