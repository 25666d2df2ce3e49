/*
 * Simulates short-lived pictures and turns them into quads, for a draw list or for plain vertex
 * arrays. A registered frame part calls advanceAll, which advances the enabled systems: live
 * particles move first, then those due in the elapsed time are emitted with the age they should
 * already have. Positions are kept in the particles' own space, and frameNow works out afresh how
 * that space lies in the world, for simulation and drawing alike. Trails share their indices with
 * the particles, so whatever adds, drops or shifts one must do the same to the other.
 */
#include "engine/particles/ParticleSystem.h"

#include <algorithm>
#include <cmath>

#include "engine/core/App.h"
#include "engine/scene/Running.h"

namespace engine {

TYPE(ParticleSystem, method("Play", &ParticleSystem::play), method("Stop", &ParticleSystem::stop))

namespace {

// Counts the systems created since the last reset; each takes the next number as the base of its
// seed.
std::uint64_t seeds = 0;

void advanceParticles() {
  ParticleSystem::advanceAll();
}
FRAME_PART(Players, 30, advanceParticles)
void resetParticles() {
  // Counting from zero again gives the systems created afterwards the same seeds in the same
  // order.
  seeds = 0;
}
LOAD_HOOK(Reset, 10, resetParticles)

}  // namespace

void ParticleSystem::fields(Fields& f) {
  Renderer::fields(f);
  f("duration", duration), f("startDelay", startDelay), f("loop", loop), f("playOnEnable", playOnEnable);
  f("rate", rate), f("emits", emits), f("bursts", bursts), f("lifetime", lifetime), f("speed", speed),
      f("size", size);
  f("turn", turn), f("turnSpeed", turnSpeed), f("direction", direction), f("gravity", gravity),
      f("shape", shape);
  f("shapeSize", shapeSize), f("shapeScale", shapeScale), f("sizeOverLife", sizeOverLife),
      f("alphaOverLife", alphaOverLife);
  f("color", color), f("sprite", sprite), f("sprites", sprites), f("spritesOverLife", spritesOverLife),
      f("trail", trail);
  f("space", space), f("scalesWithHierarchy", scalesWithHierarchy), f("most", most), f("visible", visible);
  f("rateFactor", rateFactor);
}

// --- playing --------------------------------------------------------------------------------------------

template <class F>
void ParticleSystem::eachSystem(F call) const {
  // Depth first: the object's own systems, then its children. A call that returns true ends the
  // whole walk, and an inactive object hides everything beneath it.
  struct Walk {
    F& call;
    bool go(const Object* o) {
      if (!o->activeInScene()) return false;
      for (Component* c : o->components())
        if (auto* p = dynamic_cast<ParticleSystem*>(c); p && call(*p)) return true;
      for (int i = 0; i < o->place()->childCount(); ++i)
        if (go(o->place()->child(i)->object())) return true;
      return false;
    }
  };
  Walk{call}.go(object());
}

void ParticleSystem::created() {
  // Neighbouring seeds would give the same numbers, shifted by one.
  random_.seed(++seeds * 0x9E3779B97F4A7C15ull);
}

// Both directions leave a stopped, empty system, so nothing from before shows when it is enabled
// again. advanceAll goes through the Running list, so a disabled system stands still.
void ParticleSystem::enabledChanged(bool on) {
  Renderer::enabledChanged(on);
  Running<ParticleSystem>::all().set(this, on);
  playing_ = false;
  particles_.clear();
  trails_.clear();
  if (on && playOnEnable) start();
}

// A system that is already playing keeps its time. The delay is a negative time: with startDelay
// 0.5 the clock starts at -0.5, and advance emits nothing until it has passed zero. Dropping the
// owed fraction keeps a remainder of the last run out of the new one.
void ParticleSystem::start() {
  if (playing_) return;
  playing_ = fresh_ = true;
  time_ = -startDelay;
  owed_ = 0;
}
void ParticleSystem::play() {
  eachSystem([](ParticleSystem& p) {
    p.start();
    return false;
  });
}
void ParticleSystem::stop() {
  // The assignment yields false, which also keeps the walk going to the systems below.
  eachSystem([](ParticleSystem& p) { return p.playing_ = false; });
}
void ParticleSystem::clear() {
  eachSystem([](ParticleSystem& p) {
    p.particles_.clear();
    p.trails_.clear();
    return false;
  });
}
bool ParticleSystem::alive() const {
  bool any = false;
  // The first system still playing or holding particles returns true and ends the walk.
  eachSystem([&](ParticleSystem& p) { return any = p.playing_ || !p.particles_.empty(); });
  return any;
}

// --- simulation -----------------------------------------------------------------------------------------

struct ParticleSystem::Frame {
  Mat4 toWorld;     // from the particles' space
  Vec3 origin;      // of new particles, in that space
  Vec3 right, up;   // axes of new particles' movement there, as long as their sizes and speeds count
  float scale = 1;  // of their sizes
  Vec3 down;        // pull of gravity 1
};

// In Local space toWorld already carries the object's turn and scale, so right, up and scale stay
// at one; scaling them here as well would count it twice. In World space the object's axes are
// brought into the space of the custom place or the world, and the length of right becomes the
// size factor.
ParticleSystem::Frame ParticleSystem::frameNow() const {
  Frame f;
  const Place* own = place();
  const Place* carrier = space == Space::Local ? own : customSpace_.get();
  if (carrier) f.toWorld = carrier->toWorld();
  if (space == Space::Local && !scalesWithHierarchy)
    f.toWorld = Mat4::place(own->worldPosition(), own->worldRotation(), own->scale());
  if (space == Space::Local) {
    f.right = {1, 0, 0};
    f.up = {0, 1, 0};
  } else {
    Mat4 inverse = f.toWorld.inverse();
    f.origin = inverse.point(own->worldPosition());
    Mat4 axes = scalesWithHierarchy ? own->toWorld() : Mat4::place({}, own->worldRotation(), own->scale());
    f.right = inverse.direction(axes.direction({1, 0, 0}));
    f.up = inverse.direction(axes.direction({0, 1, 0}));
    f.scale = length(f.right);
  }
  // The pull is turned back into the particles' space, so they fall straight down in the world
  // however that space is turned. Without gravity the inverse is spared.
  if (!gravity.isZero()) f.down = f.toWorld.inverse().direction({0, -9.8f, 0});
  return f;
}

// Adds one particle that left `age` seconds ago. `sector`, from 0 to 1, picks a given share of the
// direction range in place of a random one. At the limit nothing is added and no random number is
// drawn.
void ParticleSystem::emit(float age, const Frame& frame, std::optional<float> sector) {
  if (static_cast<std::int32_t>(particles_.size()) >= most) return;
  // A range with equal ends uses up no random number, so giving it a spread changes what the later
  // draws receive.
  auto draw = [this](const Range& r) { return r.min == r.max ? r.min : r.at(random_.value()); };
  Vec2 at, way;
  const float heading = sector ? direction.at(*sector) : draw(direction);
  // A cone's heading is measured from straight up: heading 0 becomes 90 degrees, the way (0, 1).
  float angle = radians(shape == Shape::Cone ? 90 + heading : heading);
  way = {std::cos(angle), std::sin(angle)};
  // The root spreads them evenly over the area: a draw of 0.25 lands at half the radius, within
  // which a quarter of the circle lies. They start on the same side towards which they fly.
  if (shape == Shape::Circle) at = way * (shapeSize.x * shapeScale * std::sqrt(random_.value()));
  if (shape == Shape::Rectangle) {
    // Centred on the origin: a width of 2 at scale 1 gives x from -1 to 1.
    at.x = (random_.value() - 0.5f) * shapeSize.x * shapeScale;
    at.y = (random_.value() - 0.5f) * shapeSize.y * shapeScale;
  }
  Particle p;
  p.at = frame.origin + frame.right * at.x + frame.up * at.y;
  p.speed = (frame.right * way.x + frame.up * way.y) * draw(speed);
  p.age = age;
  // A life above zero keeps age / life finite wherever it is computed.
  p.life = std::max(0.001f, draw(lifetime));
  p.size = draw(size) * frame.scale;
  p.turn = draw(turn);
  p.turnSpeed = draw(turnSpeed);
  p.chance = random_.value();
  p.color = toBytes(color);
  p.sprite = sprites.empty() || spritesOverLife
                 ? 0
                 : static_cast<std::uint16_t>(random_.range(0, static_cast<std::int32_t>(sprites.size())));
  // It has been under way for a while: at speed 2 and age 0.1 it starts 0.2 further on. If its
  // life ended within that time, it is not stored at all.
  p.at += p.speed * age;
  if (p.age >= p.life - timeSlack) return;
  particles_.push_back(p);
  if (trail.on) trails_.emplace_back();
}

void ParticleSystem::move(float delta, const Frame& frame) {
  const bool falls = !gravity.isZero();
  std::size_t left = 0;
  // Trails may have been switched since the last step: older particles get an empty one, or all
  // are dropped.
  trails_.resize(trail.on ? particles_.size() : 0);
  // The living are closed up in place and keep their order. If the second of four dies, the third
  // moves to index 1 and the fourth to index 2, and `left` ends at 3.
  for (std::size_t i = 0; i < particles_.size(); ++i) {
    Particle& p = particles_[i];
    p.age += delta;
    if (p.age >= p.life - timeSlack) continue;
    if (falls) p.speed += frame.down * (gravity.evaluate(p.age / p.life, p.chance) * delta);
    if (trail.on) {
      auto& points = trails_[i];
      // The point is where the particle stood before this step, so it goes in before the move. It
      // ages at once with the others, since by the end of the step it is `delta` old.
      points.push_back({p.at, 0});
      for (TrailPoint& t : points) t.age += delta;
      std::erase_if(points, [&](const TrailPoint& t) { return t.age > trail.time; });
    }
    p.at += p.speed * delta;
    p.turn += p.turnSpeed * delta;
    if (left != i) {
      particles_[left] = p;
      if (trail.on) trails_[left].swap(trails_[i]);
    }
    ++left;
  }
  particles_.resize(left);
  if (trail.on) trails_.resize(left);
}

// All that is due in a stretch of the system's own time; `now`: its end, from which ages are counted.
void ParticleSystem::emitBetween(float from, float to, float now, const Frame& frame) {
  // The end is left out, so a burst on the border of two stretches fires once, in the later one.
  // With four particles over 0 to 360 degrees, the second gets a share from 0.25 to 0.5 and so
  // flies between 90 and 180.
  for (const Burst& b : bursts)
    if (b.time >= from && b.time < to)
      // Evenly spread: at random, they often leave to one side.
      for (auto n = std::lround(b.count.at(random_.value())), i = 0L; i < n; ++i)
        emit(now - b.time, frame, (static_cast<float>(i) + random_.value()) / static_cast<float>(n));
  float due = rate * rateFactor;
  if (due <= 0) return;
  // Fractions carry over to later steps, so a low rate still comes out right at a high frame rate.
  owed_ += static_cast<double>(due) * (to - from);
  // They leave one after another, along the way the object has gone meanwhile.
  Frame on = frame;
  // Rate 10 over 0.25 seconds owes 2.5: one leaves with age 0.15, one with 0.05, and 0.5 stays
  // owed. The bound just under 1 accepts a sum that rounding left a little short.
  for (; owed_ >= 0.999; --owed_) {
    float age = std::clamp(now - to + static_cast<float>(owed_ - 1) / due, 0.0f, now - from);
    // Age 0 starts at the present origin, the greatest age at the last one, so a fast object
    // leaves a line and not clumps. In Local space the particles move with the object anyway.
    if (space == Space::World && now > from)
      on.origin = frame.origin + (lastOrigin_ - frame.origin) * (age / (now - from));
    emit(age, on);
  }
}

void ParticleSystem::advance(float delta) {
  if (!playing_ && particles_.empty()) return;
  const Frame frame = frameNow();
  // Moving comes before emitting: new particles already carry their age and way, and would
  // otherwise be moved twice.
  if (!particles_.empty()) move(delta, frame);
  if (!playing_) return;
  // After a start there is no earlier origin to come from; a stale one would strew particles
  // between the old place and the new.
  if (std::exchange(fresh_, false)) lastOrigin_ = frame.origin;
  float from = std::max(0.0f, time_);
  time_ += delta;
  const float length = std::max(duration, 0.001f);
  // Each round covers one stretch of the duration. With duration 1, time 0.9 and a delta of 0.3,
  // the first round emits from 0.9 to 1 as seen from 1.2, the second from 0 to 0.2. The count of
  // rounds bounds the work when a step is very long against the duration.
  for (int rounds = 0; time_ > 0; ++rounds) {
    float to = std::min(time_, length);
    // While emission is off nothing is owed either, so switching it on again brings no sudden
    // crowd.
    if (emits && to > from) emitBetween(from, to, time_, frame);
    if (time_ < length - timeSlack) break;
    if (!loop || rounds > 100) {
      playing_ = false;
      break;
    }
    time_ -= length;
    from = 0;
  }
  lastOrigin_ = frame.origin;
}

void ParticleSystem::advanceAll() {
  Running<ParticleSystem>::all().each([](ParticleSystem& p) { p.advance(environment().delta); });
}

// --- drawing --------------------------------------------------------------------------------------------

template <class F>
void ParticleSystem::eachQuad(Vec3 right, Vec3 up, F quad) const {
  for (const Particle& p : particles_) {
    float life = p.age / p.life;
    float half = p.size / 2 * (sizeOverLife.empty() ? 1 : sizeOverLife.evaluate(life));
    float alpha = alphaOverLife.empty() ? 1 - life : clamp01(alphaOverLife.evaluate(life));
    // Invisible ones are left out before any picture or turn is worked out.
    if (alpha <= 0 || half == 0) continue;
    const Sprite* picture = sprite.get();
    if (!sprites.empty()) {
      auto last = sprites.size() - 1;
      // With four sprites a life of 0.5 gives index 2. The bound below also covers a share that
      // rounds up to the end, and a list that has become shorter since the particle drew its
      // sprite.
      std::size_t which =
          spritesOverLife ? static_cast<std::size_t>(life * static_cast<float>(sprites.size())) : p.sprite;
      picture = sprites[std::min(last, which)].get();
    }
    float c = half, s = 0;
    if (p.turn != 0) {
      c = std::cos(radians(p.turn)) * half;
      s = std::sin(radians(p.turn)) * half;
    }
    // A particle is as long as the longer side of its picture.
    const Vec2 shape = picture ? picture->rect.size() : Vec2{};
    // A picture of 200 by 100 gives 1 and 0.5. Without a picture or with an empty one the particle
    // is square.
    const float longer = std::max(shape.x, shape.y), wide = longer > 0 ? shape.x / longer : 1,
                high = longer > 0 ? shape.y / longer : 1;
    // Half axes, turned together so that they stay at right angles; the corners are the centre
    // plus or minus both.
    Vec3 x = (right * c + up * s) * wide, y = (up * c - right * s) * high;
    // Only the top byte, the opacity, fades, rounded to the nearest: 255 at alpha 0.5 gives 128.
    auto opacity = static_cast<std::uint32_t>(static_cast<float>(p.color >> 24) * alpha + 0.5f);
    quad(p, picture, x, y, (p.color & 0xFFFFFF) | opacity << 24);
  }
}

template <class F>
void ParticleSystem::eachTrailQuad(F quad) const {
  for (std::size_t i = 0; i < trails_.size(); ++i) {
    const Particle& p = particles_[i];
    Vec3 head = p.at, side;
    float headShare = 1;
    // From the newest point back to the oldest, beginning at the particle itself. Each quad takes
    // over the far edge of the one before, so the band has no gaps at its bends.
    for (auto t = trails_[i].rbegin(); t != trails_[i].rend(); ++t) {
      // Width and opacity shrink by the same share: with a time of 0.3, a point of age 0.15 has
      // half of both.
      float share = 1 - t->age / trail.time;
      Vec3 along = normalized(head - t->at);
      // A particle that did not move gives no direction, hence no edge to build on.
      if (along == Vec3{}) continue;
      Vec3 across = Vec3{-along.y, along.x} * (p.size * trail.width / 2);
      if (headShare == 1) side = across;
      auto faded = [&](float f) {
        return (p.color & 0xFFFFFF) | static_cast<std::uint32_t>(static_cast<float>(p.color >> 24) * f) << 24;
      };
      quad({head - side * headShare, head + side * headShare, t->at + across * share, t->at - across * share},
           faded(headShare), faded(share));
      head = t->at;
      side = across;
      headShare = share;
    }
  }
}

void ParticleSystem::draw(DrawList& list, const Camera& camera) {
  // Only drawing stops here; an unseen system goes on being simulated.
  if (particles_.empty() || !visible || !camera.sees(*object())) return;
  const Mat4 world = frameNow().toWorld;
  // Unnormalized on purpose of size: the axes carry the scale of the space into the quads.
  const Vec3 right = world.direction({1, 0, 0}), up = world.direction({0, 1, 0});
  DrawState state = stateFor(camera);
  eachMaterial(list, state, [&] {
    if (!trails_.empty())
      eachTrailQuad([&](const Vec3(&c)[4], std::uint32_t head, std::uint32_t tail) {
        const Vertex v[4] = {
            {c[0], {}, head, 0}, {c[1], {}, head, 0}, {c[2], {}, tail, 0}, {c[3], {}, tail, 0}};
        constexpr std::uint32_t order[] = {0, 1, 2, 0, 2, 3};
        list.triangles(v, 4, order, 6, &world);
      });
    const Texture* texture = nullptr;
    eachQuad(right, up, [&](const Particle& p, const Sprite* picture, Vec3 x, Vec3 y, std::uint32_t tint) {
      // Neighbours with the same texture stay in one batch; only a change begins another.
      if (picture && picture->texture != texture) {
        state.texture = texture = picture->texture;
        list.begin(state);
      }
      Vec3 at = world.point(p.at);
      list.quad({at - x - y, at - x + y, at + x + y, at + x - y}, picture ? picture->uv() : Rect{0, 0, 1, 1},
                tint);
    });
  });
}

void ParticleSystem::bake(std::vector<Vertex>& vertices, std::vector<std::uint32_t>& indices,
                          bool trails) const {
  auto add = [&](const Vertex(&v)[4]) {
    // Indices count from what is already there, so several systems can be gathered into the same
    // vectors.
    auto at = static_cast<std::uint32_t>(vertices.size());
    vertices.insert(vertices.end(), v, v + 4);
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(at + i);
  };
  if (trails) {
    eachTrailQuad([&](const Vec3(&c)[4], std::uint32_t head, std::uint32_t tail) {
      add({{c[0], {0, 0}, head, 0},
           {c[1], {0, 1}, head, 0},
           {c[2], {1, 1}, tail, 0},
           {c[3], {1, 0}, tail, 0}});
    });
    return;
  }
  eachQuad({1, 0, 0}, {0, 1, 0},
           [&](const Particle& p, const Sprite* picture, Vec3 x, Vec3 y, std::uint32_t tint) {
             Rect uv = picture ? picture->uv() : Rect{0, 0, 1, 1};
             Vec2 low = uv.min(), high = uv.max();
             add({{p.at - x - y, low, tint, 0},
                  {p.at - x + y, {low.x, high.y}, tint, 0},
                  {p.at + x + y, high, tint, 0},
                  {p.at + x - y, {high.x, low.y}, tint, 0}});
           });
}

// Encloses the centres only, not the sizes of the particles. Without any it returns false and
// leaves min and max as they were.
bool ParticleSystem::worldBox(Vec3& min, Vec3& max) const {
  bool any = false;
  const Mat4 world = frameNow().toWorld;
  for (const Particle& p : particles_) {
    Vec3 at = world.point(p.at);
    min = any ? Vec3{std::min(min.x, at.x), std::min(min.y, at.y), std::min(min.z, at.z)} : at;
    max = any ? Vec3{std::max(max.x, at.x), std::max(max.y, at.y), std::max(max.z, at.z)} : at;
    any = true;
  }
  return any;
}

}  // namespace engine
