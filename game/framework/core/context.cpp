#include "game/framework/core/context.h"

#include <cxxabi.h>

#include <cstdlib>

#include "engine/core/log.h"
#include "game/framework/localization/localizer.h"

using namespace engine;

namespace game {
namespace {

Context* currentContext = nullptr;

std::string FullName(const std::type_info& type) {
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                           &std::free);
    return name.get();
}

}  // namespace

IoCExceptionTypeNotBound::IoCExceptionTypeNotBound(const std::type_info& type)
    : IoCException("Unable to find type binding for " + FullName(type) + ".") {}

Context::Context(bool isCurrentContext) {
    if (isCurrentContext) currentContext = this;
}

Context& Context::Current() {
    static Context& defaultContext = *new Context(false);  // never freed: services may ask for others until the very end
    return currentContext ? *currentContext : defaultContext;
}

std::shared_ptr<void> Context::Find(const std::type_info& type, bool must) {
    if (type == typeid(ILocalizer) && !bindings_.contains(type)) Bind<ILocalizer>(std::make_shared<Localizer>());
    const auto binding = bindings_.find(type);
    if (binding == bindings_.end()) {
        if (must) Log::Exception(std::make_exception_ptr(IoCExceptionTypeNotBound(type)));
        return nullptr;
    }
    try {
        return binding->second();
    } catch (...) {
        throw IoCBindingActivationException("Failed to create binding instance.", std::current_exception());
    }
}

}  // namespace game
