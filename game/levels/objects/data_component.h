#pragma once

// Includes for the source files of data components: descriptions, inspector rows, and the scene. Not for headers.

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/inspector/attributes.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/scene/check_argument.h"

using namespace engine;
using namespace game::InspectorControlFactory;
