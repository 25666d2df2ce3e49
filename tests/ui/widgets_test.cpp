#include "engine/canvas/Layout.h"
#include "foundation/composition/Container.h"
#include "support/Screen.h"
#include "ui/animations/ElementsAnimator.h"
#include "ui/animations/TransformAnimators.h"
#include "ui/localization/LocalizationRuntime.h"
#include "ui/widgets/CanvasParticles.h"
#include "ui/widgets/CanvasWidgets.h"
#include "ui/widgets/GrayableButton.h"
#include "ui/widgets/MeshEffects.h"
#include "ui/widgets/TextSineCurve.h"
#include "ui/widgets/TimeFormattingUtility.h"
#include "ui/widgets/TypeWriterEffect.h"
#include "ui/widgets/WidgetProgressBar.h"

using namespace engine;
using namespace QuellarModules::CanvasViews;

namespace {

using WidgetsTest = Screen;

// Keeps what the effects before it have made.
struct Witness final : MeshEffect {
  void ModifyMesh(CanvasMesh& mesh) override { seen = mesh; }
  std::uint32_t alpha(std::size_t letter) const { return seen.vertices[letter * 4].color >> 24; }
  CanvasMesh seen;
};

template <class E>
CanvasMesh worked(E& effect, std::vector<Vertex> corners) {
  CanvasMesh mesh;
  mesh.vertices = std::move(corners);
  for (std::uint32_t quad = 0; quad < mesh.vertices.size(); quad += 4)
    for (std::uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) mesh.indices.push_back(quad + i);
  effect.ModifyMesh(mesh);
  return mesh;
}

}  // namespace

TEST_F(WidgetsTest, ColoursAreForTheLettersAndNotForTheirShadows) {
  auto* text = make<Text>("T", view, {}, {500, 100});
  text->setText("ab cde");
  text->setShadow({3, -3}, {0, 0, 0, 1});
  text->setOutline(4, {0, 0, 1, 1});
  auto* colors = text->object()->add<MultiColorText>();
  colors->colors = {{1, 0, 0, 1}, {0, 1, 0, 1}, {1, 1, 0, 0.5f}};
  auto* witness = text->object()->add<Witness>();
  look();
  const CanvasMesh& mesh = witness->seen;
  ASSERT_EQ(mesh.layers, 3u);
  ASSERT_EQ(mesh.perLayer(), 20u);
  for (std::size_t i = 0; i < 5; ++i)
    EXPECT_EQ(mesh.vertices[mesh.topLayer() + i * 4 + 3].color, toBytes(colors->colors[i % 3]));
  EXPECT_EQ(mesh.vertices[0].color, 0xFF000000u);
  EXPECT_EQ(mesh.vertices[20].color, 0xFFFF0000u);
  colors->setEnabled(false);
  look();
  EXPECT_EQ(mesh.vertices.back().color, 0xFFFFFFFFu);
}

TEST_F(WidgetsTest, AWaveBendsTextWithoutAddingUp) {
  auto* text = make<Text>("T", view, {}, {500, 100});
  text->setText("ab c");
  look();
  const std::vector<Text::Character> straight = text->characters();
  auto* wave = text->object()->add<TextSineCurve>();
  wave->text = text;
  wave->position = 0.5f;
  wave->amplitude = 10;
  wave->frequency = 0.02f;
  for (int frames = 0; frames < 3; ++frames) {
    wave->late();
    look();
  }
  for (std::size_t i : {0u, 1u, 3u})
    for (int corner = 0; corner < 4; ++corner) {
      const float x = straight[i].corners[corner < 2 ? 0 : 2].x;
      EXPECT_NEAR(text->characters()[i].corners[corner].y,
                  straight[i].corners[corner].y + 10 * std::sin(0.5f + 0.02f * x), 0.01f);
    }
  EXPECT_EQ(text->characters()[2].corners[0].y, straight[2].corners[0].y) << "a space";
}

