#pragma once

namespace engine {

void PollReadbacks();  // once a frame: those that have arrived are handed over

}  // namespace engine
