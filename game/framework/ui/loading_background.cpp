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
    canvas_ = &GetObject().Add<ui::canvas::Canvas>();
    canvas_->scale = {.reference = {1920, 1080}, .match = 0.5f};
    GetObject().Add<ui::canvas::GraphicRaycaster>();

    backdrop_ = &AddImage("Backdrop");
    backdropFitter_ = &backdrop_->GetObject().Add<AspectFitter>();
    backdropFitter_->fit = AspectFitter::Fit::AroundParent;
    SetBackdrop(Assets::Load<Sprite>("MP/Loading/Sprite_Backdrop"));

    scrim_ = &AddImage("Scrim");
    scrim_->Rectangle().Fill();
    scrim_->colour = Colour::Black().WithAlpha(0.55f);
    scrim_->raycasts = false;
    scrim_->SetEnabled(false);

    foreground_ = &AddImage("Foreground");
    foreground_->Rectangle().SetAnchors({0.12f, 0.3f}, {0.88f, 0.7f});
    foreground_->Rectangle().SetOffsets({}, {});
    foreground_->keepsAspect = true;
    foreground_->raycasts = false;
}
ui::canvas::Image& LoadingBackground::AddImage(const char* name) {
    return SceneObject::Create(name, &GetTransform()).Add<Image>();
}

void LoadingBackground::Show(Sprite* foreground, int spinnerSortingOrder) {
    LoadingBackground& cover = GetOrCreate();
    const bool wasShown = std::exchange(cover.shown_, true);
    cover.canvas_->order = spinnerSortingOrder - 1;
    cover.foreground_->sprite = foreground;
    cover.foreground_->SetEnabled(foreground != nullptr);
    if (!wasShown) cover.RollBackdrop();
    cover.GetObject().SetActive(true);
}
void LoadingBackground::Hide() {
    if (!_instance) return;
    _instance->GetObject().SetActive(false);
    _instance->shown_ = false;
}
bool LoadingBackground::IsShowing() { return _instance && _instance->shown_; }

// Pictures of the game are darkened, so that they don't look like the game itself.
void LoadingBackground::RollBackdrop() {
    const List<Sprite*> pictures = Assets::LoadAll<Sprite>("MP/Loading/Designer");
    scrim_->SetEnabled(!pictures.empty());
    SetBackdrop(pictures.empty() ? Assets::Load<Sprite>("MP/Loading/Sprite_Backdrop")
                                 : pictures[std::size_t(Random::Shared().Range(0, int(pictures.size())))]);
}
void LoadingBackground::SetBackdrop(Sprite* picture) {
    backdrop_->sprite = picture;
    backdrop_->colour = picture ? Colour::White() : Colour::Black();
    if (picture && picture->Part().height > 0) backdropFitter_->ratio = picture->Part().width / picture->Part().height;
}

void LoadingBackground::OnDestroy() {
    if (_instance.Get() == this) _instance = nullptr;
}

void LoadingBackground::Describe(Type<LoadingBackground>& t) { t.Name("LoadingBackground").Base<Behaviour>(); }

}  // namespace game
