#include "game/framework/qa/snagwire_element.h"

#include <set>

#include "engine/core/log.h"

namespace game {
namespace {

std::vector<const ISnagwireElementProvider*>& Providers() {
    static auto* const all = new std::vector<const ISnagwireElementProvider*>;
    return *all;
}

}  // namespace

bool SnagwireElement::IsInteractableRole(SnagwireElementRole role) {
    using enum SnagwireElementRole;
    return role == Button || role == Toggle || role == Slider || role == TextField || role == ListItem || role == Tab;
}

ISnagwireElementProvider::ISnagwireElementProvider() { Providers().push_back(this); }
ISnagwireElementProvider::~ISnagwireElementProvider() { std::erase(Providers(), this); }

std::vector<SnagwireElement> ISnagwireElementProvider::CollectAll() {
    std::vector<SnagwireElement> all;
    for (const ISnagwireElementProvider* const provider : Providers()) {
        const std::size_t before = all.size();
        try {
            provider->CollectElements(all);
        } catch (const std::exception& failure) {
            all.resize(before);
            engine::Log::Warning(std::string("[UIAutomation] Elements are missing: ") + failure.what());
        }
    }
    std::set<std::string> ids;
    std::erase_if(all, [&](const SnagwireElement& one) { return one.id.empty() || !ids.insert(one.id).second; });
    return all;
}

}  // namespace game
