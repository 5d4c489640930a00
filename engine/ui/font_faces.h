#pragma once

#include <memory>
#include <span>

#include "engine/ui/face.h"
#include "engine/ui/font.h"

namespace engine::ui {

// Lets texts reach the faces behind a font.
std::span<const std::shared_ptr<Face>> FacesOf(const Font&);

}  // namespace engine::ui
