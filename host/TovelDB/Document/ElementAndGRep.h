// An element outside any document, with its graphics stored separately. Either may be null.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Owner.h"

class Element;
class GRep;

class ElementAndGRep : public AObject {
    A_CLASS(ElementAndGRep)
public:
    ElementAndGRep();
    explicit ElementAndGRep(Owner<Element> element);
    ElementAndGRep(Owner<Element> element, Owner<GRep> grep);
    ~ElementAndGRep() override;

    Element* getElement() const { return m_element.get(); }
    GRep* getGRep() const { return m_grep.get(); }
    Owner<Element> relinquishElement();
    Owner<GRep> relinquishGRep();

private:
    Owner<Element> m_element;
    Owner<GRep> m_grep;
};
