/*
 * Keeps a running total of the bytes handed out: operator new and Bullet both allocate through
 * Take and return through GiveBack. Both ask malloc_usable_size, so a block takes off exactly what
 * it added.
 */
#include "heap.h"

#include <LinearMath/btAlignedAllocator.h>
#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

static std::atomic<long> s_Bytes;

double OwnHeap() { return double(s_Bytes); }

static void* Take(size_t size) {
  void* memory = std::malloc(size);
  if (!memory) throw std::bad_alloc();
  s_Bytes.fetch_add(long(malloc_usable_size(memory)), std::memory_order_relaxed);
  return memory;
}
static void GiveBack(void* memory) {
  s_Bytes.fetch_sub(long(malloc_usable_size(memory)), std::memory_order_relaxed);
  std::free(memory);
}

void* operator new(size_t size) { return Take(size); }
void operator delete(void* memory) noexcept { GiveBack(memory); }
void operator delete(void* memory, size_t) noexcept { GiveBack(memory); }

// Runs before main, since a block Bullet got from another allocator mustn't reach GiveBack.
[[maybe_unused]] static const bool s_CountsPhysics = [] {
  btAlignedAllocSetCustom(Take, GiveBack);
  return true;
}();
