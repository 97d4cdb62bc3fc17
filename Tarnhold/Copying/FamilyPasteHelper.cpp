// What a family needs and becomes when it is copied and pasted.
#include "Family/Family.h"
#include "Ostrel/NotBuilt.h"

PasteHelper* Family::getPasteHelper() {
    A_NOT_BUILT("Family::getPasteHelper");
    return FamilyBase::getPasteHelper();
}

const PasteHelper* Family::getPasteHelper() const { return const_cast<Family*>(this)->getPasteHelper(); }
