#pragma once

namespace engine::ui {

// Large and small letters of the Latin, Greek and Cyrillic scripts. Others stay as they are.
char32_t Capital(char32_t);
char32_t Small(char32_t);

}  // namespace engine::ui
