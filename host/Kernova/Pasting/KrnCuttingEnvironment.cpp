/*
 * Pastes a cutting into a document and puts the copies into the right plane. Before the paste,
 * processSketchPlaneAndSketchParents sorts the planes of the originals into one main group and the
 * rest. doInitialPasteWithTrf then maps the parents to replacements, lets the cutting create the
 * copies, moves them and regenerates. The steps share m_newPlaneId, which mapParents finds and
 * updateGenericParents needs, and m_ids, which lists the copies to be moved. The source document
 * is reached through a weak pointer to the cutting, so it can be gone by the time of the paste.
 */
#include "Kernova/Pasting/KrnCuttingEnvironment.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewEnvironment.h"

A_CLASS_DEF(KrnCuttingEnvironment, CuttingEnvironment, A_KIND_ONLY)

KrnCuttingEnvironment::KrnCuttingEnvironment(ADocument* doc, const DBView*, ElementCutting* cutting)
    : m_cutting(cutting) {
    for (const ElementId id : cutting->totalParents()) {
        // Parents that no longer exist are skipped. A unique key counts from 0 upwards, so a
        // negative one means that the element has none.
        const Element* parent = doc->getElement(id);  // content of a loaded family is found through the family
        if (parent &&
            (asKindOf<const FamilyBase>(parent) || parent->isInUserInaccessibleFamily() ||
             parent->getUniqueElementKey() >= 0 || ProjectStandardsUtils::isProjectStandardsElementForPaste(parent)))
            m_genericParents.insert(id);
    }
}

void KrnCuttingEnvironment::setOldSketchPlane(const SketchPlane* plane, const Arr<ElementId>* samePlanes,
                                              bool isFixed) {
    // Replaces the main group only; m_furtherPlanes stays as it is. Without a plane the id becomes
    // invalid, and the group holds just the planes in samePlanes.
    m_oldPlanes.clear();
    m_oldPlaneId = plane ? plane->getId() : ElementId();
    if (plane)
        m_oldPlanes.insert(plane->getId());
    if (samePlanes)
        m_oldPlanes.insert(samePlanes->begin(), samePlanes->end());
    m_isPlaneFixed = isFixed;
}

void KrnCuttingEnvironment::processSketchPlaneAndSketchParents(
    ADocument* doc, const ElementCutting* cutting, kvo::Map<ElementId, kvo::Set<ElementId>>* planesOfElements,
    bool isFixed) {
    // A plane set earlier stays the reference if the document still has it; otherwise the first
    // one among the parents is taken. With A and B in the same plane and C in another, A becomes
    // m_oldPlaneId, A and B form m_oldPlanes, and C goes to m_furtherPlanes.
    const SketchPlane* first = doc->getElementAs<SketchPlane>(m_oldPlaneId);
    Arr<ElementId> same;
    m_furtherPlanes.clear();
    for (const ElementId id : cutting->totalParents()) {
        // Parents that are copied along need no replacement.
        if (cutting->cutParents().count(id))
            continue;
        if (doc->getElementAs<Sketch>(id))
            m_oldSketches.insert(id);
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        if (!plane)
            continue;
        if (!first)
            first = plane;
        else if (sketchPlanesPlanesAreSame(first, plane))
            same.push_back(id);
        else
            m_furtherPlanes.insert(id);
    }
    m_isInSeveralPlanes = !m_furtherPlanes.empty();
    setOldSketchPlane(first, &same, isFixed);
    // Planes that are copied themselves are not in m_furtherPlanes, but one that differs from the
    // first still sets the flag. This keeps getSketchPlaneIdForPaste from choosing the plane of
    // the view. The flag must have been assigned above, because this loop only adds to it.
    for (const ElementId id : cutting->cutElements()) {  // for instance the profile of a sweep
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        m_isInSeveralPlanes |= first && plane && !sketchPlanesPlanesAreSame(first, plane);
    }
    if (!planesOfElements)
        return;
    for (const ElementId id : cutting->cutElements()) {
        kvo::Set<ElementId> parents;
        doc->getElement(id)->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        for (const ElementId parent : parents)
            if (doc->getElementAs<SketchPlane>(parent))
                (*planesOfElements)[id].insert(parent);
    }
}

void KrnCuttingEnvironment::clearArrays() {
    m_ids.clear();
    m_requestedIds.clear();
}

void KrnCuttingEnvironment::dump(ADumpContext& out) const {
    out.printf("%s\n", getClassName());
    if (m_cutting)
        m_cutting->dumpTemporaries(out);
}

// ---- Parents -----------------------------------------------------------------------------------------------------

// Returns the same plane in the same document, or a free copy of it in another one.
ElementId KrnCuttingEnvironment::keepPlane(ADocument* doc, ElementId planeId) const {
    // The result is invalid if the source is gone or the id is not that of a plane. For another
    // document each call adds a new element, so callers must keep the id if several parents are to
    // share the plane.
    const auto* plane = getDocument() ? getDocument()->getElementAs<SketchPlane>(planeId) : nullptr;
    if (doc == getDocument() || !plane)
        return plane ? planeId : ElementId();
    return doc->addElement(
        new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())), ElementId(), &plane->getFrame()));
}

