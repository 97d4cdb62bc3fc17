/*
 * Tests each type that ElemIter yields for the class ElementType with the subclass's operator()
 * and collects the ids of those it accepts.
 */
#include "TovelDB/Search/SymbolPredicate.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(SymbolPredicate, AObject, A_KIND_ONLY)

void SymbolPredicate::getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const {
    // Ids are only added, so whatever the caller already has in the set stays.
    for (ElemIter iter(doc, ElementType::s_GetARunTimeClass()); !iter.isDone(); iter.increment())
        if ((*this)(ElemRecAccess(iter.getElement()), &doc))
            types->insert(iter.elementId());
}
