#pragma once

#include <memory>

namespace engine {

class Hardware;

// Listens to the window and to the machine, and passes on what concerns the game.
class SystemWatch {
public:
    SystemWatch();
    ~SystemWatch();

    void BeginFrame();

private:
    void TakeWindowEvents();
    void TellFocus();
    void TellSleep();
    void TellLowMemory();

    std::unique_ptr<Hardware> hardware_;  // only set if there is a window
    bool focused_ = true, slept_ = false, memoryIsLow_ = false;
    double asleep_, tellsLowMemoryAt_ = 0;
};

}  // namespace engine
