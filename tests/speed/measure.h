#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "engine/app/application.h"
#include "engine/core/loop.h"

namespace game::speed {

double Cpu();   // seconds of this process, all threads
double Wall();  // seconds
double Median(int runs, const std::function<double()>& measure);

// Prints one line of the table: the measured value, and the one that we want.
void Say(std::string_view work, double today, double wanted, std::string_view unit);

// A game without a window, whose frames are stepped by hand. One for each process.
class Game {
public:
    explicit Game(bool pictures);
    ~Game();

    static void Frame(double step = 1 / 60.0) { engine::Loop::Step(step); }
    static void Run(double seconds, double step = 1 / 60.0) {
        for (double t = 0; t < seconds; t += step) Frame(step);
    }

private:
    std::string folder_;
};

// The measurements, by the names that tools/speed takes.
void Race();
void Replay();
void Picture();
void Props();
void Heaps();
void Arenas();
void Scripts();
void Watch();

// The race again, begun a hair differently: what breaks is chance, and costs up to a third more in one drive than in another.
void Drive(int number);

// Lines for tools/cameras, from a place of its list.
void ShowHowCamerasFare(const std::string& place, double seconds, int runs);

}  // namespace game::speed
