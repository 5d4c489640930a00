#pragma once

#include <cstdint>

// What the files of this folder share: OpenGL keeps much state, and each change of it costs.
namespace engine::device {

void StartState();
void StopState();
void StopStream();

void BindFrame(uint32_t frame);  // to draw into
void ForgetFrame();              // somebody bound another one

void ConvertColours(bool);  // on their way into a target, until the next draw sets it again

// Clears and copies would heed the clip. Lifts it while this lives.
struct WithoutClip {
    WithoutClip();
    ~WithoutClip();
};

void BindToEdit(uint32_t target, uint32_t texture);
void ForgetTexture(uint32_t texture);

}  // namespace engine::device
