#include "game/scripting/host/ui/design/preview.h"

#include "engine/assets/assets.h"
#include "engine/render/graphics.h"
#include "engine/scene/scene_object.h"
#include "game/framework/util/trim.h"
#include "game/scripting/host/properties.h"
#include "game/scripting/host/ui/controls.h"
#include "game/scripting/host/ui/design/placement.h"
#include "game/scripting/host/ui/surface.h"

using namespace engine;

namespace game {
namespace {

// "{TimerText()} left": "Timer left".
std::string SampleOf(std::string_view text) {
    std::string sample;
    while (!text.empty()) {
        const std::size_t open = std::min(text.find('{'), text.size()), close = text.find('}', open);
        sample += text.substr(0, open);
        if (open == text.size() || close == text.npos) break;
        std::string_view token = Trim(text.substr(open + 1, close - open - 1));
        if (token.ends_with("()")) token.remove_suffix(2);
        if (token.size() > 4 && token.ends_with("Text")) token.remove_suffix(4);
        std::string words = ScriptPropertyReader::LabelOf(std::string(token));
        if (!words.empty() && words[0] >= 'a' && words[0] <= 'z') words[0] -= 'a' - 'A';
        sample += words;
        text.remove_prefix(close + 1);
    }
    return sample;
}

}  // namespace

UiPreview::UiPreview(const UiFiles& files, const std::string& file, Size screen) : script_(files.script) {
    auto built = ViewContent::Build(files, file, {}, {});
    if (!built) throw built.error();
    content = std::move(*built);
    for (const UiBinding& each : content->bindings)
        if (!each.text.empty())
            SetText(*each.element, each.sample.empty() ? SampleOf(each.text) : each.sample, UiLimits().textLength);

    target_ = &RenderTexture::Create("UiPreview", {screen.width, screen.height});
    panel_ = &Assets::Load<doc::PanelSettings>("UI/mods/PanelSettings")->Copy();
    panel_->target = target_;
    panel_->clear = Colour{0, 0, 0, 0};
    SceneObject& object = SceneObject::Create("~UiPreview");
    object.KeepAcrossLoads();
    document_ = &object.Add<doc::Document>();
    document_->settings = panel_;
}

UiPreview::~UiPreview() {
    content.reset();
    if (document_) Destroy(&document_->GetObject());
    Destroy(panel_.Get());
    Destroy(target_.Get());
}

bool UiPreview::ShowLive(ModSession* session) {
    if (!session || session->Ended()) return false;
    ModScriptPtr owner;
    for (const ModScriptPtr& each : session->Scripts())
        if (!each->disabled && each->path == script_) owner = each;
    if (!owner) return false;
    const ScriptInstance& instance = owner->behaviour.instance;
    session->Run(owner, [&] {
        for (const UiBinding& each : content->bindings) {
            if (!each.text.empty() && BindingPath::Resolves(instance, each.text))
                SetText(*each.element, BindingPath::Format(instance, each.text), UiLimits().textLength);
            if (const auto field = each.field.empty() ? std::nullopt : instance.FindField(each.field))
                SetValue(*each.element, instance.Get(*field), UiLimits().textLength);
        }
    });
    return true;
}

bool UiPreview::IsReady() {
    const doc::Ptr<doc::Element> root = document_ ? document_->Root() : nullptr;
    if (!root || std::exchange(isShown_, true)) return root != nullptr;
    const doc::Ptr<doc::Element> page = MakeOverlay("script-ui");
    page->Class("script-ui");
    page->Class("narrow", IsNarrow({target_->Width(), target_->Height()}));
    page->Add(content->root);
    content->StyleFigures();
    root->Add(page);
    return false;
}

// The picture's colours are multiplied by their opacity.
Image UiPreview::Picture() const {
    if (!Graphics::Facts().largestTexture) return {};
    const DrawInto active(target_.Get());
    Image picture = Graphics::Read({0, 0, target_->Width(), target_->Height()});
    for (std::size_t at = 0; at + 3 < picture.bytes.size(); at += 4) {
        const int opacity = int(picture.bytes[at + 3]);
        if (opacity == 0 || opacity == 255) continue;
        for (std::size_t i = at; i < at + 3; i++)
            picture.bytes[i] = std::byte(std::min(255, int(picture.bytes[i]) * 255 / opacity));
    }
    return picture;
}

std::vector<Rect> UiPreview::Boxes() const {
    std::vector<Rect> boxes;
    const Rect all = document_->Root()->World();
    for (const UiBinding& each : content->bindings) {
        const Rect box = each.element->World();
        boxes.push_back({box.x / all.width, box.y / all.height, box.width / all.width, box.height / all.height});
    }
    return boxes;
}

StyleChanges UiPreview::Place(int element, const Rect& box) const {
    doc::Element& placed = *content->bindings.at(std::size_t(element)).element;
    const Rect all = document_->Root()->World(), before = placed.World(), now = placed.Layout();
    return PlacedAt(placed, {now.x + box.x * all.width - before.x, now.y + box.y * all.height - before.y,
                             box.width * all.width, box.height * all.height});
}

}  // namespace game
