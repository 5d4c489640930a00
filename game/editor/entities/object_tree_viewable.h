#pragma once

#include "game/framework/localization/language_key.h"

namespace game {

// The base of things that an object tree can list.
class IObjectTreeViewable {
public:
    virtual ~IObjectTreeViewable() = default;

    virtual bool IsDropTarget() const = 0;
    virtual bool CanBeSelectedInHierarchy() const = 0;
    virtual bool CanBeShownInHierarchy() const = 0;
    virtual bool IsEnabledInHierarchy() const = 0;
    virtual LanguageKey TreeName() const = 0;  // the label of its row
};

}  // namespace game
