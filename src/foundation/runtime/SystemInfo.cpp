/*
 * Registers SystemInfo as a service of the composition.
 */
#include "foundation/runtime/SystemInfo.h"

#include "foundation/composition/Producer.h"

SERVICE(SystemInfo)
