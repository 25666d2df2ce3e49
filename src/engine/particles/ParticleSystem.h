#pragma once

#include <optional>

#include "engine/core/Environment.h"
#include "engine/particles/ParticleValues.h"
#include "engine/render/Renderer.h"

namespace engine {

// Many small pictures with short lives. Playing, stopping and asking concern every system below it as well.
// It plays when told to, or by itself with `playOnEnable`; hiding its object ends and clears it.
class ParticleSystem final : public Renderer {
 public:
  enum class Shape : std::int32_t { Point = 0, Circle = 1, Rectangle = 2, Cone = 3 };
  // Whose movement carries the particles along: the object's own, or nobody's.
  enum class Space : std::int32_t { Local = 0, World = 1 };
  struct Burst {
    float time = 0;
    Range count;
    void fields(Fields& f) { f("time", time), f("count", count); }
  };
  struct Trail {
    bool on = false;
    float time = 0.3f;   // seconds until a point of it is gone
    float width = 0.5f;  // of the particle's size, at its head
    void fields(Fields& f) { f("on", on), f("time", time), f("width", width); }
  };

  void play();
  void stop();   // no new ones; those that live run out
  void clear();  // nothing is left at once
  // Until the last particle here and below has died; ends by itself unless it loops.
  bool alive() const;
  bool playing() const { return alive(); }
  int count() const { return static_cast<int>(particles_.size()); }
  // The time after which everything has run out.
  float longest() const { return startDelay + duration + lifetime.max; }
  // Particles of the space World stay with this place instead; none: with the world.
  void setSpace(Place* custom) { customSpace_ = custom; }
  void setEmission(bool on) { emits = on; }
  // Triangles in the space the particles live in; for those who draw them elsewhere.
  void bake(std::vector<Vertex>& vertices, std::vector<std::uint32_t>& indices, bool trails) const;

  float duration = 1, startDelay = 0;
  bool loop = false, playOnEnable = false;
  float rate = 0, rateFactor = 1;  // new ones a second
  bool emits = true;
  std::vector<Burst> bursts;
  Range lifetime{1}, speed{1}, size{1}, turn, turnSpeed;  // degrees, and degrees a second
  Range direction{0, 360};  // degrees; of a circle also where they start, of a cone around straight up
  ParticleValue gravity;    // 1: 9.8 units of the world a second, each second, downwards
  Shape shape = Shape::Point;
  Vec2 shapeSize{1, 1};  // radius in x, or width and height
  float shapeScale = 1;
  Curve sizeOverLife, alphaOverLife;  // factors; without alphas they fade away evenly
  Color color;                        // of those still to come
  Asset<Sprite> sprite;
  std::vector<Asset<Sprite>> sprites;  // when given: one at random, or all in turn over its life
  bool spritesOverLife = false;
  Trail trail;
  Space space = Space::Local;
  bool scalesWithHierarchy = true;  // false: only with its own object
  std::int32_t most = 500;
  bool visible = true;

  void fields(Fields& f) override;
  void created() override;
  void enabledChanged(bool on) override;
  void draw(DrawList& list, const Camera& camera) override;
  bool worldBox(Vec3& min, Vec3& max) const override;
  static void advanceAll();

 private:
  struct Particle {
    Vec3 at, speed;
    float age, life, size, turn, turnSpeed, chance;
    std::uint32_t color;
    std::uint16_t sprite;
  };
  struct TrailPoint {
    Vec3 at;
    float age;
  };
  struct Frame;  // where the particles' space lies in the world
  Frame frameNow() const;
  template <class F>
  void eachSystem(F call) const;
  void start();
  void advance(float delta);
  void move(float delta, const Frame& frame);
  void emitBetween(float from, float to, float now, const Frame& frame);
  void emit(float age, const Frame& frame, std::optional<float> sector = {});
  template <class F>
  void eachQuad(Vec3 right, Vec3 up, F quad) const;
  template <class F>
  void eachTrailQuad(F quad) const;

  Random random_;  // its own: what is only seen changes nothing in the game
  std::vector<Particle> particles_;
  std::vector<std::vector<TrailPoint>> trails_;  // beside the particles while trails are on
  Ref<Place> customSpace_;
  Vec3 lastOrigin_;  // in the particles' space
  float time_ = 0;
  double owed_ = 0;
  bool playing_ = false, fresh_ = true;
};
using ParticleSystemShape = ParticleSystem::Shape;
using ParticleSystemSpace = ParticleSystem::Space;
ENUM(ParticleSystemShape, Point, Circle, Rectangle, Cone)
ENUM(ParticleSystemSpace, Local, World)

}  // namespace engine
