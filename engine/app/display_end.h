#pragma once

namespace engine {

// When the desktop's session ends, its X server goes, and Xlib would end the program on the spot: whatever is not saved yet
// would be lost. After this the program lives on without a display, and ends itself.
void OutliveDisplay();
bool DisplayIsGone();  // nothing may be asked of the window then, not even that it closes

}  // namespace engine
