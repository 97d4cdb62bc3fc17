#include "Kitwise/DLLAccess_Kitwise.h"

#include "Formex/TrfRange.h"

DLLAccess_Kitwise* DLLAccess_Kitwise::s_pInstance = nullptr;

namespace {
DLLAccess_Kitwise s_interface;
}

TrfRange* DLLAccess_Kitwise::getSymmetryTrfs(const ControlledConstDocAccess&, ElementId) const {
    auto* range = new TrfRange;
    range->setToTrf_(Trf());
    return range;
}

TrfRange* DLLAccess_Kitwise::getMirrorTrfs(const ControlledConstDocAccess&, ElementId) const {
    auto* range = new TrfRange;
    range->setEmpty();
    return range;
}
