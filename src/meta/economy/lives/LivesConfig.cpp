/*
 * Registers the settings for lives as the configuration named "LivesConfig".
 */
#include "meta/economy/lives/LivesConfig.h"

#include "foundation/configuration/Configuration.h"

namespace QuellarModules::Lives {

TYPE(LivesConfig, Configuration::ConfigProvider{"LivesConfig"})

}  // namespace QuellarModules::Lives