ElementId KrnCuttingEnvironment::getSketchPlaneIdForPaste(ADocument* doc, const DBView* view) const {
    // Only set when pasting into the source document, since the old id means nothing in another
    // one.
    const auto* own = doc == getDocument() ? doc->getElementAs<SketchPlane>(m_oldPlaneId) : nullptr;
    if (!view || m_isInSeveralPlanes || (own && m_isPlaneFixed))
        return keepPlane(doc, m_oldPlaneId);
    XYZ eye;
    view->getViewDirections(nullptr, nullptr, &eye);
    // Any nonzero result will do here, whereas the comparison with the plane of the view below
    // accepts only 1.
    if (own && vecsAreParallel(own->getZVector(), eye))
        return m_oldPlaneId;  // the view can draw in this plane as well
    const auto* ofView = doc->getElementAs<SketchPlane>(getCurOrDefaultSketchPlaneIdInEnv(doc, view));
    const auto* old = getDocument() ? getDocument()->getElementAs<SketchPlane>(m_oldPlaneId) : nullptr;
    // Without a usable old plane, or with one facing another way, the plane of the view is taken
    // as it is. If the view has none, the old plane is kept.
    if (!ofView || !old || vecsAreParallel(old->getZVector(), ofView->getZVector()) != 1)
        return ofView ? ofView->getId() : keepPlane(doc, m_oldPlaneId);
    // Moves the old plane along its normal to the height of the view's plane.
    Trf frame = old->getFrame();
    const XYZ normal = old->getZVector();
    // Only the distance along the normal counts. With the old origin at (2, 3, 0), the normal (0,
    // 0, 1) and the view's plane through (10, 10, 4), the dot product is 4 and the new origin (2,
    // 3, 4).
    frame.setOrigin(old->getOrigin() + vecDot(ofView->getOrigin() - old->getOrigin(), normal) * normal);
    Owner<SketchPlane> plane(
        new SketchPlane(doc, copyObject(ofView->getRestrictedPlaneRefAccess().getPlaneRef()), ElementId(), &frame));
    return chooseSketchPlane(doc, 0, view->getId(), plane);
}

Err KrnCuttingEnvironment::mapParents(ADocument* doc, const DBView* view, bool, ElementId sketchPlaneId,
                                      const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) {
    ADocument* source = getDocument();
    if (!source)
        return Err_Failure;
    for (const ElementId id : parents) {
        // Replacements that the mapping already has take precedence.
        if (mapping->getState(id) == ParentMappingForPaste::State::Mapped)
            continue;
        ElementId target;
        // Must be tested before isOldSketchPlaneId, which is also true for these planes. Otherwise
        // they would all fall into the one new plane.
        if (m_furtherPlanes.count(id)) {
            target = keepPlane(doc, id);
        } else if (isOldSketchPlaneId(id)) {
            // Found once per paste and then shared by all planes of the main group. A plane given
            // by the caller wins over the one derived from the view.
            if (!m_newPlaneId.isValid())
                m_newPlaneId = sketchPlaneId.isValid() ? sketchPlaneId : getSketchPlaneIdForPaste(doc, view);
            target = m_newPlaneId;
        } else if (!isOldSketchId(id) && !isOldGenericParent(id)) {
            continue;
        } else if (doc == source) {
            target = id;
        } else if (Element* parent = source->getElement(id)) {
            // The paste helper's match comes first; the element with the same unique key is only
            // used if there is none.
            PasteHelper::MatchType::Enum match{};
            target = parent->getPasteHelper()->getMatchingElementInOtherDocument(doc, nullptr, &match);
            const Element* unique =
                parent->getUniqueElementKey() >= 0 ? doc->getUniqueElement(parent->getUniqueElementKey()) : nullptr;
            if (!target.isValid() && unique)
                target = unique->getId();
        }
        // A parent without a replacement stays unmapped, which is not an error here.
        if (target.isValid())
            mapping->addMapping(id, target);
    }
    return Err_Success;
}

