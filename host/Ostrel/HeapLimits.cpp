// Every change to a large document needs long lists for a moment. By default, the C library returns their memory to the
// system each time, until a program has freed a large block. Fetching it again takes up to half the time of a change.
// So this sets the limits that the library would adopt itself after a block of 32 MB. Other allocators ignore them.
#include <malloc.h>

namespace {
constexpr int kLargestKept = 32 << 20;
[[maybe_unused]] const bool kAreSet =
    mallopt(M_MMAP_THRESHOLD, kLargestKept) && mallopt(M_TRIM_THRESHOLD, 2 * kLargestKept);
}  // namespace
