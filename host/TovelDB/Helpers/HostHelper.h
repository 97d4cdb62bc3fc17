// Whether an element can be cut by another, and which reference on the cutter corresponds to a reference on the cut.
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
    // Null for elements that can't be cut.
    static Owner<HostHelper> createHelper(Element* element);
    static Owner<const HostHelper> createHelper(const Element* element);

    bool canBeCutBy(bool passOn, bool checkGeometry, bool skipHostChecks, const Element* cutter,
                    ElementId* target = nullptr, bool* allDetailLevels = nullptr) const {
        return canBeCut(passOn, checkGeometry, skipHostChecks, cutter, target, allDetailLevels);
    }
    // target: receives the element to cut, which may be a representative of the helper's element.
    virtual bool canBeCut(bool passOn, bool checkGeometry, bool skipHostChecks, const Element* cutter,
                          ElementId* target, bool* allDetailLevels) const = 0;
    virtual Err getCorrespondingCutterRefFromCutter(const GeomStep* cutterStep, const GeomRef& ref,
                                                    Owner<GeomRef>* cutterRef) const;
};
