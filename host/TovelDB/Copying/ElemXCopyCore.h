// A package of elements for another document, created from the source and unpacked at the destination. Classes register
// an adder that packs their elements:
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
    // Adds the elements to the destination and their old and new ids to `map`. The package is empty afterwards.
    virtual void addElemToADoc(ADocument* destination, kvo::Map<ElementId, ElementId>* map) = 0;
};

class ElemXCopyCoreAdder : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;

    // Packs the element with everything it needs. `skipped` holds ids that are already packed, and receives the new
    // ones. Nothing is packed if `cores` is null. False if the element's class has no adder.
    static bool addCores(const ADocument* source, const Element* element, const ParamDef* paramDef,
                         kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores);

protected:
    virtual bool addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                              kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const = 0;
};

// For elements identified by class and name, such as materials and types. An existing counterpart is used; otherwise
// the element is copied with everything it needs.
class NamedElemXCopyCoreAdder : public ElemXCopyCoreAdder {
public:
    using ElemXCopyCoreAdder::ElemXCopyCoreAdder;

protected:
    bool addCoresImpl(const ADocument* source, const Element* element, const ParamDef* paramDef,
                      kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores) const override;
};
