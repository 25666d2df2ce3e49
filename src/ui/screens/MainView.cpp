/*
 * Registers the two component types of the home screen view.
 */
#include "ui/screens/MainView.h"

namespace Dunmere::MainScreen {

TYPE(TabBar)
TYPE(MainView)

}  // namespace Dunmere::MainScreen
