#pragma once

#include <source_location>

namespace engine {

struct ScopeProbe {
    void (*enter)(const char* name, const std::source_location&) = nullptr;
    void (*leave)() = nullptr;
};
inline constinit ScopeProbe scopeProbe;

// Names a stretch of work inside a function, for whoever looks for what takes time:
//     const ProfilerScope scope("Shadows");
// A profiler sees it until the end of the block. While none looks, this costs a comparison.
class ProfilerScope {
public:
    explicit ProfilerScope(const char* name, std::source_location place = std::source_location::current())
        : leave_(scopeProbe.leave) {
        if (scopeProbe.enter) scopeProbe.enter(name, place);
    }
    ~ProfilerScope() {
        if (leave_) leave_();
    }
    ProfilerScope(const ProfilerScope&) = delete;

private:
    void (*leave_)();
};

}  // namespace engine
