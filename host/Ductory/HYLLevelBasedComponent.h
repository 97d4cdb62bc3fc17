// Parts of building systems that are placed in elevations stand on a level all the same. None are laid out here.
#pragma once

#include "Ostrel/ElementId.h"

class DBView;

namespace HYLLevelBasedComponent {
inline bool isHYLLevelBasedComponentInElev_impl(ElementId /*category*/, int /*behavior*/, bool /*isOneLevelBased*/,
                                                const DBView*) {
    return false;
}
}  // namespace HYLLevelBasedComponent
