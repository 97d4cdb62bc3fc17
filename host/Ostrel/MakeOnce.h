// Objects that are made when somebody first asks for them.
#pragma once

#include "Ostrel/Owner.h"

#include <utility>

// What the owner holds; a new Made when that is nothing.
template <class Made, class Base, class... Arguments>
Base* makeOnce(Owner<Base>& owner, Arguments&&... arguments) {
    if (!owner)
        owner.reset(new Made(std::forward<Arguments>(arguments)...));
    return owner.get();
}
