// Precompiled for the engine's tests.
#include <gtest/gtest.h>

#include <filesystem>
#include <random>
