#pragma once

#include <functional>

#include "game/scripting/ide/layout.h"

namespace game {

struct IdeLibraryFile {
    std::string name, content;
};

struct IdeLibraryItem {
    std::string id, title{}, kind{}, group{}, description{}, icon{};
    std::vector<IdeLibraryFile> files{};
    std::optional<Json::Map> api{};  // describes a type or an event

    bool Matches(std::string_view query) const;  // ignores letter case; "" matches all
    Json::Map ToMap(std::string_view sourceId, bool withFiles) const;
};

// Ready-made material that an author can look through. Asked on worker threads.
class IIdeLibrarySource {
public:
    virtual ~IIdeLibrarySource() = default;

    struct Card {
        std::string id, title, icon, description;
    };
    virtual const Card& About() const = 0;
    virtual std::vector<IdeLibraryItem> List(std::string_view query) = 0;  // the items may lack their files
    virtual std::optional<IdeLibraryItem> Item(std::string_view id) = 0;
};
using IdeLibrarySources = std::vector<std::shared_ptr<IIdeLibrarySource>>;

// The types and events that scripts can use.
class ApiLibrarySource final : public IIdeLibrarySource {
public:
    using Reference = std::function<Json::List()>;
    ApiLibrarySource(Reference types, Reference events) : types_(std::move(types)), events_(std::move(events)) {}

    const Card& About() const override;
    std::vector<IdeLibraryItem> List(std::string_view query) override;  // also finds types by the names of their members
    std::optional<IdeLibraryItem> Item(std::string_view id) override;

private:
    std::vector<IdeLibraryItem> Items() const;

    Reference types_, events_;
};

// The templates and samples of a layout, which is asked anew each time.
class TemplateLibrarySource final : public IIdeLibrarySource {
public:
    TemplateLibrarySource(std::function<IdeLayout()> layout, std::string scriptExtension)
        : layout_(std::move(layout)), extension_(std::move(scriptExtension)) {}

    bool HasItems() const { return !Items().empty(); }
    const Card& About() const override;
    std::vector<IdeLibraryItem> List(std::string_view query) override;
    std::optional<IdeLibraryItem> Item(std::string_view id) override;

private:
    std::vector<IdeLibraryItem> Items() const;

    std::function<IdeLayout()> layout_;
    std::string extension_;
};

// "My Mode!" becomes "My_Mode": letters and digits stay.
std::string FileStemOf(std::string_view name, std::string_view ifNothingIsLeft);

}  // namespace game
