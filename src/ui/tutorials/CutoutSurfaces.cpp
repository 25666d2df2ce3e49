/*
 * Draws, at the beginning of each frame, a small grey picture with a white shape for each hole,
 * which an overlay shader can turn into darkness with gaps. The factory makes a surface for a
 * camera; the surface subscribes to the frame event and owns its target texture and two meshes.
 * Draw places each cutout in a unit square that stands for the camera's view, choosing the oval or
 * the rectangular mesh. One material serves both, since the meshes differ in which part of the
 * disc their texture coordinates show. Destroy ends the subscription and releases what the surface
 * owns.
 */
#include "ui/tutorials/CutoutSurfaces.h"

#include "engine/render/Device.h"
#include "engine/render/Drawing.h"
#include "engine/storage/Codecs.h"
#include "foundation/assets/AssetModel.h"
#include "foundation/composition/Producer.h"
#include "foundation/geometry/MeshBuilder.h"

namespace QuellarModules::CutoutSurfaces {

using engine::Color;
using engine::Mat4;
using engine::Mesh;
using engine::Vec2;
using engine::Vec3;

namespace {

// A disc with a soft rim; whoever shows only the centre of it gets a plain colour.
SHADER(cutout, "", R"(
  return tint.a * vec4(tint.rgb, 1.0) * (1.0 - smoothstep(0.8, 1.0, 2.0 * length(uv - 0.5)));
)")
// Dark where such a picture is grey, clear where it is white.
SHADER(cutoutOverlay, "", R"(
  return tint.a * vec4(tint.rgb, 1.0) * clamp(2.0 - 2.0 * texel(uv).r, 0.0, 1.0);
)")

constexpr int textureSize = 256;
// The overlay shader computes 2 - 2 * red: grey 0.5 gives 1, full darkness, and white 1 gives 0, a
// clear hole. The clear colour keeps white's red, green and blue, so a fade between the two
// changes just the opacity.
constexpr Color grey{0.5f, 0.5f, 0.5f, 1}, white{1, 1, 1, 1}, clear{1, 1, 1, 0};

std::shared_ptr<Mesh> meshOf(const MeshBuilder& builder) {
  auto mesh = std::make_shared<Mesh>();
  builder.ApplyToMesh(*mesh);
  return mesh;
}

class AssetModel final : public IAssetModel {
 public:
  engine::Material* GetCutout() override {
    return AssetModels::Get<engine::Material>("CutoutSurfaces/Cutout");
  }
};

class CutoutSurface final : public ICutoutSurface {
 public:
  // The projection covers 0 to 1 both ways, the same range as viewport coordinates. The view looks
  // from z = -1 with z mirrored, so cutouts placed at depth 0.5 lie 1.5 away, midway between the
  // near plane 1 and the far plane 2.
  CutoutSurface(engine::Camera& camera, IAssetModel& assetModel)
      : camera_(&camera),
        view_(Mat4::place({}, {}, {1, 1, -1}) * Mat4::place({0, 0, -1}, {}, {1, 1, 1}).inverse()),
        projection_(Mat4::orthographic(0, 1, 0, 1, 1, 2)),
        blobMesh_(MeshFactory().GetBlobMesh()),
        rectMesh_(MeshFactory().GetRectMesh()),
        cutoutMaterial_(*assetModel.GetCutout()),
        renderTexture_(engine::Texture::target(textureSize, textureSize, false)),
        cameraSizeMatrix_(camera.worldToCamera() * camera.projection()) {
    // The callback holds a bare pointer to this surface, and the token is what ends it.
    frameBegins_ = engine::Drawing::frameBegins.add([this] { Draw(); });
  }
  const std::shared_ptr<engine::Texture>& Texture() const override { return renderTexture_; }
  void Destroy() override {
    // Comes first, so that no further frame calls Draw once the meshes and the texture are gone.
    frameBegins_.remove();
    blobMesh_.reset();
    rectMesh_.reset();
    renderTexture_.reset();
  }

 private:
  void Draw() {
    // The camera may be destroyed before the surface; the picture then simply keeps its last
    // contents.
    if (!camera_) return;
    // The list is a member that is cleared and refilled, as the cutouts may have moved or changed
    // since the last frame.
    commands_.clear();
    engine::DrawState state;
    state.material = &cutoutMaterial_;
    for (const ICutout* cutout : Cutouts) {
      commands_.begin(state);
      const Mat4 place = PlaceOf(*cutout);
      Add(cutout->Oval() ? *blobMesh_ : *rectMesh_, place);
    }
    commands_.sort(true);
    auto& device = engine::Device::current();
    // The target is opened even when there are no cutouts, which leaves plain grey, that is,
    // darkness without holes.
    device.begin(renderTexture_.get(), textureSize, textureSize, true, true, grey);
    device.draw(commands_, projection_ * view_);
  }
  // In the unit square that is all that the camera sees.
  Mat4 PlaceOf(const ICutout& cutout) const {
    // Viewport coordinates run from 0 to 1, so a hole in the middle of the view lands at 0.5, 0.5.
    const Vec3 at = camera_->worldToViewport(cutout.Position());
    const Vec2 size = cutout.Size();
    // Size() is half the hole, but clip space is 2 units long, so the result is the full size in
    // the unit square. For an unturned orthographic camera that sees 10 units in height, a half
    // height of 1 becomes 0.2, just as 2 of 10.
    const Vec3 scale = cameraSizeMatrix_.direction({size.x, size.y, 0});
    return Mat4::place({at.x, at.y, 0.5f}, {}, {scale.x, scale.y, 1});
  }
  // Joins the mesh's separate arrays into vertices, so texture coordinates and colours must be at
  // least as many as the positions. The buffer is reused from one cutout to the next.
  void Add(const Mesh& mesh, const Mat4& place) {
    corners_.clear();
    for (std::size_t i = 0; i < mesh.vertices().size(); ++i)
      corners_.push_back({mesh.vertices()[i], mesh.uv()[i], engine::toBytes(mesh.colors()[i])});
    commands_.triangles(corners_.data(), corners_.size(), mesh.triangles().data(), mesh.triangles().size(),
                        &place);
  }

