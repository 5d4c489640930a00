#pragma once

#include <string>
#include <string_view>

// Resets something to its state at the start, between two test runs in the same game. Declare one beside the thing that it
// resets:
//     const SnagwireTestResetAttribute reset{"Watches", [] { All().clear(); }};
namespace game {

class SnagwireTestResetAttribute {
public:
    SnagwireTestResetAttribute(std::string_view name, void (*reset)());
    // The function stays registered until the program ends
    SnagwireTestResetAttribute(const SnagwireTestResetAttribute&) = delete;

    struct Outcome {
        int called = 0;
        std::string errors;  // "Watches: why; ", for each that failed
    };
    static Outcome InvokeAll();  // main thread

private:
    std::string_view name_;
    void (*reset_)();
    const SnagwireTestResetAttribute* next_;
};

}  // namespace game
