#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/object.h"
#include "engine/ui/doc/controls.h"

namespace engine {
class Texture;
}

namespace game {

class PlacementPillRow;
class PromptTypeToggle;

// The texts and options for designing paint. It reports every change, but decides nothing. The texts stay when the document
// is closed and shown again.
class ZOZizizaInputPanel {
public:
    enum class EditAction { Edit, Remove, Regen };
    enum class PaintTool { Brush, Line, Eraser };
    template <class T> using Ptr = engine::ui::doc::Ptr<T>;
    using Option = std::pair<std::string, std::string>;  // key and label

    static constexpr const char* CustomPlacementKey = "custom";

    struct Hooks {
        std::function<void(const std::string&)> truckNameChanged, styleChanged, editPromptChanged;
        std::function<void(EditAction)> actionPressed;
        std::function<void()> renamePressed, renameSaved, undo, resultUndo, resultRedo;
        std::function<void(float)> brushSizeChanged;
        std::function<void(PaintTool)> paintToolChanged;
        std::function<void(bool)> mirrorToggled, squareToggled;
        std::function<void()> upload, camera, clearReference, panelPictures;
        std::function<void()> featureToggleChanged, tyreRegionChanged;
    } hooks;

    // The parts of the panel that are visible. If there are none, the panel is hidden.
    struct Sections {
        bool fields = false;  // truck name, style, placement
        bool editActions = false, editName = false, editPrompt = false, editUpload = false;
        bool floatingUndo = false, brushSize = false, tyreRegions = false, resultHistory = false;

        bool operator==(const Sections&) const = default;
    };
    void Show(const Sections&);
    const Sections& Shown() const { return shown_; }

    void Attach(engine::ui::doc::Element& root);  // call it each time that the document is loaded anew

    // Texts. Setting them reports no change.
    const std::string& TruckName() const { return truckName_; }
    const std::string& Style() const { return style_; }
    const std::string& EditPrompt() const { return editPrompt_; }
    void SetTruckName(std::string);
    void SetStyle(std::string);
    void SetEditPrompt(std::string);
    void FocusEditPrompt() const;

    // Choices
    void SetPlacementOptions(std::vector<Option>);
    std::string PlacementKey() const;         // empty: the name may be placed anywhere
    std::string CustomPlacementText() const;  // empty unless the key is "custom"
    void SetToggleGroups(std::vector<Option>);
    std::vector<std::string> GetDisabledToggleKeys() const;
    void SetDisabledToggleKeys(std::vector<std::string>);  // may be called before or after their groups are set
    std::string EditPromptTypeKey() const;
    void SetEditPromptType(bool visible, bool withCharacter);
    void SetTyreRegions(bool inner, bool outer);
    bool TyreInnerEnabled() const { return tyreInner_; }
    bool TyreOuterEnabled() const { return tyreOuter_; }

    // Tools
    void SetActiveAction(std::optional<EditAction>);
    void SetPaintTool(PaintTool);
    bool MirrorEnabled() const { return mirror_; }
    bool SquareEnabled() const { return square_; }  // whether the brush has a square tip
    void SetBrushSizeValue(float);
    void SetEnabled(std::string_view button, bool) const;

    void SetReferenceImageAttached(bool attached, engine::Texture* thumbnail);
    void SetHasPanelReferences(bool);
    void SetRenameDirty(bool);

    // The panel's left edge, as a share of the screen. False: the panel isn't shown
    bool TryGetPanelLeftNorm(float& left) const;

private:
    using Element = engine::ui::doc::Element;

    Ptr<Element> Named(std::string_view name) const { return root_ ? root_->Find(name) : nullptr; }
    void Hide(std::string_view name, bool hidden) const;
    void Mark(std::string_view name, std::string_view cls, bool on) const;
    void Fill(std::string_view field, const std::string& text) const;
    void WireTexts();
    void WireButtons();
    void Click(std::string_view button, std::function<void()>) const;
    void RebuildToggles();
    void Apply();
    void ApplyReference() const;
    void ApplyTools() const;

    Ptr<Element> root_;  // null: there is no document yet
    Sections shown_;
    std::string truckName_, style_, editPrompt_;
    bool advanced_ = false;
    std::vector<Option> placements_;
    std::vector<Option> toggles_;
    std::vector<std::string> switchedOff_;  // keys of the toggles that are switched off
    bool promptType_ = true, character_ = true;
    std::optional<EditAction> action_;
    PaintTool tool_ = PaintTool::Brush;
    bool mirror_ = false, square_ = false, tyreInner_ = true, tyreOuter_ = true;
    float brushSize_ = 20;
    bool referenced_ = false, panelReferences_ = false, renameDirty_ = false;
    engine::Ref<engine::Texture> thumbnail_;
};

}  // namespace game