  engine::Ref<engine::Camera> camera_;
  Mat4 view_, projection_;
  std::shared_ptr<Mesh> blobMesh_, rectMesh_;
  // Only referenced: Destroy doesn't release it, and it must outlive the surface's drawing.
  const engine::Material& cutoutMaterial_;
  std::shared_ptr<engine::Texture> renderTexture_;
  Mat4 cameraSizeMatrix_;
  engine::DrawList commands_;
  std::vector<engine::Vertex> corners_;
  engine::ScopedToken frameBegins_;
};

class CutoutSurfaceFactory final : public ICutoutSurfaceFactory {
 public:
  std::shared_ptr<ICutoutSurface> Create(engine::Camera& camera) override {
    return std::make_shared<CutoutSurface>(camera, assetModel_);
  }

 private:
  AssetModel assetModel_;
};

}  // namespace

std::shared_ptr<Mesh> MeshFactory::GetBlobMesh() const {
  MeshBuilder builder;
  // Texture coordinates over the whole picture let the shader show its full disc: solid up to 0.8
  // of the radius, half faded at 0.9 and gone at the rim.
  builder.AddQuad({}, {0.5f, 0.5f}, {0, 0, 1, 1}, white);
  return meshOf(builder);
}
std::shared_ptr<Mesh> MeshFactory::GetRectMesh() const {
  MeshBuilder builder;
  // The coordinates span just 0.001 around the centre, where the shader's fade is still zero, so
  // the rectangle gets a plain colour. Its soft rim comes from the vertex colours, going from
  // white to clear.
  builder.AddInsetQuad({}, {0.5f, 0.5f}, {0.5f, 0.5f, 0.001f, 0.001f}, white, clear, 0.99f);
  return meshOf(builder);
}

std::shared_ptr<engine::Texture> MeshFactory::GetBlobTexture() const {
  // 64 by 64 pixels: a white disc that fades towards its rim.
  static constexpr const char* picture =
      "iVBORw0KGgoAAAANSUhEUgAAAEAAAABABAMAAABYR2ztAAAAMFBMVEX/////////////////////////////////////////"
      "//////////////////////9Or7hAAAAAEHRSTlMAESIzRFVmd4iZqrvM3e7/dpUBFQAAAatJREFUeNqlVVtWglAUDUcAMgEl"
      "J0BoA9B0Arqw/yR1ALq0/3wNIKX6z7AGkMkASmkASY4gcQbcDrnABxeOrfbv2ey9z+Xec46O/giGDatynADguKCPo4J0BpCE"
      "OEuvS1n5EqAUJBqDEZJyudNV1UGnrmQE1v99Um6o2itAU9tKxqcB9a42Mb4A5lQbAGNPICE3R7OFtSLEtpazcV9J70gwfLYx"
      "MhZQdmAvzXG7ILI7BuVbwyIeLPOxvm3CHMvdyYJsYTkdKCcbCSZVGbn6rsu4ld8Q+FxP36kDYz4siZsWQIDsASS8RqLZ5r6A"
      "I9EvuDH54p1PACReaqLn8LTyE+x31yOSujJoBPMhH1tHyNEcHI/SOgR/TnNwPK7FdYSqTifMb35DMBCBUAEhHELktPdBJ3wP"
      "L2IhGb2U0eL9ik6w32rxkCa8NvjKcxDhs+UQEhU9iDBvpR1CVScBgIM4gMCEE1ic8P8MeJvoQaFHjf4s9HejFwa9cuilRa89"
      "/nDQp4c+XvT54wMEHUHoEMPHIDpI0VGMD3N0HeALBV9J6FLD1yK+WPHVfMByp+EHwpqB2TfV0HsAAAAASUVORK5CYII=";
  // Decodes the picture anew on each call, so a caller who needs it repeatedly should keep the
  // result.
  return engine::Texture::fromPicture(*engine::codecs::fromBase64(picture));
}

struct CutoutSurfacesSystem {
  std::unique_ptr<ICutoutSurfaceFactory> CutoutSurfaceFactory;
  // Inside this struct the member's name hides the class of the same name, so the class has to be
  // named through its namespace.
  static CutoutSurfacesSystem Build() { return {std::make_unique<CutoutSurfaces::CutoutSurfaceFactory>()}; }
};
BUILDER(CutoutSurfacesSystem)

}  // namespace QuellarModules::CutoutSurfaces
