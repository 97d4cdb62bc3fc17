/*
 * Moves an element together with its sketch and collects what has to move along. The transforming
 * methods all end in transform(), which hands a translation to the element's own move and anything
 * else to the sketch. For a picked element, the openings and inserts of the host join the picks.
 * Whether the general transformation is suppressed depends on the motion of the sketch planes.
 */
#include "Kernova/Sketches/SketchUser.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"

Sketch* SketchUserMoveHelper::getSketch() const {
    const SketchHelper* helper = getElement()->getSketchHelper();
    return helper ? helper->getSketch() : nullptr;
}

Err SketchUserMoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    // A placeholder shows the sketch of its original, which doesn't move, so it can only move vertically. In another
    // document it has no sketch, or one without a plane.
    const Sketch* sketch = getSketch();
    // For such a placeholder, a translation by (3, 4, 5) becomes (0, 0, 5), and a rotation reports
    // success without changing anything.
    if (getElement()->isPlaceholder() &&
        (!sketch || !sketch->getSketchPlane() || sketch->getUserId() != getElement()->getId()))
        return trf.isTranslation() ? getElement()->move(XYZ(0.0, 0.0, trf.getOrigin().z).data(), atoms) : Err_Success;
    return trf.isTranslation() ? getElement()->move(trf.getOrigin().data(), atoms) : transformSketches(trf, atoms);
}

Err SketchUserMoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
}

// The predicate is ignored: the element is transformed as a whole, whichever ids move with it.
Err SketchUserMoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) {
    return transform(trf, atoms);
}

// A row either moves as a whole, or its first member moves it.
void addInsertsOfHost(const Element& host, OwnerArr<Pick>* picks) {
    const ADocument* doc = host.getDocument();
    kvo::Set<ElementId> inserts;
    // In a family the list is empty, so no inserts are added. Elsewhere an insert counts only if
    // it cuts this very host and has no super component.
    for (const ElementId id : host.isInAFamily() ? Arr<ElementId>() : ElemDepFunctions::getChildren(doc, host.getId()))
        if (const auto* insert = doc->getElementAs<InsertableInst>(id);
            insert && insert->getHostId2Cut() == host.getId() && !insert->getSuperComponentId().isValid())
            inserts.insert(id);
    const DLLAccess_Replico& rows = DLLAccess_Replico::getInstance();
    // This changes the set, and the loop below looks up rows in it, so it has to come first.
    if (!inserts.empty())
        rows.addArraysOf(doc, &inserts);
    for (const ElementId id : inserts) {
        // An insert without a row is picked by itself, a copy only if its row is in the set too.
        const ElementId row = rows.getArrayOfCopy(doc->getElement(id));
        if (!row.isValid() || inserts.count(row))
            picks->append(new Pick(id));
    }
}

void SketchUserMoveHelper::expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const {
    if (!pick.isElement())
        return;
    addOpeningsOfHost(*getElement(), picks);
    addInsertsOfHost(*getElement(), picks);
}

// Reached for motions other than translations, which need a sketch: without one they fail.
Err SketchUserMoveHelper::transformSketches(const Trf& trf, Arr<Atom>* atoms) {
    Sketch* sketch = getSketch();
    return sketch ? sketch->transformSketch(trf, atoms) : Err_Failure;
}

bool SketchUserMoveHelper::shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                                    SuppressGenTrfArgs* args) const {
    // One sketch whose plane stays, or that has no plane, makes this false. An empty list gives
    // true.
    return std::ranges::all_of(listSketches(), [&](const Sketch* sketch) { return isWithPlane(sketch, moved, *args); });
}

bool SketchUserMoveHelper::isWithPlane(const Sketch* sketch, const MovePickPredicate& moved,
                                       const SuppressGenTrfArgs& args) {
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    return plane && plane->getMotion(moved, args) != SketchPlane::Motion::Stays;
}
