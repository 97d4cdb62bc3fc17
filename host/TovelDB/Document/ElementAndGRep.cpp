/*
 * Carries an element and its graphics as one owning pair, filled at construction and handed on one
 * half at a time.
 */
#include "TovelDB/Document/ElementAndGRep.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(ElementAndGRep, AObject, A_CREATE)
A_FIELDS(ElementAndGRep, 1, A_F(m_element), A_F(m_grep))

ElementAndGRep::ElementAndGRep() = default;
ElementAndGRep::ElementAndGRep(Owner<Element> element) : m_element(std::move(element)) {}
ElementAndGRep::ElementAndGRep(Owner<Element> element, Owner<GRep> grep)
    : m_element(std::move(element)), m_grep(std::move(grep)) {}
ElementAndGRep::~ElementAndGRep() = default;

// Ownership passes to the caller, while the graphics stay with this object until relinquishGRep()
// is called.
Owner<Element> ElementAndGRep::relinquishElement() { return std::move(m_element); }
Owner<GRep> ElementAndGRep::relinquishGRep() { return std::move(m_grep); }
