#pragma once

#include <string>
#include <string_view>
#include <vector>

// The rule of all lists of the editor: each filter has an id, each item knows the ids that hide it, and it is shown while
// there are none.
namespace game {

class IFilterableContent {
public:
    virtual ~IFilterableContent() = default;
};

class ICategoryFilterable : public virtual IFilterableContent {
public:
    virtual std::string Category() const = 0;
};

class ISearchFilterable : public virtual IFilterableContent {
public:
    virtual std::string SearchableName() const = 0;
};

class IFilterableItem {
public:
    virtual ~IFilterableItem() = default;

    virtual bool IsHiddenByAnyFilter() const = 0;
    virtual bool IsHiddenByFilter(std::string_view id) const = 0;
    virtual void SetHiddenByFilter(std::string_view id, bool hidden) = 0;
};

// An item that stores its filter ids itself. Letter case is ignored.
class FilterState : public IFilterableItem {
public:
    bool IsHiddenByAnyFilter() const override { return !filters_.empty(); }
    bool IsHiddenByFilter(std::string_view id) const override;
    void SetHiddenByFilter(std::string_view id, bool hidden) override;

protected:
    virtual void UpdateVisibility() {}  // called when the filter ids have changed

private:
    std::vector<std::string> filters_;
};

bool EqualsIgnoringCase(std::string_view, std::string_view);

}  // namespace game
