/*
 * Builds an on-screen bar with the stored cloud address, using a camera and canvas of its own.
 * CloudUrlDrawer creates the component only when an address is stored, and the component builds
 * its objects once in started, so later changes aren't shown.
 */
#include "cloud/client/CloudUrlGUI.h"

#include "engine/canvas/Image.h"
#include "engine/canvas/Text.h"
#include "engine/render/Camera.h"

namespace QuellarModules::QuellarCloud::CloudUrlProviding {

using namespace engine;

TYPE(CloudUrlGUI)

void CloudUrlGUI::started() {
  auto* camera = Object::create("Camera", place())->add<Camera>();
  camera->depth = 1000;
  camera->layerMask = 0;  // it sees its canvas alone
  Object* screen = Object::createRect("Screen", place());
  screen->add<Canvas>()->setCamera(camera);  // without a scaler: one unit is a pixel

  auto* bar = Object::createRect("Bar", screen->place())->add<Image>();
  // Neither bar nor label takes hits, so input isn't caught by the display.
  bar->setColor(backgroundColor);
  bar->takesHits = false;
  auto* label = Object::createRect("Label", bar->place())->add<Text>();
  label->setColor({1, 0, 0, 1});
  label->takesHits = false;
  label->setSize(16);
  label->setText("Current cloud url: " + CloudUrl);
  // Measured after font size and text are set, as both decide the size that label and bar share.
  const Vec2 size = label->preferredSize();
  label->rect()->setSize(size);
  // Both anchors are the same point, so the bar keeps its measured size on any screen.
  bar->rect()->setAnchors({0.05f, 0.8f}, {0.05f, 0.8f});
  bar->rect()->setPivot({0, 1});
  bar->rect()->setSize(size);
  bar->rect()->setAnchoredPosition({0, -10});
}

CloudUrlDrawer::CloudUrlDrawer(const IPersistableCloudUrlCache& cache) {
  if (cache.GetCloudUrl().empty()) return;
  Object::create("CloudUrl")->add<CloudUrlGUI>()->CloudUrl = cache.GetCloudUrl();
}

}  // namespace QuellarModules::QuellarCloud::CloudUrlProviding