TEST_F(WidgetsTest, EffectsReworkTheMesh) {
  const std::vector<Vertex> quad{{{0, 10}, {}, 0x80FFFFFF},
                                 {{10, 10}, {}, 0x80FFFFFF},
                                 {{10, 0}, {}, 0x80FFFFFF},
                                 {{0, 0}, {}, 0x80FFFFFF}};
  auto* outline = view->add<OutlineWidget>();
  outline->amount = {2, 1};
  outline->alphaMultiplier = 2;
  CanvasMesh mesh = worked(*outline, quad);
  ASSERT_EQ(mesh.vertices.size(), 54u);
  EXPECT_EQ(mesh.vertices[0].position, (Vec3{-2, 9}));
  EXPECT_EQ(mesh.vertices[0].color, 0x40000000u);
  EXPECT_EQ(mesh.vertices[48].color, 0x80FFFFFFu);
  outline->setEnabled(false);
  EXPECT_EQ(worked(*outline, quad).vertices.size(), 4u);

  auto* uv = view->add<UVRectMeshEffect>();
  uv->scaleMultiplier = {0.5f, 0.1f};
  uv->setEnabled(false);  // acts all the same
  EXPECT_EQ(worked(*uv, quad).vertices[1].uv, (Vec2{5, 1}));

  auto* gradient = view->add<WidgetGradientVertical>();
  gradient->SetColors({0, 0, 0, 1}, {1, 1, 1, 1});
  EXPECT_EQ(worked(*gradient, {{{0, 0.25f}}, {{0, 9}}, {{0, -9}}, {}}).vertices[0].color, 0xFFBFBFBFu);

  auto* bend = view->add<Dunmere::UI::UIBendWidget>();
  bend->bendAmount = 100;
  mesh = worked(*bend, {{{-157.08f, 10}}, {{157.08f, 10}}, {{157.08f, -10}}, {{-157.08f, -10}}});
  EXPECT_NEAR(mesh.vertices[0].position.x, -120, 0.1f);  // a quarter of the circle to each side
  EXPECT_NEAR(mesh.vertices[0].position.y, -100, 0.1f);
}

TEST_F(WidgetsTest, TextIsWrittenLetterByLetter) {
  auto* text = make<Text>("T", view, {}, {900, 100});
  text->setText("abcdefghijklmnopqrst");
  text->setShadow({3, -3}, {0, 0, 0, 0.5f});
  auto* effect = text->object()->add<TypeWriterEffect>();
  auto* witness = text->object()->add<Witness>();
  look();
  effect->SetProgression(7.9f);
  look();
  constexpr std::uint32_t shown[] = {255, 255, 255, 204, 153, 102, 51, 0};
  for (std::size_t i = 0; i < 8; ++i) {
    EXPECT_EQ(witness->alpha(20 + i), shown[i]);
    EXPECT_NEAR(witness->alpha(i), shown[i] / 2, 1);  // its shadow
  }
  const Vec3 hidden = witness->seen.vertices[20 * 4 + 7 * 4].position;
  effect->SetFadeSize(0);
  effect->SetProgression(8);
  look();
  EXPECT_EQ(witness->alpha(27), 255u);
  EXPECT_EQ(witness->alpha(28), 0u);
  EXPECT_EQ(hidden - witness->seen.vertices[20 * 4 + 7 * 4].position, (Vec3{-2, 2}));

  effect->SetFadeSize(5);
  auto* runner = text->object()->add<TypeWriterEffectRunner>();
  runner->charactersPerSecond = 10;
  EXPECT_EQ(effect->Progression(), 0);
  app.step(60 * 2 + 2);
  EXPECT_TRUE(runner->IsDone());
  EXPECT_TRUE(runner->IsRunning());
  app.step(40);
  EXPECT_FALSE(runner->IsRunning());
  EXPECT_FLOAT_EQ(effect->Progression(), 25);
}

