// Common helpers for elements in a work plane, such as forms, lettering and connectors.
#pragma once
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"

// Provides the work plane of any class that has `getWorkPlaneId` and `setWorkPlaneId`.
template <class User>
class WorkPlaneOf : public SketchHelper {
public:
    using SketchHelper::SketchHelper;
    bool hasWorkPlaneParam(ElementId* planeId) const override {
        if (planeId)
            *planeId = getWorkPlaneElementId();
        return true;
    }
    Err setWorkPlaneParam(ADocument*, SketchPlane* plane, bool, void*) override {
        return static_cast<User*>(getElement())->setWorkPlaneId(plane->getId());
    }
    ElementId getWorkPlaneElementId() const override {
        return static_cast<const User*>(getElement())->getWorkPlaneId();
    }
};

// For elements without a sketch. Does nothing if the selection also moves the work plane.
class WorkPlaneUserMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

protected:
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const override;
};

// Finds a new work plane for a copy pasted without its own.
class WorkPlaneUserPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    void addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs& args) const override;
};

// The element's position relative to its new plane. If both planes coincide, the element doesn't move; otherwise it
// keeps its position relative to the plane.
Trf getPlaceInPlane(const Trf& place, const SketchPlane* from, const SketchPlane* to);

// If the element on which the plane is based is copied, too, the copy gets a plane on that copy. The plane may be null.
void addCopiedPlane(const SketchPlane* plane, const kvo::Set<ElementId>& copied, kvo::Set<ElementId>* children);
