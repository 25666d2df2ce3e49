#pragma once
// What nearly every test includes; see src/Precompiled.h.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "../src/Precompiled.h"
