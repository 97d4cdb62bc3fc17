// What elements that lie in a work plane have in common, such as forms, lettering and connectors.
#pragma once
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"

// Names the plane of a class that has a getWorkPlaneId and a setWorkPlaneId.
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

// For those without a sketch: nothing happens to an element whose plane is taken along by the same selection.
class WorkPlaneUserMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

protected:
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs* args) const override;
};

// A copy that comes without its plane lies in another one where it was pasted.
class WorkPlaneUserPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    void addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs& args) const override;
};

// Where something lies in the frame of its new plane. In the same plane in space it stays where it is; in another one
// it keeps its place in the frame.
Trf getPlaceInPlane(const Trf& place, const SketchPlane* from, const SketchPlane* to);

// A copy lies on the copy of what its plane stands on, if that is copied too. The plane may be null.
void addCopiedPlane(const SketchPlane* plane, const kvo::Set<ElementId>& copied, kvo::Set<ElementId>* children);
