// Warns once per name, under a lock; the mutex and the set are never destroyed, so late calls
// during shutdown still find them.
#define A_SOURCE "Ostrel\\NotBuilt"

#include "Ostrel/NotBuilt.h"

#include "Ostrel/DbgWarn.h"

#include <mutex>
#include <set>
#include <string>

void reportNotBuilt(const char* name) {
    static std::mutex& mutex = *new std::mutex;
    static std::set<std::string>& reported = *new std::set<std::string>;
    const std::lock_guard lock(mutex);
    if (reported.insert(name).second)
        A_WARN_SEVERITY(5, AString("not built: ") + name);
}
