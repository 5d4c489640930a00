#pragma once

#include "game/scripting/ide/workspace.h"

// How the script editor presents the game: its colours, the folders of its scripts, what can be made in them, and its pages
// of documentation.
namespace game {

struct IdeBranding {
    std::string title{}, tagline{}, logo{}, welcome{};         // the logo is a data URL of a picture, the welcome Markdown
    std::vector<std::pair<std::string, std::string>> theme{};  // "accent" and "#FFBF13": see ThemeTokens

    static const std::vector<std::string>& ThemeTokens();
};

// What a new file starts from.
struct IdeTemplate {
    std::string id, label{}, description{}, source{}, icon{};
    TextMap files{};  // beside the script, in its folder
};

enum class IdeCreateFlow { Template, Object, None };

struct IdeSection {
    std::string id, title{}, icon{}, folder{}, kind{}, noun{}, description{};
    IdeCreateFlow create = IdeCreateFlow::Template;
    bool canRename = true, canDelete = true;
    std::optional<std::vector<IdeTemplate>> templates{};
};

// A kind of file that can be made beside a script.
struct IdeFileRole {
    std::string id, label{}, icon{}, extension{}, newName{}, starter{}, folder{};

    static std::vector<IdeFileRole> Defaults();
};

struct IdeDoc {
    std::string id, title, icon{}, markdown{};
};

enum class IdeRunSlot { None, Start, Pause, Resume, Stop, Restart };

// A button that runs a command.
struct IdeAction {
    std::string command, icon{}, label{};
    bool primary = false;
    IdeRunSlot slot = IdeRunSlot::None;
};

// What the designer of documents offers.
struct IdeUiDesign {
    struct Device {
        std::string name;
        int width, height;  // pixels
    };
    struct Widget {
        std::string id, label, icon, description, uxml{}, uss{}, cs{};  // added to the document, its sheet and its script
    };
    std::vector<Device> devices = CommonDevices();
    std::vector<Widget> widgets{};

    static std::vector<Device> CommonDevices();
};

struct IdeLayout {
    static constexpr std::size_t MaxLogoChars = 65536;

    IdeBranding branding{};
    std::vector<IdeSection> sections{};
    std::optional<std::vector<IdeTemplate>> samples{};  // for the library
    std::optional<std::vector<IdeFileRole>> roles{};    // none: the usual ones
    std::vector<IdeDoc> docs{};
    std::vector<IdeAction> actions{};
    std::optional<IdeUiDesign> ui{};  // none: there is no designer
    bool apiReference = true, allFiles = true;

    Json::Map ToMap() const;
};

}  // namespace game
