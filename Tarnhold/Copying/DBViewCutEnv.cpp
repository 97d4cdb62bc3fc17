// Supports cuts whose elements belong to a view, and pastes them into a view again. The factory
// settles the view of the cut and records its axes, origin, type and, for a plan, its level; it
// returns null where another kind of environment has to be tried. When pasting,
// doInitialPasteWithTrf picks a target view from that record if the caller gives none, mapParents
// pairs the old view with its counterpart, and moveToNewPlane lets the paste helper of each
// element adjust it. Ids recorded at the cut belong to the source document, so they are looked up
// there and not in the target.
#define A_SOURCE "Elem\\DBViewCutEnv"
#include "Copying/DBViewCutEnv.h"

#include "Copying/ViewMapping.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FindViews.h"
#include "TovelDB/Views/ViewEnvironment.h"

#include <algorithm>

A_CLASS_DEF(DBViewCutEnv, KrnCuttingEnvironment, A_KIND_ONLY)

// ---- Cutting -----------------------------------------------------------------------------------------------------

DBViewCutEnv::DBViewCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting)
    : KrnCuttingEnvironment(doc, view, cutting) {
    // A document without an owner family is a project; createDBViewCutEnv repeats this test for
    // the parents of sketches. Without a view, no old sketch plane is set here.
    const bool isProject = !doc->getOwnerFamilyId().isValid();
    if (view)
        setOldSketchPlane(doc->getElementAs<SketchPlane>(getCurSketchPlaneIdInEnv(doc, view, isProject)), nullptr,
                          isProject);
}

// Each return of null drops the environment built so far, since Owner deletes it, and
// newCuttingEnvironment then goes on to its next candidate.
Owner<DBViewCutEnv> DBViewCutEnv::createDBViewCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting) {
    Owner<DBViewCutEnv> environment(new DBViewCutEnv(doc, view, cutting));
    if (cutting->getNumElementCopies() == 0)
        return nullptr;
    // Must precede findViewOfCut, which asks the base class through isHandledByBase which parents
    // are old sketches, sketch planes or generic parents. Parents not known there by then would
    // count as unsupported and end the attempt.
    environment->processSketchPlaneAndSketchParents(doc, cutting, nullptr, !doc->getOwnerFamilyId().isValid());
    const DBView* ofCut = environment->findViewOfCut(doc, view);
    if (!ofCut)
        return nullptr;
    // The values are copied, so pasting does not depend on the view of the cut staying as it was.
    environment->m_origin = ofCut->getDeprecatedViewOrigin();
    ofCut->getViewDirections(&environment->m_horizontal, &environment->m_vertical, &environment->m_project);
    environment->m_viewType = ofCut->getViewType();
    // For a view that is no plan of a level the id stays invalid, and findViewFor then searches by
    // direction instead of by level.
    if (const Element* level = isPlanOfLevel(ofCut->getViewType()) ? ofCut->getGenElement() : nullptr)
        environment->m_levelOfViewId = level->getId();
    dbgPasteLine("DBViewCutEnv: SUCCESS");
    return environment;
}

// A sheet or drafting view given by the caller is itself the result. In the other cases exactly
// one parent must be a view, each requested element must agree, and each remaining parent must be
// one that the base class handles.
const DBView* DBViewCutEnv::findViewOfCut(ADocument* doc, const DBView* view) const {
    const DBView* found = nullptr;
    int numViews = 0;
    kvo::Set<ElementId> unsupported;
    for (const ElementId id : getCutting()->totalParents()) {
        // A second view already rules out a unique one, so counting stops: a cut with parents in
        // five views is logged with the number 2. The set of unsupported parents may be incomplete
        // then, but the test for a single view fails before it is used.
        if (numViews == 2)
            break;
        if (const auto* parent = doc->getElementAs<DBView>(id)) {
            found = parent;
            ++numViews;
        } else if (!isHandledByBase(id)) {
            unsupported.insert(id);
        }
    }
    if (view && (view->getViewType() == ViewType::Sheet || view->getViewType() == ViewType::Drafting)) {
        if (numViews != 1 || found != view) {
            dbgPasteLine("RLM_DBG DBViewCuttingHelper: Inconsistency, input DBView != calculated parent DBView");
            dbgPasteLine(
                "RLM_DBG Inconsistencies found while creating DBViewCuttingHelper for Drafting view.  Paste "
                "will not work.  See Journal for more details.");
        }
        return view;
    }
    if (numViews != 1) {
        dbgPasteLine(AString::format("DBViewCuttingHelper: not one dbview:%d", numViews));
        return nullptr;
    }
    if (!canAllTakePart())
        return nullptr;
    // Names each parent that prevents this environment, so that the log explains why another one
    // was chosen.
    for (const ElementId id : unsupported)
        if (const Element* parent = doc->getElement(id))
            dbgPasteLine(AString::format("DBViewCuttingHelper: unsupported parent: %s", parent->debugGetClassName()));
    return unsupported.empty() ? found : nullptr;
}

// One element that refuses is enough to reject the whole cut. A family instance, for example,
// agrees only if its family is 2D. The question goes to the copy in the cutting, not to the
// original element.
bool DBViewCutEnv::canAllTakePart() const {
    for (const ElementId id : getCutting()->cutRequest()) {
        const Element* copy = getCutting()->getCopy(id);
        if (!copy)
            return A_WARNED(false, "Not all items in cutRequest in cutting copy list!");
        const PasteHelper* helper = copy->getPasteHelper();
        if (!helper || !helper->canParticipateInDBViewBasedCutting()) {
            dbgPasteLine(AString::format("DBViewCuttingHelper: unsupported element: %s", copy->debugGetClassName()));
            return false;
        }
    }
    return true;
}

