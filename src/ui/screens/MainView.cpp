#include "ui/screens/MainView.h"

namespace Dunmere::MainScreen {

TYPE(MainView)

}  // namespace Dunmere::MainScreen
