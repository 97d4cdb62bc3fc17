// A package of elements on its way to another document: made where they are, applied where they are needed. Classes say
// how their elements are packed by an adder of their own:
//
//     static const WallTypeCoreAdder kAdder(WallType::s_GetARunTimeClass());
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/DetachedVirtualSlot.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class ParamDef;

class ElemXCopyCore : public AObject {
    A_CLASS(ElemXCopyCore)
public:
    ~ElemXCopyCore() override;
    // Adds what it carries and enters each pair of old and new id. It is empty afterwards.
    virtual void addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) = 0;
};

class ElemXCopyCoreAdder : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;

    // Packs the element with all that it needs. Ids in the skip set are carried already; new ones are entered there.
    // Without an array nothing is packed. False when the element's class has no adder.
    static bool addCores(const ADocument* source, const Element* element, const ParamDef* paramDef,
                         kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores);

protected:
    virtual bool addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                              kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const = 0;
};

// For elements that are known by their class and name, such as materials and types: where there is one like it, that is
// used; where there is none, the element is copied with all that it cannot live without.
class NamedElemXCopyCoreAdder : public ElemXCopyCoreAdder {
public:
    using ElemXCopyCoreAdder::ElemXCopyCoreAdder;

protected:
    bool addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                      kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const override;
};
