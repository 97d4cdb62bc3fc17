// Decides which types are allowed for an element. Can test a single type or find all allowed types in a document.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ControlledConstDocAccess;
class ElemRecAccess;

class SymbolPredicate : public AObject {
    A_CLASS(SymbolPredicate)
public:
    virtual bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const = 0;
    virtual void getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const;  // without slave types
    virtual Owner<SymbolPredicate> copy() const = 0;
    // Adds the condition of another predicate, if supported.
    bool merge(const SymbolPredicate& other) { return mergeImpl(other); }

protected:
    virtual bool mergeImpl(const SymbolPredicate&) { return false; }
};
