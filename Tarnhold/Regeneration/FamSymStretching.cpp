// Slaves that only differ in length can be made by stretching an existing one instead of regenerating the family. To
// check that the result is the same, one type is first made both ways.
#define A_SOURCE "Elem\\FamSymStretching"
#include "Family/Family.h"
#include "Formex/TessEpsCntrl.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/GLine.h"
#include "Regeneration/RegenTimer.h"
#include "Regeneration/StretchableSymMgr.h"
#include "TovelDB/Document/ADocument.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace DebugModes {
DebugMode FamSymStretchingOff("FamSymStretchingOff", 5, "Disable family symbol stretching");
DebugMode FamSymStretchingVerbose("FamSymStretchingVerbose", 5, "Verbose family symbol stretching");
static DebugMode JournalFamSymStretching("JournalFamSymStretching", 5,
                                         "Check family symbol stretching in journal playback");
}  // namespace DebugModes

namespace {
// The id of a stretched type, for comparing two runs.
class JDFamSymStretched : public JournalDataAttribute {
public:
    JDFamSymStretched() = default;
    explicit JDFamSymStretched(ElementId typeId) : JournalDataAttribute(AString::format("%d", typeId.getInt())) {}
    const JournalDataClass* getClass() const override { return &kClass; }

private:
    // Passed to kClass as the creator. It takes no id, so the object it leaves in s_current starts
    // out empty.
    static void create() { s_current = std::make_unique<JDFamSymStretched>(); }
    static inline std::unique_ptr<JDFamSymStretched> s_current;
    static const JournalDataClass kClass;
};
const JournalDataClass JDFamSymStretched::kClass(&create, "FamSymStretched", "1.795", true, false, true);

void comment(const char* format, ElementId type, ElementId other) {
    FYI::fyiComment(AString::format(format, type.getInt(), other.getInt()));
}

// A document without a StretchableSymMgr gives Undecided, the same as a master that hasn't been
// tested. The caller then asks for a confirmed slave before it stretches.
StretchVerdict::Enum getVerdict(const ADocument* doc, ElementId masterId) {
    const StretchableSymMgr* verdicts = StretchableSymMgr::find(doc);
    return verdicts ? verdicts->getStretchVerification(masterId) : StretchVerdict::Undecided;
}

// One slave that was stretched successfully is enough. A null set means no slaves and gives false;
// ids that don't lead to a FamilySymbol cause a warning and count as unconfirmed.
bool hasConfirmedSlave(const FamilySymbol& master) {
    Owner<kvo::Set<ElementId>> found;
    const kvo::Set<ElementId>* slaves = master.getSlaveIds(found);
    return slaves && std::any_of(slaves->begin(), slaves->end(), [&](ElementId id) {
               const auto* slave = master.getDocument()->getElementAs<FamilySymbol>(id);
               if (!slave)
                   A_WARN("bad slave symbol");
               return slave && slave->getConfirmedStretchable();
           });
}
}  // namespace

// ---- The line that a type is stretched along -----------------------------------------------------------------------

Err FamilySymbol::getSymStretchLine(GLine* line) const {
    const Family* family = getSymbolFamily();
    if (!family || !family->famMayBeStretchable() || isPreview())
        return Err_NotApplicable;
    const GCurve* bend = nullptr;
    // A nonzero Err means there is no bending data, so the type passes. A null or straight bend
    // passes too; a curved one is refused.
    if (!getBendingData(nullptr, &bend, nullptr) && bend && !asKindOf<const GLine>(bend))
        return Err_NotApplicable;  // one end depends on the bend, the other only on the length
    // The search stops at the first reference that yields a line, so the order of m_refs decides
    // which one is used. That reference has already filled *line.
    const bool isOfReference = std::any_of(m_refs.begin(), m_refs.end(), [&](const FamilyRef* ref) {
        return ref && ref->getStretchLine(line) == Err_Success;
    });
    if (!isOfReference) {
        // The family's default line is a fallback for types that aren't slaves. A slave must get
        // its line from its own references.
        if (isASlave()) {
            A_WARN_SEVERITY(5, "Stretchable slave without FamilyRefs");
            return Err_NotApplicable;
        }
        if (family->getDefaultStretchLine(line))
            return Err_NotApplicable;
    }
    // Tested before the direction is read, because a line without length has no usable direction.
    if (line->isDegenerate()) {
        A_WARN_SEVERITY(5, "degenerate stretch line");
        return Err_NotApplicable;
    }
    // A negative index means that the line doesn't run along a base axis, and such lines are
    // refused.
    if (vecGetBaseIndex(line->getDirection()) < 0)
        return A_WARNED(Err_NotApplicable, "bad stretch line direction");
    // The line is mirrored last, so the checks above apply to the unmirrored line and callers
    // receive it in the mirrored position.
    if (isMirrored()) {
        Trf mirror;
        getMirrorTrf(&mirror);
        line->transform(mirror);
    }
    return Err_Success;
}

// ---- The attempt ---------------------------------------------------------------------------------------------------