Err KrnCuttingEnvironment::updateGenericParents(ADocument* doc, const DBView*) {
    const auto* from = getDocument() ? getDocument()->getElementAs<SketchPlane>(m_oldPlaneId) : nullptr;
    const auto* to = doc->getElementAs<SketchPlane>(m_newPlaneId);
    // Nothing has to move if the plane itself was reused or if one of the two is missing.
    if (!from || !to || from == to)
        return Err_Success;
    // Elements keep their position in the plane; between parallel planes, they are moved along the normal.
    Trf between;
    const XYZ normal = from->getZVector();
    // With origins (0, 0, 0) and (5, 5, 3) and the normal (0, 0, 1), the shift is (0, 0, 3). The
    // sideways offset of 5 and 5 is dropped, so that the copies don't slide within the plane.
    if (vecsAreParallel(normal, to->getZVector()) == 1)
        between.setOrigin(vecDot(to->getOrigin() - from->getOrigin(), normal) * normal);
    else if (const Err err = Trf::findTrf(from->getFrame(), to->getFrame(), &between))
        return err;
    if (between.isIdentity())
        return Err_Success;
    kvo::Set<ElementId> inPlane;
    for (const ElementId id : m_ids) {
        Element* element = doc->getElement(id);
        // The copies already name the new plane as their parent but still lie where the originals
        // were. Elements whose helper overrides the update, and those in other planes, are left
        // alone.
        if (element && !element->getPasteHelper()->updateGenericParentsOverride() &&
            element->getPasteHelper()->getSketchPlaneParentId() == m_newPlaneId)
            inPlane.insert(id);
    }
    const Err err = inPlane.empty() ? Err_Success : transformElements(doc, inPlane, between);
    // Elements that can't be transformed don't make the paste fail.
    return err == Err_NotApplicable ? Err_Success : err;
}

Trf KrnCuttingEnvironment::getTransformToView(const DBView* view) const {
    double origin[3], axes[3][3];
    // getViewTypeAndPlane fails in this class, so the result is the identity unless a derived
    // class supplies the plane of the source view.
    if (!view || getViewTypeAndPlane(nullptr, origin, axes[0], axes[1], axes[2]))
        return Trf();
    XYZ right, up;
    view->getViewDirections(&right, &up, nullptr);
    // Ceiling plans are mirrored, but their content is not.
    const Trf from{axes[0], axes[1], vecCross(axes[0], axes[1]), origin},
        to{right, up, vecCross(right, up), view->getDeprecatedViewOrigin()};
    Trf way;
    // The third axis of both frames is a cross product instead of the view's own direction, so
    // both are right-handed and the transform contains no reflection. The identity is also
    // returned if no transform can be found.
    return from.isEqual(to, kVecTolerance) || Trf::findTrf(from, to, &way) ? Trf() : way;
}

// ---- Pasting -----------------------------------------------------------------------------------------------------

Err KrnCuttingEnvironment::doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double*, ClipboardType::Enum,
                                                 bool mayCreateLevels, const kvo::Map<ElementId, ElementId>* initialIds,
                                                 const PreservationFlags& flags, const Trf& trf, const Trf&,
                                                 ElementId sketchPlaneId, const CopyPasteOptions& options,
                                                 Arr<ElementId>* pastedIds, kvo::Map<ElementId, ElementId>* newToOld) {
    if (!getDocument())
        return Err_Failure;
    // Forgets the plane of the previous paste, which mapParents would otherwise use again.
    m_newPlaneId = ElementId();
    ParentMappingForPaste mapping(getDocument(), doc, initialIds);
    mapping.addParents(m_cutting->totalParents());
    if (const Err err =
            mapParents(doc, view.get(), mayCreateLevels, sketchPlaneId, m_cutting->totalParents(), &mapping))
        return err;
    kvo::Map<ElementId, ElementId> newIds;
    if (const Err err = m_cutting->pasteInto(doc, view ? view->getId() : ElementId(), mapping, options, &newIds, flags))
        return err;
    // Only done once the copies exist: if mapping or pasting fails, the lists still describe the
    // paste before.
    clearArrays();
    // If 10 was copied to 50 and its parent 3 to 51, m_ids gets both, but pastedIds only 50.
    // newToOld runs the other way, from 50 to 10, and contains 51 only if the options ask for
    // parents.
    for (const auto& [original, copy] : newIds) {
        m_ids.push_back(copy);
        if (m_cutting->cutRequest().count(original))
            addRequestedId(copy);
        const bool isParent = m_cutting->cutParents().count(original);
        if (pastedIds && !isParent)
            pastedIds->push_back(copy);
        if (newToOld && (!isParent || options.areParentsMapped()))
            newToOld->emplace(copy, original);
    }
    // Lives until the method returns, so it covers the moves and the regeneration.
    const FreePlacementScope placing;
    if (const Err err = moveToNewPlane(doc, view.get(), trf))
        return err;
    if (const Err err = doTranslationIfAny(doc, view.get(), false))
        return err;
    return finishPaste(doc, view.get());
}

Err KrnCuttingEnvironment::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    // The change of plane comes before the caller's transform, which then applies to all copies,
    // including those of parents.
    if (const Err err = updateGenericParents(doc, view))
        return err;
    const Err err =
        trf.isIdentity() ? Err_Success : transformElements(doc, kvo::Set<ElementId>(m_ids.begin(), m_ids.end()), trf);
    return err == Err_NotApplicable ? Err_Success : err;
}

Err KrnCuttingEnvironment::finishPaste(ADocument* doc, const DBView*) {
    // Runs after all moves, so that the document is regenerated with the final positions.
    return doc->regenerate(RegenerateOptions("finishPaste"));
}