TEST_F(WidgetsTest, DurationsInFewLetters) {
  DIContainer container;
  container.Resolve<QuellarModules::Localization::ILocalizationRuntime>();
  constexpr struct {
    std::int32_t seconds;
    const char *plain, *withoutZeros;
  } cases[] = {
      {0, "0m 0s", "0s"},    {-5, "0m 0s", "0s"},      {30, "0m 30s", "30s"},     {120, "2m", "2m"},
      {3600, "1h 0m", "1h"}, {3661, "1h 1m", "1h 1m"}, {90061, "1d 1h", "1d 1h"}, {172805, "2d 5s", "2d 5s"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(TimeFormattingUtility::GetShorthandTime(c.seconds), c.plain) << c.seconds;
    EXPECT_EQ(TimeFormattingUtility::GetShorthandTimeWithNoZeroValues(c.seconds), c.withoutZeros)
        << c.seconds;
  }
}

TEST_F(WidgetsTest, ButtonsTurnGreyAndBarsFill) {
  auto* button = make<Image>("B", view)->object()->add<Button>();
  auto* grayable = button->object()->add<GrayableButton>();
  grayable->button = button;
  grayable->enabledPivot = make<Image>("On", button->object())->object();
  grayable->disabledPivot = make<Image>("Off", button->object())->object();
  int presses = 0;
  grayable->ButtonPressed.add([&] { ++presses; });
  app.step();
  PointerEvent press;
  grayable->DisableButton();
  EXPECT_FALSE(grayable->IsButtonEnabled());
  button->pointerClick(press);
  EXPECT_EQ(presses, 0);
  grayable->EnableButton();
  EXPECT_TRUE(grayable->IsButtonEnabled());
  button->pointerClick(press);
  EXPECT_EQ(presses, 1);

  auto* mask = make<RectMask>("Mask", view, {}, {200, 40});
  mask->padding = {1, 2, 3, 4};
  auto* bar = mask->object()->add<WidgetProgressBar>();
  bar->rectMask2D = mask;
  bar->SetProgress(0.25f);
  EXPECT_EQ(mask->padding.z, 150);
  EXPECT_EQ(mask->padding.x + mask->padding.y * 10 + mask->padding.w * 100, 421);
}

TEST_F(WidgetsTest, WidgetsFollowOthers) {
  auto* image = make<Image>("I", view, {}, {10, 10});
  auto* label = make<Text>("L", image->object(), {50, 0}, {500, 100});
  auto* fitter = image->object()->add<TextSizeFitter>();
  fitter->image = image;
  fitter->label = label;
  fitter->padding = {20, 10};
  label->setText("Wide text");
  app.step(2);
  EXPECT_EQ(image->rect()->size(), label->textBounds().size() + Vec2(20, 10));
  EXPECT_EQ(label->place()->position(), Vec3{});
  label->setText("   ");
  app.step(2);
  EXPECT_FALSE(image->enabled());

  auto* copy = make<CopyRectSize>("C", view);
  copy->source = image->rect();
  copy->margin = {5, 6};
  auto* aligner = make<WidgetBoundsAligner>("A", view);
  auto* row = make<HorizontalLayoutGroup>("Row", view, {100, 0}, {300, 50});
  row->padding = {40, 0, 40, 20};
  aligner->objectToAlign = row->object()->rect();
  app.step();
  EXPECT_EQ(copy->object()->rect()->size(), image->rect()->size() + Vec2(5, 6));
  EXPECT_EQ(aligner->place()->position(), (Vec3{140, 10}));
}

TEST_F(WidgetsTest, ParticlesBelongToTheCanvas) {
  auto* particles = make<ParticleSystem>("P", view, {200, 0}, {300, 100});
  particles->bursts = {{0, 1}};
  particles->lifetime = 10;
  particles->speed = 0;
  particles->size = 50;
  particles->alphaOverLife = Curve::linear(0, 1, 1, 1);
  auto* shown = particles->object()->add<QuellarModules::CanvasParticles::CanvasParticleSystem>();
  auto* witness = particles->object()->add<Witness>();
  shown->setShapeToRectSize = true;
  shown->setAlpha(0.5f);
  particles->play();
  app.step(2);
  look();
  EXPECT_EQ(particles->shapeSize, (Vec2{300, 100}));
  EXPECT_FALSE(particles->visible);
  ASSERT_EQ(witness->seen.vertices.size(), 4u);
  EXPECT_EQ(witness->alpha(0), 128u);
  EXPECT_EQ(witness->seen.vertices[0].position, (Vec3{-25, -25}));

  // What floats free in the world stays there when the element moves.
  particles->space = ParticleSystem::Space::World;
  particles->stop();
  particles->clear();
  particles->play();
  app.step(2);
  shown->rect()->setAnchoredPosition({100, 0});
  app.step();
  look();
  ASSERT_EQ(witness->seen.vertices.size(), 4u);
  EXPECT_NEAR(witness->seen.vertices[0].position.x + 25, 100, 0.1f);
}

TEST_F(WidgetsTest, ParticlesBelowFadeWithTheirGroup) {
  auto* group = make<CanvasGroup>("G", view);
  auto* fader = make<ParticlesFader>("F", group->object());
  auto* particles = make<ParticleSystem>("P", fader->object());
  Material tinted;
  tinted.shader = "tinted";
  tinted.set("_TintColor", Color{1, 0, 0, 0.8f});
  particles->setMaterials({&tinted});
  for (float alpha : {0.5f, 0.0f, 1.0f}) {
    group->setAlpha(alpha);
    EXPECT_EQ(particles->material()->properties.color("_TintColor"), (Color{1, 0, 0, 0.8f * alpha}));
  }
  EXPECT_EQ(tinted.properties.color("_TintColor").a, 0.8f);  // others keep theirs
}

// --- movements ------------------------------------------------------------------------------------------

TEST_F(WidgetsTest, ElementsMoveInAndOut) {
  using namespace ViewElements;
  auto* panel = make<Image>("Panel", view);
  auto* move = panel->object()->add<SimplePositionAnimation>();
  auto* animator = panel->object()->add<ElementsAnimator>();
  move->toAnimate = panel->place();
  move->pivotIn = make<Image>("In", view, {0, 100})->place();
  move->pivotOut = make<Image>("Out", view, {0, -100})->place();
  move->curveIn = move->curveOut = Curve::linear(0, 0, 1, 0.5f);
  move->duration = 1;
  move->overrideDurationIn = 0.5f;
  animator->elementAnimation = move;
  auto y = [&] { return panel->place()->position().y; };
  animator->InstantOut();
  EXPECT_FLOAT_EQ(y(), -100);
  animator->AnimateIn();
  animator->AnimateIn();
  animator->AnimateOut();  // only the first counts
  app.step(16);
  EXPECT_NEAR(y(), -50, 1);
  app.step(16);
  EXPECT_FLOAT_EQ(y(), 100);  // on its pivot, wherever the curve ends
  animator->AnimateOut();
  app.step(31);
  EXPECT_NEAR(y(), 50, 1);
}

TEST_F(WidgetsTest, FadesEndWhereTheyShould) {
  auto* image = make<Image>("I", view);
  image->setColor({1, 0, 0, 1});
  auto* group = image->object()->add<CanvasGroup>();
  const Curve half = Curve::linear(0, 0, 1, 0.5f);
  auto run = [](Step step) {
    Fiber fiber(FiberBucket::Manual);
    fiber.Start(std::move(step));
    fiber.StepUntilTerminated();
  };
  run(UIFadeUtility::FadeAlpha(image, 1, 0, 0.1f, half));
  EXPECT_EQ(image->color(), (Color{1, 0, 0, 0.5f}));
  run(UIFadeUtility::FadeAlpha(image, 1, 0.25f, 0));
  EXPECT_EQ(image->color().a, 0.25f);
  run(UIFadeUtility::FadeCanvasGroup(group, 1, 0, 0.1f, half));
  EXPECT_EQ(group->alpha(), 0);
}

TEST_F(WidgetsTest, SmallMovementsGoOn) {
  using namespace QuellarModules::AnimationComponents;
  auto* bounce = make<BounceAnimation>("B", view, {0, 50});
  bounce->endless = false;
  bounce->delay = 1;
  bounce->axis = {0, 10, 0};
  auto* pulse = make<ScalePulsator>("P", view);
  auto* hand = make<StepRotator>("S", view);
  auto* turn = make<RotationAnimation>("R", view);
  app.step(15);
  EXPECT_NEAR(pulse->place()->scale().x, 1.2f, 0.001f);
  EXPECT_NEAR(hand->place()->euler().z, 60, 0.01f);  // 45 degrees: between two ticks, to the even one
  EXPECT_NEAR(turn->place()->euler().z, 7.5f, 0.01f);
  EXPECT_FLOAT_EQ(bounce->place()->position().y, 50);
  app.step(77);
  EXPECT_NEAR(bounce->place()->position().y, 60, 0.1f);
  app.step(120);
  EXPECT_FLOAT_EQ(bounce->place()->position().y, 50);
  pulse->setEnabled(false);
  EXPECT_EQ(pulse->place()->scale(), (Vec3{1, 1, 1}));
}
