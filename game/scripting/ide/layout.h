#pragma once

#include "game/scripting/host/ui/markup.h"
#include "game/scripting/ide/workspace.h"

// How the script editor presents the game: its colours, the folders of its scripts, what can be made in them, and its pages
// of documentation.
namespace game {

struct IdeBranding {
    std::string title{}, tagline{}, logo{}, welcome{};         // the logo is a data URL of a picture, the welcome Markdown
    std::vector<std::pair<std::string, std::string>> theme{};  // "accent" and "#FFBF13": see ThemeTokens

    static const std::vector<std::string>& ThemeTokens();
};

// A template for new files.
struct IdeTemplate {
    std::string id, label{}, description{}, source{}, icon{};
    TextMap files{};  // files beside the script, in its folder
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

struct IdeUiDevice {
    std::string name;
    int width, height;  // pixels
    int insetLeft = 0, insetTop = 0, insetRight = 0, insetBottom = 0;

    static std::vector<IdeUiDevice> Common();
};

struct IdeUiFont {
    std::string id, label{};  // documents choose it by the class "font-" and its id
    bool web = false;         // the page can have the file
};

// A ready-made widget that can be added to the document, its sheet and its script.
struct IdeUiWidget {
    std::string id, label, icon, description, uxml{}, uss{}, cs{};
};

struct IdeUiRect {
    float x, y, w, h;  // shares of the screen
    std::string label{};
};

// Elements and widgets that the document designer offers.
struct IdeUiDesign {
    std::optional<std::vector<std::string>> elements{};  // none: all that documents may hold
    std::vector<IdeUiDevice> devices{};
    int referenceWidth = 1280, referenceHeight = 720;  // the screen that sizes in documents are meant for
    float match = 0.5f;         // how sizes on other screens are scaled: 0 by their width, 1 by their height
    std::string narrowClass{};  // class that the root gets on a narrow screen
    std::vector<IdeUiFont> fonts{};
    std::vector<IdeUiWidget> widgets{};
    std::string themeUss{};                                // a sheet that all documents start from
    bool render = false;                                   // the game draws previews
    std::vector<IdeUiRect> reserved{};                     // areas that the game needs for its own controls
    float maxInputShare = UiLimits().maxInputScreenShare;  // share of the screen that a single control may cover
};

struct IdeLayout {
    static constexpr std::size_t MaxLogoChars = 65536;

    IdeBranding branding{};
    std::vector<IdeSection> sections{};
    std::optional<std::vector<IdeTemplate>> samples{};  // templates that the library shows
    std::optional<std::vector<IdeFileRole>> roles{};    // none: the usual ones
    std::vector<IdeDoc> docs{};
    std::vector<IdeAction> actions{};
    std::optional<IdeUiDesign> ui{};  // none: there is no designer
    bool apiReference = true, allFiles = true;

    Json::Map ToMap() const;
    std::string ToJson() const { return Json(ToMap()).Serialize(); }
};

}  // namespace game
