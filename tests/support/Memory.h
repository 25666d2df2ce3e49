/*
 * Measures the bytes now allocated, asking the sanitizer's allocator when one is linked in and
 * glibc otherwise.
 */
#pragma once

#include <malloc.h>

#include <cstddef>

// Weak, so without a sanitizer its address is null, which is tested before the call.
extern "C" std::size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

// What the program holds, in megabytes.
inline double memoryInUse() {
  const std::size_t bytes = __sanitizer_get_current_allocated_bytes
                                ? __sanitizer_get_current_allocated_bytes()
                                : mallinfo2().uordblks;
  return static_cast<double>(bytes) / 1e6;
}
