/*
 * Implements the interface to walls for other modules by passing cuts on to CutPairGStep, which
 * stores them in the element that is cut.
 */
#include "Wallix/DLLAccess_Wallix.h"

#include "TovelDB/Document/Element.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/VWall.h"

DLLAccess_Wallix* DLLAccess_Wallix::s_pInstance = nullptr;

namespace {

class HostInterface : public DLLAccess_Wallix {
public:
    Err addCutBetween(Element* element, Element* cutter, bool* added) override {
        if (!element || !cutter)
            return Err_InvalidInput;
        // This must be asked before adding, which also succeeds for an existing cut.
        const bool isNew = !CutPairGStep::cuttingWith(element, cutter->getId());
        const Err err = CutPairGStep::addCutPairStep(element, cutter->getId());
        // Earlier results are kept, so the caller must initialise the flag and can collect several
        // calls in it.
        if (added)
            *added |= !err && isNew;
        return err;
    }
    Err removeCutBetween(Element* element, Element* cutter) override {
        return element && cutter && CutPairGStep::removeCutPairStep(element, cutter->getId()) ? Err_Success
                                                                                              : Err_NotFound;
    }
    bool isBoundToLevel(const Element* element) const override { return asKindOf<VWall>(element) != nullptr; }
};

// Its constructor makes it the active instance when the module is loaded.
HostInterface s_interface;

}  // namespace
