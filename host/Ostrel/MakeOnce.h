// Creates objects on first use.
#pragma once

#include "Ostrel/Owner.h"

#include <utility>

// Returns the owned object. If there is none yet, creates a Made.
template <class Made, class Base, class... Arguments>
Base* makeOnce(Owner<Base>& owner, Arguments&&... arguments) {
    if (!owner)
        owner.reset(new Made(std::forward<Arguments>(arguments)...));
    return owner.get();
}
