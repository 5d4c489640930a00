#pragma once

#include <utility>

#include "engine/core/event.h"

// Lets several parts of the game slow down or stop game time without knowing of each other:
//     pause_ = Timescale::Set(0);
// The newest request that is still held counts; without any, time runs at its normal speed.
namespace game::Timescale {

// A request for another time scale. It ends when this object is destroyed.
class [[nodiscard]] TimescaleSource {
public:
    TimescaleSource() = default;
    TimescaleSource(TimescaleSource&& other) noexcept : number_(std::exchange(other.number_, 0)) {}
    TimescaleSource& operator=(TimescaleSource&& other) noexcept {
        std::swap(number_, other.number_);
        other.Cancel();
        return *this;
    }
    ~TimescaleSource() { Cancel(); }

    void Cancel();

private:
    friend TimescaleSource Set(float);
    int number_ = 0;
};

TimescaleSource Set(float timescale);  // takes effect late in this frame

float Normal();         // the time scale at the start, or the one that a tester has set
void SetNormal(float);  // doesn't end pauses

inline constinit engine::Event<float> OnTimescaleChange;

}  // namespace game::Timescale
