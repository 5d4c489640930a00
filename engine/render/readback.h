#pragma once

namespace engine {

void PollReadbacks();  // call it once a frame: hands over the pictures that have arrived

}  // namespace engine
