#pragma once

#include <cstddef>
#include <deque>
#include <exception>
#include <functional>
#include <initializer_list>
#include <mutex>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/types/value.h"

namespace game {

// Hands items on to one listener, and remembers the last ones for a report. Any thread.
template <class T> class Subscriber {
public:
    static constexpr std::size_t kKept = 500;

    void Invoke(T data) {
        std::function<void(const T&)> listener;
        {
            const std::lock_guard lock(mutex_);
            previous_.push_back(data);
            if (previous_.size() > kKept) previous_.pop_front();
            listener = listener_;
        }
        if (listener) listener(data);
    }
    void Listen(std::function<void(const T&)> listener) {
        const std::lock_guard lock(mutex_);
        listener_ = std::move(listener);
    }
    std::vector<T> Previous() const {
        const std::lock_guard lock(mutex_);
        return {previous_.begin(), previous_.end()};
    }

private:
    mutable std::mutex mutex_;
    std::deque<T> previous_;
    std::function<void(const T&)> listener_;
};

// Leaves traces of what happened, for whoever has to find out later why it went wrong. Any thread.
namespace Bug {

enum class BreadcrumbType { Navigation, Request, Process, Log, User, State, Error, Manual };
enum class Severity { Info, Warning, Error };

using Facts = std::vector<std::pair<std::string, engine::Value>>;  // in the order in which they are shown

struct BreadcrumbArgs {
    std::string message;
    BreadcrumbType type;
    Facts metadata;
};
struct TagArgs {
    std::string key;
    engine::Value value;
    std::string group;
};

// Logs "garage.cpp:Open:120 message", and gives that text.
std::string Line(std::string_view message = {}, std::source_location caller = std::source_location::current());

//     Bug::Breadcrumb("level loaded", {{"level", name}, {"seconds", seconds}});
void Breadcrumb(std::string_view message, Facts = {});
void Breadcrumb(std::string_view message, BreadcrumbType, Facts = {});
void Breadcrumb(std::exception_ptr);        // an exception that was caught, with those nested in it
void Report(std::exception_ptr, Severity);  // notes an exception that should never happen
void SetTag(std::string_view key, engine::Value, std::string_view group = "app");

extern Subscriber<BreadcrumbArgs> OnBreadcrumb;
extern Subscriber<TagArgs> OnSetTag;

}  // namespace Bug
}  // namespace game
