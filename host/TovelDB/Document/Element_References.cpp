// Moving elements and referring to parts of them. The base only handles tags; their meaning depends on the subclass.
#include "Kernova/Datums/Ref.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"

// ---- Moving ------------------------------------------------------------------------------------------------------

Err Element::move(const double* vector, Arr<Atom>* atoms) { return movePick(vector, getWholeElementPick(), atoms); }
// move() comes through here with the whole-element pick, so a class that supplies its own movePick
// also decides what a plain move does.
Err Element::movePick(const double*, const Pick&, Arr<Atom>*) { return Err_NotApplicable; }

// Success with found set to false means that there is no preferred direction. The vector isn't
// written then, so callers must test found before they read it.
Err Element::getPreferredMoveNormVector(const Pick*, double*, bool* found) const {
    *found = false;
    return Err_Success;
}

int Element::getFlipCapabilityAndCommands(Arr<CoreId::Enum>*) const { return FlipCapability::None; }

// ---- References and picks, which can be converted without loss -----------------------------------------------------

bool Element::convertPickToGeomRef(const Pick& pick, GeomRef* ref) const {
    // On false the caller's ref keeps its former content.
    if (pick.isNull() || pick.isForeign())
        return false;
    // The last tag becomes the geometry tag and those before it the intermediate path: tags 5, 8,
    // 3 give the path 5, 8 and the tag 3. A pick without tags gets -1.
    const int tag = pick.numTags() > 0 ? pick.getTag() : -1;
    *ref = GeomRef(pick.getElemId(), tag, pick.isInstance(), pick.getSubTag());
    Arr<int> path;
    for (int i = 0; i + 1 < pick.numTags(); ++i)
        path.push_back(pick.getTag(i));
    ref->setIntermediateTags(path);
    return true;
}

// Must push the tags in the order in which convertPickToGeomRef split them: the path 5, 8 and the
// tag 3 become 5, 8, 3 again.
bool Element::convertGeomRefToPick(const GeomRef& ref, Pick* pick) const {
    *pick = Pick(ref.getElementId());
    for (const int tag : ref.getIntermediateTags())
        pick->pushTag(tag);
    // A whole element gets no tag, so that numTags() stays 0 and converting back yields -1 again.
    if (!ref.isWholeElement())
        pick->pushTag(ref.getGeomTag());
    pick->setInstance(ref.isInSymbol());
    // -1 means that there is no subtag; passing it on would turn it into a point of the pick.
    if (ref.getSubTag() != -1)
        pick->setPoint(ref.getSubTag());
    return true;
}

bool Element::convertPickToRef(const Pick&, Owner<Ref>*) const { return false; }

// Both public forms go through getWholeElementPick_, so a different whole-element pick has to be
// supplied there only. The GeomRef below is built from the id separately.
Pick Element::getWholeElementPick() const { return getWholeElementPick_(); }
Pick Element::createWholeElementPick() const { return getWholeElementPick_(); }
Pick Element::getWholeElementPick_() const { return Pick(m_id); }
GeomRef Element::getWholeElementGeomRef() const { return GeomRef(m_id); }

Err Element::getPlaneFromGeomRef(const GeomRef&, Plane*, Arr<Atom>*) const { return Err_NotApplicable; }
Err Element::getUnderlyingRefPlane(const SegInPlaneRef&, const double*, const Plane*, Plane*, Arr<Atom>*) const {
    return Err_NotApplicable;
}
Err Element::toggleRef(const CurveSegInPlaneRef*, Owner<CurveSegInPlaneRef>*, const ADocument*, const XYZ&) const {
    return Err_NotApplicable;
}
void Element::addAssociatedPicks(const DBView&, const Pick&, OwnerArr<Pick>*) const {}
bool Element::isPriorityReference(const Pick&) const { return false; }
Err Element::getRefsToDimensionFrom(bool, const Pick*, Arr<TempDimData>*) const { return Err_NotApplicable; }
Err Element::createSelfDims(ADocument*, const Pick*, ElementId, int, const GView*, OwnerArr<Dimension>*,
                            Arr<ElementId>*) const {
    return Err_NotApplicable;
}

// False means that the element has no transform of its own, but trf is still reset to the default
// one, so no old value remains in it.
bool Element::getInstanceTrf(Trf* trf) const {
    *trf = Trf();
    return false;
}

void Element::getSelectionFilterPath_(Arr<AString>*) const {}