// Callers may pass null for what they don't need. Each other array must have room for three
// doubles.
Err DBViewCutEnv::getViewTypeAndPlane(ViewType::Enum* type, double* origin, double* horizontal, double* vertical,
                                      double* project) const {
    if (type)
        *type = m_viewType;
    const std::pair<double*, const XYZ*> outputs[] = {
        {origin, &m_origin}, {horizontal, &m_horizontal}, {vertical, &m_vertical}, {project, &m_project}};
    for (const auto& [output, value] : outputs)
        if (output)
            std::copy_n(value->data(), 3, output);
    return Err_Success;
}

// ---- Pasting -----------------------------------------------------------------------------------------------------

// The plan of the chosen level, or of the level that matches the original one; otherwise a view with the same
// direction.
DBView* DBViewCutEnv::findViewFor(ADocument* doc) const {
    // A level set by setLevelId wins. Otherwise the elevation of the original level, read from the
    // source document, selects the level in the target.
    ElementId levelId = m_levelId;
    const auto* former = getDocument()->getElementAs<Level>(m_levelOfViewId);
    if (former && !levelId.isValid())
        findBestMatchingLevel(doc, former->getElevation(), &levelId, nullptr);
    return doc->getElementAs<DBView>(former ? findDBViewByLevel(doc, m_viewType, levelId)
                                            : findDBViewByDir(doc, m_viewType, m_project, {}));
}

Err DBViewCutEnv::doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double* point,
                                        ClipboardType::Enum clipboard, bool mayCreateLevels,
                                        const kvo::Map<ElementId, ElementId>* initialIds,
                                        const PreservationFlags& flags, const Trf& trf, const Trf& viewTrf,
                                        ElementId sketchPlaneId, const CopyPasteOptions& options,
                                        Arr<ElementId>* pastedIds, kvo::Map<ElementId, ElementId>* newToOld) {
    // True only for a plan sent to a different level, such as one cut from level 1 with level 2
    // chosen. With the same level, or none, in the same document, the view stays null and the base
    // class gets it so.
    const bool isOtherLevel = m_levelId.isValid() && m_levelOfViewId.isValid() && m_levelId != m_levelOfViewId;
    if (!view && (isOtherLevel || doc != getDocument())) {
        view = findViewFor(doc);
        if (!view) {
            // The first message is for cuts from the plan of a level, the second for cuts from
            // views without one.
            doc->postError(Owner<FailureMessage>(new FailureMessage(m_levelOfViewId.isValid()
                                                                        ? FamilyFailures::CantCopySelectionToNonStory
                                                                        : FamilyFailures::CantPasteSelection)));
            return Err_Failure;
        }
    }
    return KrnCuttingEnvironment::doInitialPasteWithTrf(doc, view, point, clipboard, mayCreateLevels, initialIds, flags,
                                                        trf, viewTrf, sketchPlaneId, options, pastedIds, newToOld);
}

// The base class maps what it can first; this override deals only with what is left, and fails at
// the first parent that it can't place.
Err DBViewCutEnv::mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                             const kvo::Set<ElementId>& parents, ParentMappingForPaste* mapping) {
    if (const Err err = KrnCuttingEnvironment::mapParents(doc, view, mayCreateLevels, sketchPlaneId, parents, mapping))
        return err;
    const ADocument* source = getDocument();
    for (const ElementId id : mapping->getUnmappedParents()) {
        // Such a parent may stay unmapped here without being an error.
        if (isHandledByBase(id))
            continue;
        // Within one document the view stands for itself, even if another one is given. Across
        // documents a target view is required; without it even a view counts as unknown and the
        // paste fails below.
        if (source->getElementAs<DBView>(id) && (doc == source || view)) {
            mapping->addMapping(id, doc == source ? id : view->getId());  // another project has its own views
            continue;
        }
        ADumpContext& out = dbgOut(dbgPasteOutputCode());
        out.printf("*** CP: unknown parent in PlaceHelper::mapParents: ");
        if (const Element* parent = source->getElement(id))
            dumpElementOneLine(out, parent);
        A_WARN("unknown parent in PlaceHelper::mapParents; see details in journal");
        doc->postError(
            Owner<FailureMessage>(new FailureMessage(CopyPasteFailures::CannotPasteViewSpecElemsFromDiffViews)));
        return Err_Failure;
    }
    return Err_Success;
}

// Generic parents are updated before any element, and a failure there leaves the elements
// untouched by this method.
Err DBViewCutEnv::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    if (const Err err = updateGenericParents(doc, view))
        return err;
    // Collected completely before the first update, because each helper receives the whole set.
    // Members of groups are left out of it, though the loop below still updates those that are not
    // locked.
    kvo::Set<ElementId> together;
    for (const ElementId id : getRequestedIdArr())
        if (const Element* element = doc->getElement(id); element && !element->isElementGroupMember())
            together.insert(id);
    if (view)
        together.insert(view->getId());
    const UpdateForPasteArgs args(getCutting());
    // One transform serves all elements. The order of the factors matters, because transforms do
    // not commute in general.
    const Trf way = trf * getTransformToView(view);
    for (const ElementId id : getRequestedIdArr()) {
        Element* element = doc->getElement(id);
        PasteHelper* helper = element ? element->getPasteHelper() : nullptr;
        // Elements that no longer exist or have no helper are passed over, as are group members
        // locked for regeneration.
        if (!helper || (element->isElementGroupMember() && element->isLockedForRegen()))
            continue;
        const Err err = helper->updateForPasteInView(doc, view, nullptr, together, &way, &args);
        // A helper that has nothing to do in a view answers Err_NotApplicable, which must not stop
        // the others. Any other error ends the loop, with the earlier elements already updated.
        if (err && err != Err_NotApplicable)
            return err;
    }
    return Err_Success;
}
