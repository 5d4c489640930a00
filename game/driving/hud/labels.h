#pragma once

#include <string>

namespace engine {
class Material;
}
namespace engine::ui::sprite {
class Figure;
}

namespace game {

std::string Grouped(int number);  // "12,450"; empty for 0

void SetMaterial(engine::ui::sprite::Figure&, engine::Material*);  // for all that it draws; nullptr changes nothing

}  // namespace game
