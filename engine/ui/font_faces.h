#pragma once

#include <memory>
#include <span>

#include "engine/ui/face.h"
#include "engine/ui/font.h"

namespace engine::ui {

// The way for texts to what lies behind a font.
std::span<const std::shared_ptr<Face>> FacesOf(const Font&);

}  // namespace engine::ui
