// Transient elements survive a rollback, so types to be kept are made transient while the sub-transaction ends.
#define A_SOURCE "Elem\\FamilySymbolTracking"
#include "Regeneration/FamilySymbolRegenUndoAndFailureSwapper.h"

#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Regeneration/FamilySymbolTracking.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"

namespace {

bool keepsTypes(const ADocument* doc) {
    return !DebugModes::DisableRemoveRedudantSharedSymbolRegen && doc->getMainDocument() == doc;
}

template <class Use>
void forEachType(ADocument* doc, const kvo::Set<ElementId>& ids, const Use& use) {
    for (ElementId id : ids) {
        if (Element* type = doc->getElement(id))
            use(type);
        else
            A_WARN("Where is my Family Symbol?");
    }
}

}  // namespace

FamilySymbolRegenUndoAndFailureSwapper::FamilySymbolRegenUndoAndFailureSwapper(ADocument* doc, UndoItemList* items,
                                                                               kvo::Set<ElementId>* kept)
    : m_doc(doc), m_kept(kept) {
    // Create this before undo is replaced; otherwise it would be deleted with the sub-transaction.
    FamilySymbolTracking* tracking = keepsTypes(doc) ? FamilySymbolTracking::getOrCreate(doc) : nullptr;
    m_swapper.reset(new ADocUndoAndFailureSwapper(doc, items));
    if (tracking) {
        tracking->startTracking();
        tracking->clearTrackedIds();
    } else if (keepsTypes(doc)) {
        A_WARN("Failed to get FamilySymbolTracking");
    }
}

FamilySymbolRegenUndoAndFailureSwapper::~FamilySymbolRegenUndoAndFailureSwapper() {
    auto* tracking = keepsTypes(m_doc) ? FamilySymbolTracking::getOrCreate(m_doc) : nullptr;
    if (!tracking)
        return;
    const kvo::Set<ElementId> ids = tracking->getTrackedIds();
    if (!ids.empty()) {
        auto* elements = asKindOf<ElementTracking>(AppInfo::getAppInfoFW(m_doc, AppInfoType::ElementTracking));
        forEachType(m_doc, ids, [&](Element* type) {
            if (!elements)
                return type->makeTransient(m_doc);
            const auto quiet = elements->setSuppressElementMakeTransientWarning(true);
            type->makeTransient(m_doc);
        });
        tracking->clearTrackedIds();
    }
    m_swapper.reset();
    forEachType(m_doc, ids, [&](Element* type) {
        type->makePermanent(m_doc);
        if (m_kept)
            m_kept->insert(type->getId());
    });
    tracking = FamilySymbolTracking::getOrCreate(m_doc);
    if (tracking && !tracking->hasNoIdsOutsideRegen())
        tracking->clearTrackedIds();
}

bool FamilySymbolRegenUndoAndFailureSwapper::hasSubTransactionError(IFailuresPreprocessor* preprocessor) {
    return m_swapper->hasSubTransactionError(preprocessor);
}
