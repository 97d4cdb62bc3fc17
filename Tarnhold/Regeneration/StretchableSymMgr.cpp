// Stores, for one document, whether each master type may be made by stretching, and lets the
// verdict be recorded after the current work has finished. registerMasterStretchVerification
// doesn't write to the map: it posts a callback, which checks that the master still exists and
// then calls setStretchVerification. A missing entry reads as Undecided, so the deletion and
// transience handlers forget a master by setting that verdict. Merging two documents' maps keeps a
// yes only if no side that counts says no.
#define A_SOURCE "Elem\\StretchableSymMgr"
#include "Regeneration/StretchableSymMgr.h"

#include "Module/FamilySwitches.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(StretchableSymMgr, AppInfo, A_CREATE)
A_FIELDS(StretchableSymMgr, 1, A_F(m_verificationMap))

int StretchableSymMgr::getInfoType() const { return AppInfoType::StretchableTypes; }

const StretchableSymMgr* StretchableSymMgr::find(const ADocument* doc) {
    return asKindOf<StretchableSymMgr>(AppInfo::getAppInfo(doc, AppInfoType::StretchableTypes));
}

StretchableSymMgr* StretchableSymMgr::getOrCreate(ADocument* doc) {
    return AppInfo::getOrCreate<StretchableSymMgr>(doc, AppInfoType::StretchableTypes);
}

StretchVerdict::Enum StretchableSymMgr::getStretchVerification(ElementId masterId) const {
    const auto entry = m_verificationMap.find(masterId);
    if (entry == m_verificationMap.end())
        return StretchVerdict::Undecided;
    return entry->second ? StretchVerdict::Stretchable : StretchVerdict::NotStretchable;
}

// The comparison comes first so that an unchanged verdict doesn't touch the AppInfo. Undecided is
// never stored but erases the entry, which keeps the map to two real answers. Setting Undecided
// for an id without an entry therefore returns at once.
void StretchableSymMgr::setStretchVerification(ElementId masterId, StretchVerdict::Enum verdict) {
    if (getStretchVerification(masterId) == verdict)
        return;
    preTouchAppInfo();
    if (verdict == StretchVerdict::Undecided)
        m_verificationMap.erase(masterId);
    else
        m_verificationMap[masterId] = verdict == StretchVerdict::Stretchable;
}

void StretchableSymMgr::mergeIntoSelf(const kvo::Set<ElementId>& replaced, const AppInfo* other,
                                      const kvo::Set<ElementId>& leftOut) {
    preTouchAppInfo();
    const auto* source = asKindOf<StretchableSymMgr>(other);
    if (!source) {
        A_WARN("wrong AppInfo");
        return;
    }
    // Erasing comes before merging, so for a replaced id the incoming verdict is taken as it is
    // and not combined with the old one.
    for (ElementId id : replaced)
        m_verificationMap.erase(id);
    // emplace leaves an existing entry alone and returns it, so the two verdicts can be joined
    // with a logical and. True here and false in the source gives false; if the id was in
    // replaced, or unknown here, the source's value is stored unchanged.
    for (const auto& [id, isStretchable] : source->m_verificationMap)
        if (!leftOut.contains(id))
            if (const auto [known, isNew] = m_verificationMap.emplace(id, isStretchable); !isNew)
                known->second = known->second && isStretchable;
}

Err StretchableSymMgr::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    // Ids that aren't masters with a verdict cost nothing here, because the setter sees Undecided
    // on both sides and returns.
    for (ElementId id : ids)
        setStretchVerification(id, StretchVerdict::Undecided);
    return Err_Success;
}

Err StretchableSymMgr::onElementSetTransient(ElementId id, ADocument*) {
    setStretchVerification(id, StretchVerdict::Undecided);
    return Err_Success;
}

// ---- Verdicts ------------------------------------------------------------------------------------------------------

namespace {
class NotifyOfStretchVerificationCB : public AfterExecutionCallback {
public:
    NotifyOfStretchVerificationCB(ElementId masterId, StretchVerdict::Enum verdict)
        : m_masterId(masterId), m_verdict(verdict) {}

    Err operator()(ADocument* doc) const override {
        // The master may have been deleted between posting and execution. That is reported as a
        // warning but returns success, and no entry is made for the missing id.
        if (!doc->getElementAs<FamilySymbol>(m_masterId))
            return A_WARNED(Err_Success, "Invalid NotifyOfStretchVerificationCB");
        if (DebugModes::FamSymStretchingVerbose)
            FYI::fyiComment(AString::format("FamSymStretching: setting master %d MayBeStretchable to %d",
                                            m_masterId.getInt(), m_verdict));
        if (StretchableSymMgr* verdicts = StretchableSymMgr::getOrCreate(doc))
            verdicts->setStretchVerification(m_masterId, m_verdict);
        return Err_Success;
    }

private:
    ElementId m_masterId;
    StretchVerdict::Enum m_verdict;
};
}  // namespace

void registerMasterStretchVerification(const FamilySymbol* type, StretchVerdict::Enum verdict) {
    // The verdict is filed under the master's id even when a slave is passed in, so slaves of one
    // master share one entry.
    const ElementId masterId = type->getMasterSymbolId();
    if (!masterId.isValid()) {
        A_WARN("invalid call to registerMasterStretchVerification");
        return;
    }
    Owner<FailureMessage> failure(new FailureMessage(GeneralFailures::GenericWarning));
    failure->setRefsToShow(masterId);
    type->getDocument()->postAfterExecutionCallback(
        Owner<AfterExecutionCallback>(new NotifyOfStretchVerificationCB(masterId, verdict)), std::move(failure));
    if (DebugModes::FamSymStretchingVerbose)
        FYI::fyiComment(
            AString::format("FamSymStretching: master %d stretch verification: %d", masterId.getInt(), verdict));
}
