#define A_SOURCE "Elem\\FamilySymbolTracking"
#include "Regeneration/FamilySymbolRegenUndoAndFailureSwapper.h"

#include "Ostrel/NotBuilt.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"

FamilySymbolRegenUndoAndFailureSwapper::FamilySymbolRegenUndoAndFailureSwapper(ADocument* doc, UndoItemList* items,
                                                                               kvo::Set<ElementId>* kept)
    : m_swapper(new ADocUndoAndFailureSwapper(doc, items)), m_doc(doc), m_kept(kept) {}

FamilySymbolRegenUndoAndFailureSwapper::~FamilySymbolRegenUndoAndFailureSwapper() {
    A_NOT_BUILT("FamilySymbolRegenUndoAndFailureSwapper: types that survive");
}

bool FamilySymbolRegenUndoAndFailureSwapper::hasSubTransactionError(IFailuresPreprocessor* preprocessor) {
    return m_swapper->hasSubTransactionError(preprocessor);
}
