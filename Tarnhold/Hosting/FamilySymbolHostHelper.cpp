// Lets a family type act as a host.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "Types/FamilySymbol.h"

namespace {

// A type is its own host.
class FamilySymbolHostHelper : public HostHelper {
public:
    using HostHelper::HostHelper;
    // The outputs are reset before the lookup, so a caller that gets false finds an invalid target
    // and false rather than old values. The three flags and the element play no part in the
    // answer.
    bool canBeCut(bool, bool, bool, const Element*, ElementId* target, bool* allDetailLevels) const override {
        if (target)
            *target = ElementId();
        if (allDetailLevels)
            *allDetailLevels = false;
        const Element* type = getElement();
        if (!type)
            return A_WARNED(false, "No FamilySymbol");
        // Filled in only once the type is known to exist.
        if (target)
            *target = type->getId();
        return true;
    }
};
const HelperImpl::HelperFactory<FamilySymbolHostHelper, HostHelper::FactorySlot> kHostHelpers(
    FamilySymbol::s_GetARunTimeClass());

}  // namespace
