/*
 * Goes through the document's types one by one and lets the subclass's operator() decide which ids
 * go into the result.
 */
#include "TovelDB/SymbolPredicate.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemIter.h"
#include "TovelDB/ElementType.h"

A_CLASS_DEF(SymbolPredicate, AObject, A_KIND_ONLY)

void SymbolPredicate::getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const {
    // The set isn't cleared first, so results of several predicates can be gathered in it.
    for (ElemIter iter(doc, ElementType::s_GetARunTimeClass()); !iter.isDone(); iter.increment())
        if ((*this)(ElemRecAccess(iter.getElement()), &doc))
            types->insert(iter.elementId());
}
