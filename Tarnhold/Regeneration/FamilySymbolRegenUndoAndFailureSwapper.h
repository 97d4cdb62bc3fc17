// The sub-transaction in which a family is regenerated for one of its types. The destructor undoes everything except
// new types of nested shared families, because the next run would have to create them again.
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
    // Records the changes in `items` unless it is null. `kept` (may be null) returns the ids of the types that are
    // kept.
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
