// Decides whether a newly regenerated type can be stretched into others, or could itself have been made by stretching.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymStretchDescriptor.h"
#include "Regeneration/RegenTimer.h"
#include "Regeneration/StretchableSymMgr.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

namespace {
// Gives null when no descriptor can be generated along the line, and then timer.report() is
// skipped too. The role just goes into the timer's label: it is empty for the type itself.
Owner<FamSymStretchDescriptor> describe(const FamilySymbol& type, const GLine& line, const char* role) {
    RegenTimer timer(AString::format("FSRT:FamSym::generateStretchDescriptor of %s[%s]: id = %d", role,
                                     type.getFullName().c_str(), type.getId().getInt()));
    Owner<FamSymStretchDescriptor> descriptor;
    if (type.generateStretchDescriptor(line, descriptor) != Err_Success)
        return nullptr;
    timer.report();
    return descriptor;
}
}  // namespace

// Without a descriptor the type counts as not stretchable. With one, a master is left undecided,
// while a slave that has a prototype is settled by comparing the two descriptors.
void FamSymFinish::determineStretching() {
    const bool isASlave = m_type.isASlave();
    Owner<FamSymStretchDescriptor> descriptor;
    if (m_request.m_bMayBeStretchable) {
        descriptor = describe(m_type, m_request.m_stretchLine, "");
        if (!descriptor)
            registerMasterStretchVerification(&m_type, StretchVerdict::NotStretchable);
        else if (!isASlave)
            registerMasterStretchVerification(&m_type, StretchVerdict::Undecided);
        if (descriptor && DebugModes::FamSymStretchingVerbose)
            descriptor->dump(m_type, dbgOut());
    }
    bool mayBeStretchable = static_cast<bool>(descriptor);
    // Cleared before the comparison, so that the flag ends up true just for a slave whose
    // descriptor equals its prototype's.
    m_type.setConfirmedStretchable(false);
    if (mayBeStretchable && isASlave && m_request.m_pPrototype) {
        mayBeStretchable = isLikePrototype(*descriptor);
        m_type.setConfirmedStretchable(mayBeStretchable);
        registerMasterStretchVerification(
            &m_type, mayBeStretchable ? StretchVerdict::Stretchable : StretchVerdict::NotStretchable);
    }
    // For a master, having a descriptor is enough here. A slave with a prototype must also have
    // passed the comparison. A type that may not be stretchable also loses its prototype id below.
    m_type.setMayBeStretchable(mayBeStretchable);
    if (!mayBeStretchable)
        m_type.setStretchPrototypeId(ElementId());
    // Registered after the verdicts above, so for a stretch that has failed this is the last one
    // given, even if the descriptors were equal.
    if (m_request.m_bStretchingFailed)
        registerMasterStretchVerification(&m_type, StretchVerdict::NotStretchable);
    if (isASlave || !m_family.famMayBeStretchable())
        return;
    // The family may have changed, so earlier results about its slaves are invalid.
    ADocument* doc = m_type.getDocument();
    Arr<ElementId> slaves;
    m_type.getSlaveIds(&slaves);
    for (ElementId id : slaves)
        if (auto* slave = doc->getElementAs<FamilySymbol>(id))
            slave->setConfirmedStretchable(false);
}

// The request must have a prototype, which determineStretching() checks first. Each descriptor is
// generated along its own type's line. If the prototype's line or descriptor can't be had, the
// answer is false, as for a real difference.
bool FamSymFinish::isLikePrototype(const FamSymStretchDescriptor& own) const {
    const FamilySymbol& prototype = *m_request.m_pPrototype;
    GLine line;
    if (prototype.getSymStretchLine(&line) != Err_Success)
        return A_WARNED(false, "Can't get prototype's stretch line");
    const Owner<FamSymStretchDescriptor> other = describe(prototype, line, "prototype ");
    if (!other)
        return A_WARNED(false, "Can't generate prototype's stretch descriptor");
    if (own.isEqual(*other))
        return true;
    if (DebugModes::FamSymStretchingVerbose) {
        FYI::fyiComment(AString::format("FamSymStretching: descriptors of symbol %d and its prototype %d not equal",
                                        m_type.getId().getInt(), prototype.getId().getInt()));
        other->dump(prototype, dbgOut());
    }
    return false;
}
