#pragma once

#include "game/framework/ui/canvas_names.h"

namespace engine {
class Member;
class SceneObject;
}  // namespace engine
namespace engine::ui::doc {
class Button;
class Element;
}  // namespace engine::ui::doc

// Short names that the inspector's files share.
namespace game {

namespace doc = engine::ui::doc;

class BaseInspectableData;
using IInspectable = BaseInspectableData;  // the inspector shows nothing else

}  // namespace game
