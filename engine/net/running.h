#pragma once

#include <functional>

namespace engine {

// Something with threads or blocked callers, which must end before the program does. Any thread may make one.
class Running {
public:
    explicit Running(std::function<void()> stop);  // must own what it uses, since it may still run when this object has gone
    ~Running();
    Running(const Running&) = delete;

    static void Open();
    static void StopAll();  // also ends everything that starts later, until Open is called

private:
    int id_;
};

}  // namespace engine
