#pragma once

#include <string>
#include <string_view>

// What is put back to how it was at the start, between two test runs in one game. Beside what it resets:
//     const SnagwireTestResetAttribute reset{"Watches", [] { All().clear(); }};
namespace game {

class SnagwireTestResetAttribute {
public:
    SnagwireTestResetAttribute(std::string_view name, void (*reset)());
    SnagwireTestResetAttribute(const SnagwireTestResetAttribute&) = delete;  // it stays for good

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
