#include "game/framework/ui/loading_background.h"

#include "engine/assets/assets.h"
#include "engine/core/random.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/input_module.h"
#include "engine/ui/canvas/layout.h"

using namespace engine;

namespace game {

using ui::canvas::AspectFitter;

static Ref<LoadingBackground> _instance;

LoadingBackground& LoadingBackground::GetOrCreate() {
    if (_instance) return *_instance;
    SceneObject& object = SceneObject::Create("LoadingBackground");
    object.KeepAcrossLoads();
    _instance = &object.Add<LoadingBackground>();
    _instance->Build();
    return *_instance;
}

void LoadingBackground::Build() {
    _canvas = &GetObject().Add<ui::canvas::Canvas>();
    _canvas->scale = {.reference = {1920, 1080}, .match = 0.5f};
    GetObject().Add<ui::canvas::GraphicRaycaster>();

    _backdrop = &AddImage("Backdrop");
    _backdropFitter = &_backdrop->GetObject().Add<AspectFitter>();
    _backdropFitter->fit = AspectFitter::Fit::AroundParent;
    SetBackdrop(Assets::Load<Sprite>("MP/Loading/Sprite_Backdrop"));

    _scrim = &AddImage("Scrim");
    _scrim->Rectangle().Fill();
    _scrim->colour = Colour::Black().WithAlpha(0.55f);
    _scrim->raycasts = false;
    _scrim->SetEnabled(false);

    _foreground = &AddImage("Foreground");
    _foreground->Rectangle().SetAnchors({0.12f, 0.3f}, {0.88f, 0.7f});
    _foreground->Rectangle().SetOffsets({}, {});
    _foreground->keepsAspect = true;
    _foreground->raycasts = false;
}
ui::canvas::Image& LoadingBackground::AddImage(const char* name) {
    return SceneObject::Create(name, &GetTransform()).Add<Image>();
}

void LoadingBackground::Show(Sprite* foreground, int spinnerSortingOrder) {
    LoadingBackground& cover = GetOrCreate();
    const bool wasShown = std::exchange(cover._shown, true);
    cover._canvas->order = spinnerSortingOrder - 1;
    cover._foreground->sprite = foreground;
    cover._foreground->SetEnabled(foreground != nullptr);
    if (!wasShown) cover.RollBackdrop();
    cover.GetObject().SetActive(true);
}
void LoadingBackground::Hide() {
    if (!_instance) return;
    _instance->GetObject().SetActive(false);
    _instance->_shown = false;
}
bool LoadingBackground::IsShowing() { return _instance && _instance->_shown; }

// Pictures of the game are darkened, so that they don't look like the game itself.
void LoadingBackground::RollBackdrop() {
    const List<Sprite*> pictures = Assets::LoadAll<Sprite>("MP/Loading/Designer");
    _scrim->SetEnabled(!pictures.empty());
    SetBackdrop(pictures.empty() ? Assets::Load<Sprite>("MP/Loading/Sprite_Backdrop")
                                 : pictures[std::size_t(Random::Shared().Range(0, int(pictures.size())))]);
}
void LoadingBackground::SetBackdrop(Sprite* picture) {
    _backdrop->sprite = picture;
    _backdrop->colour = picture ? Colour::White() : Colour::Black();
    if (picture && picture->Part().height > 0) _backdropFitter->ratio = picture->Part().width / picture->Part().height;
}

void LoadingBackground::OnDestroy() {
    if (_instance.Get() == this) _instance = nullptr;
}

void LoadingBackground::Describe(Type<LoadingBackground>& t) { t.Name("LoadingBackground").Base<Behaviour>(); }

}  // namespace game
