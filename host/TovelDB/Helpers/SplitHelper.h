// Splits an element in two at a point.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/HelperFactory.h"

class ADocument;
class SplitInfo;
class TempDimData;
class XYZ;

// Public splitElem forwards to the protected splitElem_, which subclasses implement. Neither
// canSplit nor canSplitAt is called on the way, so a caller that depends on their answer has to
// ask first.
class SplitHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<SplitHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements that can't be split.
    static Owner<SplitHelper> createHelper(Element* element);

    virtual bool canSplit(bool) const = 0;
    bool allowElement(bool unused) const { return canSplit(unused); }
    // Optional: by default the array stays empty and the direction is not set.
    virtual void getTempDims(OwnerArr<TempDimData>*, XYZ* /*direction*/) const {}
    virtual bool canSplitAt(ADocument* doc, const XYZ& point, const XYZ& viewDirection, double tolerance,
                            const SplitInfo* info, bool* flag) const = 0;
    Err splitElem(ADocument* doc, const XYZ& point, const XYZ& viewDirection, double tolerance, SplitInfo* info,
                  ElementId* newId) {
        return splitElem_(doc, point, viewDirection, tolerance, info, newId);
    }

protected:
    // The info is writable here but const in canSplitAt, so testing a point can't change it
    // through that pointer.
    virtual Err splitElem_(ADocument* doc, const XYZ& point, const XYZ& viewDirection, double tolerance,
                           SplitInfo* info, ElementId* newId) = 0;
};
