#pragma once

#include "game/screens/designer/generation_wait.h"
#include "game/screens/designer/zo_ziziza_generator_ui.h"

namespace game {

// While one exists, the screen waits for the backend: nothing else can be started, and a spinner counts down.
class ZOZizizaGeneratorUI::Generating {
public:
    explicit Generating(ZOZizizaGeneratorUI&);
    Generating(const Generating&) = delete;
    ~Generating();

private:
    engine::Ref<ZOZizizaGeneratorUI> screen_;

public:
    GenerationWait wait;
};

}  // namespace game
