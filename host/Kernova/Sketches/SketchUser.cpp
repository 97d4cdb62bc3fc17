#include "Kernova/Sketches/SketchUser.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"

#include <algorithm>
#include <cmath>

bool goesInPlanByItself(const SketchPlane& plane, const MovePickPredicate& moved, SuppressGenTrfArgs* args) {
    const auto* level = asKindOf<const Level>(plane.getRefElem_());
    const Arr<const Pick*>* picks = moved.getMovedPicks();
    if (!level || !picks || !args->moveVector ||
        std::hypot(args->moveVector[0], args->moveVector[1]) <= kVecTolerance ||
        std::any_of(picks->begin(), picks->end(),
                    [&](const Pick* pick) { return pick->getElemId() == level->getId(); }))
        return false;
    args->moveVector[2] = 0.0;
    return true;
}

Sketch* SketchUserMoveHelper::getSketch() const {
    const SketchHelper* helper = getElement()->getSketchHelper();
    return helper ? helper->getSketch() : nullptr;
}

Err SketchUserMoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    return trf.isTranslation() ? getElement()->move(trf.getOrigin().data(), atoms) : transformSketches(trf, atoms);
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
    // What belongs to a component goes with that, unless it is the one that is drawn here.
    const bool isOfComponent =
        getElement()->isInAFamily() && getElement()->getFamilyId() != getElement()->getDocument()->getOwnerFamilyId();
    return plane && plane->getMotion(moved, *args) != SketchPlane::Motion::Stays &&
           (isOfComponent || !goesInPlanByItself(*plane, moved, args));
}
