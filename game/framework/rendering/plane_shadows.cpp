#include "game/framework/rendering/plane_shadows.h"

#include "engine/render/shader.h"
#include "engine/render/skinned.h"
#include "engine/scene/mesh.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

const Property kProjection{"_projectionMatrix"}, kView{"_view"}, kViewInverse{"_viewInv"}, kNormal{"_planeNormal"};

// (plane . light) I - light plane^T, where the light is a place (w = 1) or a direction (w = 0).
Mat4 Flattening(const Transform& onto, const Light& light) {
    const Vec3 n = -onto.Up();
    const bool lamp = light.kind == LightKind::Point;
    const Vec3 l = lamp ? light.GetTransform().Position() : light.GetTransform().Forward();
    const float plane[] = {n.x, n.y, n.z, -Dot(n, onto.Position())}, from[] = {l.x, l.y, l.z, lamp ? 1.f : 0.f};
    const float both = Dot(n, l) + plane[3] * from[3];
    Mat4 matrix;
    for (int column = 0; column < 4; column++)
        for (int row = 0; row < 4; row++)
            matrix.m[column * 4 + row] = ((row == column ? both : 0) - from[row] * plane[column]) * (lamp ? -1 : 1);
    return matrix;
}

Renderer* CopyOnto(SceneObject& object, const Renderer& source) {
    if (const auto* skinned = dynamic_cast<const SkinnedMeshRenderer*>(&source)) {
        auto& copy = object.Add<SkinnedMeshRenderer>();
        copy.SetSharedMesh(skinned->SharedMesh());
        copy.SetBones(skinned->Bones());
        return &copy;
    }
    const MeshFilter* filter = source.Get<MeshFilter>();
    if (!filter) return nullptr;
    object.Add<MeshFilter>().SetSharedMesh(filter->SharedMesh());
    return &object.Add<MeshRenderer>();
}

}  // namespace

void PlaneShadows::SetUp() {
    Destroy(objShadow_.Get());
    objShadow_ = &SceneObject::Create(objToProjectRenderer->Name() + " shadow");
    Renderer* copy = CopyOnto(*objShadow_, *objToProjectRenderer);
    if (!copy) return;
    copy->SetSharedMaterial(shadowMaterial.Get());
    copy->SetCastShadows(Shadows::Off);
    copy->SetReceiveShadows(false);
}

void PlaneShadows::OnUpdate() {
    if (!objShadow_ || !objToProjectRenderer) return;
    const Transform& source = objToProjectRenderer->GetTransform();
    objShadow_->GetTransform().SetPose(source.Position(), source.Rotation());
    objShadow_->GetTransform().SetLocalScale(source.LocalScale());

    Shader::Globals().Set(kProjection, Flattening(*plane, *theLight));
    Shader::Globals().Set(kView, cam->View());
    Shader::Globals().Set(kViewInverse, Inverse(cam->View()));
    shadowMaterial->Set(kNormal, plane->Up());
}

void PlaneShadows::OnDestroy() { Destroy(objShadow_.Get()); }

void PlaneShadows::Describe(Type<PlaneShadows>& t) {
    t.Name("PlaneShadows").Base<Behaviour>();
    t.Field("plane", &PlaneShadows::plane);
    t.Field("objToProjectRenderer", &PlaneShadows::objToProjectRenderer);
    t.Field("shadowMaterial", &PlaneShadows::shadowMaterial);
    t.Field("theLight", &PlaneShadows::theLight);
    t.Field("cam", &PlaneShadows::cam);
}

}  // namespace game