namespace {
// The prototype's values may have changed since it was chosen.
bool differsInLengthOnly(const FamilySymbol& type, const FamilySymbol& prototype) {
    // Two results are accepted: the prototype fits the type outright, or it doesn't fit but
    // isAppropriate reports through isStretchable that stretching makes up the difference.
    bool isStretchable = false;
    return prototype.isAppropriate(type.getFamilyRefs(), type.getParams(), type.isMirrored(),
                                   type.isHostLayersFlippedY(), true, nullptr, &isStretchable) ||
           isStretchable;
}
}  // namespace

// Returns Err_Success only if the type was built from the prototype. Otherwise the family has to
// be regenerated, and the outputs say how to treat the result: mayBeStretchable marks a type that
// could take part in stretching, a prototype that is still set can be compared with the
// regenerated type, and stretchingFailed reports an attempt that went wrong.
Err FamilySymbol::regenerateByStretchingIfPossible(GLine* line, const kvo::Set<Atom>* changed, bool* mayBeStretchable,
                                                   const FamilySymbol** prototype, bool* stretchingFailed) {
    *mayBeStretchable = *stretchingFailed = false;
    // An alias of the caller's pointer: each assignment to source below also changes *prototype.
    const FamilySymbol*& source = *prototype = nullptr;

    const Family* family = getSymbolFamily();
    // The order matters. getSymStretchLine fills *line and fails if there is no family, so family
    // can be dereferenced in the length test after it.
    if (DebugModes::FamSymStretchingOff || getSymStretchLine(line) ||
        line->isTooShort(TessEpsCntrl(family->isModel() ? 0 : 1).getVertexEps()))
        return Err_NotApplicable;
    const FamilySymbol* master = getMasterSymbol();
    if (!isASlave()) {
        *mayBeStretchable = true;
        return Err_NotApplicable;
    }
    if (!master || !master->getMayBeStretchable())
        return Err_NotApplicable;
    const ADocument* doc = getDocument();
    StretchVerdict::Enum verdict = getVerdict(doc, master->getId());
    // Tested before NotStretchable, so a change to the master also lifts an earlier refusal and
    // lets its slaves be tried again.
    if (changed && changed->contains(master->getFirstGStepAtom()))
        verdict = StretchVerdict::Undecided;  // the verdict was about the master's previous state
    else if (verdict == StretchVerdict::NotStretchable)
        return Err_NotApplicable;

    // An id that leads to no type isn't an error. The candidate is then null, source stays null,
    // and the type is regenerated with mayBeStretchable set.
    const auto* candidate = doc->getElementAs<FamilySymbol>(m_stretchPrototypeId);
    if (candidate && !candidate->isActive())
        return A_WARNED(Err_NotApplicable, "Inactive stretch prototype; ignoring");
    if (candidate && !candidate->getMayBeStretchable())
        return Err_NotApplicable;
    if (candidate && differsInLengthOnly(*this, *candidate))
        source = candidate;
    // Suppose the verdict is Undecided and slaves A and B are both unconfirmed: each returns here.
    // Once A is confirmed, B goes on to be stretched although the verdict hasn't changed.
    if (!source || (verdict == StretchVerdict::Undecided && !hasConfirmedSlave(*master))) {
        *mayBeStretchable = true;  // to be determined by regenerating the family
        return Err_NotApplicable;
    }

    comment("FamSymStretching: stretching %d from %d", getId(), source->getId());
    GLine sourceLine;
    if (source->getSymStretchLine(&sourceLine)) {
        if (DebugModes::FamSymStretchingVerbose)
            comment("FamSymStretching: non-stretchable prototype %d of stretchable master %d", source->getId(),
                    master->getId());
        source = nullptr;
        return Err_NotApplicable;
    }
    RegenTimer timer(AString::format("FSRT:FamSym::regenerateFromStretchDescriptor of [%s]: id = %d",
                                     getFullName().c_str(), getId().getInt()));
    if (regenerateFromStretchDescriptor(*line, sourceLine, source) == Err_Success) {
        timer.report();
        // Counts the stretches between a type and one that was regenerated in full: stretching
        // from a prototype with count 0 gives 1, and stretching from that result gives 2.
        setStretchCount(source->getStretchCount() + 1);
        setMayBeStretchable(true);
        // From now on hasConfirmedSlave finds this type, so other slaves of the master can be
        // stretched while the verdict is still Undecided.
        setConfirmedStretchable(true);
        if (DebugModes::JournalFamSymStretching && JournalData::peekAhead(false))
            JDFamSymStretched(getId()).lookAhead(4);
        return Err_Success;
    }
    A_WARN_SEVERITY(5, "Failed to stretch a stretchable symbol");
    // Has to come before source is cleared, because the message reads its id.
    if (DebugModes::FamSymStretchingVerbose)
        comment("FamSymStretching: Failed to stretch %d from prototype %d", getId(), source->getId());
    *stretchingFailed = true;
    setConfirmedStretchable(false);
    source = nullptr;
    return Err_NotApplicable;
}
