#include "TovelDB/Project/GeomPos.h"

GeomPos& GeomPos::switches() {
    static GeomPos all;
    return all;
}

static bool s_isConcreteCleanupOff = false;
bool concreteJoinCleanupOff() { return s_isConcreteCleanupOff; }
void setConcreteJoinCleanupOff(bool off) { s_isConcreteCleanupOff = off; }
