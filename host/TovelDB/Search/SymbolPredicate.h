// Which types an element may take: asked about one type, or for all acceptable types of a document.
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
    // Takes the other's condition in as well, if it can.
    bool merge(const SymbolPredicate& other) { return mergeImpl(other); }

protected:
    virtual bool mergeImpl(const SymbolPredicate&) { return false; }
};
