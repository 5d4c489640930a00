#pragma once

#include <cstdint>

// OpenGL's state, as the files of this folder have set it. Each change costs time, so they compare first.
namespace engine::device {

void StartState();
void StopState();
void StopStream();

void BindFrame(uint32_t frame);  // makes it the target of the next draws
void ForgetFrame();              // other code has bound another framebuffer

void ConvertColours(bool);  // whether colours are converted when they are written to a target. The next draw sets it again

// While it exists, there is no clip: clears and copies would be cut by it.
struct WithoutClip {
    WithoutClip();
    ~WithoutClip();
};

void BindToEdit(uint32_t target, uint32_t texture);
void ForgetTexture(uint32_t texture);

}  // namespace engine::device
