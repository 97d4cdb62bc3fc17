#include "Kernova/Sketches/SketchUser.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"

Sketch* SketchUserMoveHelper::getSketch() const {
    const SketchHelper* helper = getElement()->getSketchHelper();
    return helper ? helper->getSketch() : nullptr;
}

Err SketchUserMoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    return trf.isTranslation() ? getElement()->move(trf.getOrigin().data(), atoms) : transformSketches(trf, atoms);
}

Err SketchUserMoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
}

Err SketchUserMoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) {
    return transform(trf, atoms);
}

void SketchUserMoveHelper::expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const {
    if (pick.isElement())
        addOpeningsOfHost(*getElement(), picks);
}

Err SketchUserMoveHelper::transformSketches(const Trf& trf, Arr<Atom>* atoms) {
    Sketch* sketch = getSketch();
    return sketch ? sketch->transformSketch(trf, atoms) : Err_Failure;
}

bool SketchUserMoveHelper::shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                                    SuppressGenTrfArgs* args) const {
    const Sketch* sketch = getSketch();
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    return plane && plane->getMotion(moved, *args) != SketchPlane::Motion::Stays;
}
