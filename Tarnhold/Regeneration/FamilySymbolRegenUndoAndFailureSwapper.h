// The sub-transaction in which a family is regenerated for one of its types. Its end undoes everything, except for
// types of nested shared families that were made on the way: without them the next run would make them again.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocUndoAndFailureSwapper;
class ADocument;
class IFailuresPreprocessor;
class UndoItemList;

class FamilySymbolRegenUndoAndFailureSwapper {
public:
    // The changes are recorded in the list when there is one. `kept` (may be null) gets the ids of the types that stay.
    FamilySymbolRegenUndoAndFailureSwapper(ADocument* doc, UndoItemList* items, kvo::Set<ElementId>* kept);
    ~FamilySymbolRegenUndoAndFailureSwapper();
    FamilySymbolRegenUndoAndFailureSwapper(const FamilySymbolRegenUndoAndFailureSwapper&) = delete;
    FamilySymbolRegenUndoAndFailureSwapper& operator=(const FamilySymbolRegenUndoAndFailureSwapper&) = delete;

    bool hasSubTransactionError(IFailuresPreprocessor* preprocessor);

private:
    Owner<ADocUndoAndFailureSwapper> m_swapper;
    ADocument* m_doc;
    kvo::Set<ElementId>* m_kept;
};
