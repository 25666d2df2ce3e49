/*
 * Pads the mask by the unfilled share: 0.25 of 200 wide pads 150.
 */
#include "ui/widgets/WidgetProgressBar.h"

TYPE(WidgetProgressBar)

void WidgetProgressBar::SetProgress(float progress) {
  if (!rectMask2D || !rectMask2D->object()->rect()) return;
  rectMask2D->padding.z = (1 - progress) * rectMask2D->object()->rect()->size().x;
}
