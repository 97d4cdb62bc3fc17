// Whether an element can be cut by another, and what a reference on the cut means on the cutter.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/HelperFactory.h"

class GeomRef;
class GeomStep;

class HostHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<HostHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements that cannot be cut.
    static Owner<HostHelper> createHelper(Element* element);
    static Owner<const HostHelper> createHelper(const Element* element);

    bool canBeCutBy(bool passOn, bool checkGeometry, bool skipHostChecks, const Element* cutter,
                    ElementId* target = nullptr, bool* allDetailLevels = nullptr) const {
        return canBeCut(passOn, checkGeometry, skipHostChecks, cutter, target, allDetailLevels);
    }
    // target: the element that receives the cut, the helper's element or one that stands for it.
    virtual bool canBeCut(bool passOn, bool checkGeometry, bool skipHostChecks, const Element* cutter,
                          ElementId* target, bool* allDetailLevels) const = 0;
    virtual Err getCorrespondingCutterRefFromCutter(const GeomStep* cutterStep, const GeomRef& ref,
                                                    Owner<GeomRef>* cutterRef) const;
};
