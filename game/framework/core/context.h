#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <typeinfo>

#include "engine/core/error.h"
#include "engine/core/task.h"

namespace game {

struct IoCException : engine::Error {
    using Error::Error;
};
struct IoCExceptionTypeNotBound : IoCException {
    explicit IoCExceptionTypeNotBound(const std::type_info&);
};
struct IoCBindingActivationException : IoCException {
    using IoCException::IoCException;
};

// Knows who serves an interface, for code that cannot be handed it:
//     Context::Current().Bind<ILocalizer>(std::make_shared<Localizer>());
//     if (auto localizer = Context::Current().Get<ILocalizer>()) localizer->Set(label, key);
// Only the exact type counts. A new binding takes the place of the old one.
class Context {
public:
    explicit Context(bool isCurrentContext = true);  // the current one must outlive all who ask it
    Context(const Context&) = delete;

    static Context& Current();

    template <class T> void Bind(std::shared_ptr<T> singleton) {
        if (!singleton) throw engine::NullArgument("singleton");
        bindings_[typeid(T)] = [singleton = std::move(singleton)] { return singleton; };
    }
    template <class T> void Bind(std::function<std::shared_ptr<T>()> activator) {  // called at every look-up
        if (!activator) throw engine::NullArgument("activator");
        bindings_[typeid(T)] = [activator = std::move(activator)] { return activator(); };
    }

    // If the context has no such service, both return null, and Get also logs it. They throw if a factory fails.
    template <class T> std::shared_ptr<T> Get() { return std::static_pointer_cast<T>(Find(typeid(T), true)); }
    template <class T> std::shared_ptr<T> TryGet() { return std::static_pointer_cast<T>(Find(typeid(T), false)); }
    template <class T> bool IsBound() const { return bindings_.contains(typeid(T)); }
    // Waits until the current context has such a service
    template <class T> static engine::Task<std::shared_ptr<T>> WaitFor() {
        while (!Current().IsBound<T>()) co_await engine::RealSeconds(0.1);
        co_return Current().Get<T>();
    }

private:
    std::shared_ptr<void> Find(const std::type_info&, bool must);

    std::map<std::type_index, std::function<std::shared_ptr<void>()>> bindings_;
};

}  // namespace game
