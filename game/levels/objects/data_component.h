#pragma once

// What the source file of every data component needs: its description, its rows, and the scene around it. Not for headers.

#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/attributes.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/control_factory.h"
#include "game/RuntimeEditor/package_runtime_editor/inspector/presets/asset_options.h"
#include "game/RuntimeEditor/package_runtime_editor/names.h"
#include "game/framework/scene/check_argument.h"
#include "game/rendering/property_blocks.h"

using namespace engine;
using namespace VYRGames::RuntimeEditor::Inspector::InspectorControlFactory;
