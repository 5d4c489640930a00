#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace game {

// Common weights. Any other number works, too.
namespace ProgressWeight {
inline constexpr int Tiny = 5, Small = 10, Medium = 25, Large = 50, Huge = 75;
}

// How far a long load is. Whoever does a part of it sets their own event, and the whole reads as the weighted mean of its parts:
//     const auto whole = ProgressEvent::CreateTracker("Arena");
//     whole->onProgress = [](float done) { ... };
//     whole->RegisterEvent("Ground", ProgressWeight::Large)->SetProgress(0.5f);
class ProgressEvent : public std::enable_shared_from_this<ProgressEvent> {
public:
    static std::shared_ptr<ProgressEvent> CreateTracker(std::string name);
    // The event counts as long as the caller keeps it
    std::shared_ptr<ProgressEvent> RegisterEvent(std::string name, int weight);

    float Progress() const;   // 0 to 1
    void SetProgress(float);  // throws if the event consists of parts

    const std::string name;
    std::function<void(float)> onProgress;  // called after each change, also of a part

private:
    ProgressEvent(std::string name, int weight) : name(std::move(name)), weight_(weight) {}
    void Tell() const;

    const int weight_;
    float progress_ = 0;
    std::weak_ptr<ProgressEvent> whole_;
    std::vector<std::shared_ptr<ProgressEvent>> parts_;
};

}  // namespace game
