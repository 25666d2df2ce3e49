/*
 * Plays the game by script and leaves pictures and printed lines for a person to look at; the
 * assertions only make sure that the starting point was reached. Each test starts the game through
 * the fixture and lets a set number of frames pass between its actions, so that a movement is
 * caught midway or has time to end. Two environment variables choose how much is pictured: FRAMES
 * for the film, CHANGE for the props on their way from one look to another.
 */
#include <set>
#include <sstream>
#include "support/HomeScreen.h"
#include "engine/scene/Scene.h"
namespace {
class LookOnScreen : public HomeScreen {};
// FRAMES="10-20 35 100-200/15"
std::set<int> frames() {
  std::set<int> all;
  std::istringstream in(std::getenv("FRAMES") ? std::getenv("FRAMES") : "");
  for (std::string s; in >> s;) {
    int a = 0, b = 0, c = 1;
    int n = std::sscanf(s.c_str(), "%d-%d/%d", &a, &b, &c);
    // A token without a dash fills only a, so "35" becomes the range 35 to 35. With a step,
    // "100-200/15" gives 100, 115 and so on up to 190, since 205 is past the end.
    if (n < 2) b = a;
    for (int i = a; i <= b; i += c) all.insert(i);
  }
  return all;
}
// A line is printed only when the set of active things differs from the frame before, which leaves
// a short list of where each scene begins and ends. Number 0 is the state after the first step.
TEST_F(LookOnScreen, Film) {
  start();
  auto wanted = frames();
  std::string before;
  bool moved = false;
  for (int f = 0; f < 1100; ++f) {
    game->step(1);
    std::string now;
    for (const char* film : {"Storm", "Knock", "Free"}) {
      auto* o = game->object(std::string("Films/") + film);
      if (o && o->activeInScene() && o->place()->childCount()) now += film;
    }
    if (auto* o = game->object("Sea"); o && o->activeInScene()) now += " Sea";
    if (auto* v = levelscreen::visuals(); v && v->BoardRoot()->object()->activeInScene()) now += " Board";
    if (now != before) std::printf("FRAME %d %s\n", f, now.c_str());
    before = now;
    if (wanted.contains(f)) picture("s" + std::to_string(f));
    if (f >= 640 && !moved) {
      moved = true;
      // The visuals are fetched anew at each call of this lambda, and it is called only behind the
      // null check below.
      auto at = [](int x, int y) { return levelscreen::visuals()->BoardPosToScreenPos({float(x), float(y)}); };
      if (levelscreen::visuals()) game->drag(at(4, 4), at(4, 3));
    }
  }
}
}  // namespace
#include "meta/world/customisation/Customization.h"
#include "meta/world/map/MapCamera.h"
#include "meta/world/map/Props.h"
#include "meta/economy/inventory/Inventory.h"
#include "play/mainlevels/MainLevels.h"
namespace {
// every prop in each look, framed as for its task
TEST_F(LookOnScreen, Props) {
  startAt(12);
  ASSERT_TRUE(isHome());
  auto* cameras = get<Dunmere::Map::IMapCameraFactory>();
  ASSERT_TRUE(game->runUntil([&] { return cameras->TryGetCurrentCamera() != nullptr; }));
  game->step(60);
  picture("a-home");
  auto* registry = get<ICustomizableVisualizerRegistry>();
  auto* model = get<ICustomizationModel>();
  auto* bounds = get<Dunmere::Props::IPropBoundsCalculator>();
  if (auto* ui = game->object("MainView")) (void)ui;
  for (auto* v : registry->IterateAll()) {
    auto* prop = dynamic_cast<Dunmere::Props::Prop*>(v);
    auto b = bounds->TryGetBoundsForProp(*prop);
    std::printf("PROP %s %.2f x %.2f at %.2f %.2f\n", prop->id.c_str(), b->size().x, b->size().y, b->center().x, b->center().y);
    for (auto& look : prop->GetVariations()) {
      model->SetVariation(prop->id, look);
      auto* c = cameras->TryGetCurrentCamera();
      // Width plus a margin of 4, held between 7 and 10: a prop 2 wide gets 7, one 4.5 wide gets
      // 8.5, one 9 wide gets 10.
      c->SetOrthoSize(std::clamp(b->size().x + 4, 7.f, 10.f));
      c->SetPosition(b->center());
      // A look other than the entry state waits only 5 frames here, so that the twelve pictures
      // below, 5 frames apart, catch the change while it runs.
      game->step(look == prop->GetEntryState() ? 90 : 5);
      if (look != prop->GetEntryState() && std::getenv("CHANGE"))
        for (int i = 0; i < 12; ++i) picture(prop->id + "-" + look + "-" + std::to_string(10 + i)), game->step(5);
      game->step(80);
      picture(prop->id + "-" + look);
    }
  }
}
}  // namespace
#include "meta/world/tasks/Tasks.h"
namespace {
TEST_F(LookOnScreen, Cards) {
  startAt(12);
  ASSERT_TRUE(isHome());
  get<IInventoryService>()->Set("Amber", 500, "");
  auto tree = get<QuellarModules::Tasks::ITaskTreeProvider>()->GetTaskTree();
  tree->CompleteTask("lamp");
  const char* corner = "MainView/ContentLocation/HomeTabContent/Interface/TaskCorner/TaskButton";
  game->runUntil([&] { return isHome() && game->object(corner); });
  game->step(100);
  picture("a-home");
  game->tap(corner);
  game->runUntil([this] { return game->object("ChooseTaskView/Panel/Tasks/0") != nullptr; });
  game->step(20); picture("b-choose0");
  game->step(40); picture("b-choose1");
  game->step(40); picture("b-choose2");
  game->tap("ChooseTaskView/Panel/Tasks/0");
  game->step(85);
  // Counted in steps after the tap, the pictures stand at 89, 93 and so on to 181. Starting the
  // names at c100 keeps them in order when sorted.
  for (int i = 0; i < 24; ++i) game->step(4), picture("c" + std::to_string(100 + i));
}
}  // namespace
namespace {
TEST_F(LookOnScreen, Chest) {
  startAt(12);
  ASSERT_TRUE(isHome());
  game->step(60);
  // Searching for "hest" finds both "Chest" and "chest" in a name.
  for (engine::Object* root : engine::Scene::current().roots())
    for (auto* a : root->getAllBelow<engine::Animator>(true))
      if (a->object()->name().find("hest") != std::string::npos) std::printf("CHEST %s\n", a->object()->path().c_str());
}
}  // namespace
