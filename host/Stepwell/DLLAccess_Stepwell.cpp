/*
 * Answers other modules' questions about railings and their types. The static s_interface
 * registers itself through the base constructor, so getInstance() reaches these overrides once it
 * is constructed.
 */
#include "Stepwell/DLLAccess_Stepwell.h"

#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Document/ADocument.h"

DLLAccess_Stepwell* DLLAccess_Stepwell::s_pInstance = nullptr;

namespace {

class RailingInterface : public DLLAccess_Stepwell {
public:
    bool ownsType(const Element* type) const override { return asKindOf<const BaseRailingSym>(type); }
    ElementId getHostOfRailing(const Element* part) const override {
        // A part that isn't a railing may be a support, so its owner is tried next; failing that,
        // the result is a default id.
        const auto* railing = asKindOf<const Railing>(part);
        if (!railing)
            railing = asKindOf<const Railing>(MemberOwner::getOwnerOf(part));
        return railing ? railing->getHostId() : ElementId();
    }
    void setRailingSupportLocked(ADocument* doc, ElementId supportId, bool lock) override {
        Element* support = doc->getElement(supportId);
        if (MemberOwner* railing = lock ? MemberOwner::getOwnerOf(support) : nullptr)
            railing->takeBack(support);
    }
};

RailingInterface s_interface;

}  // namespace
