/*
 * Makes families self-contained as far as possible and reports members that still depend on
 * something outside. fixIllegalMemberRefsInAllFams is the main path: it clears phases of views,
 * pulls sketch planes into families, optionally touches members, and only then checks each family
 * that is savable and not in place. The check walks what the family depends on and collects
 * offending members, for which a failure is posted. A full regeneration ends the run.
 */
#include "Checks/FamilyMemberRefs.h"

#include "Family/Family.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Loading/CorruptFamilyDeletionPathStopper.h"
#include "Loading/FamilyLoadFailures.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Views/DBView.h"

namespace {

template <class T>
std::vector<T*> findAll(const ADocument* doc) {
    // Callers change elements and family membership while looping, so the list is completed first.
    std::vector<T*> found;
    for (ElementId id : doc->getElementTable().getIds(T::s_GetARunTimeClass()))
        found.push_back(doc->getElementAs<T>(id));
    return found;
}

bool isInLoadedFamily(const ADocument* doc, const Element* element) {
    // In a family document, members of the family being edited don't count as loaded.
    return element->isInAFamily() && element->getFamilyId() != doc->getOwnerFamilyId();
}

bool takeViewsOutOfPhases(ADocument* doc) {
    bool isAnyChanged = false;
    for (DBView* view : findAll<DBView>(doc)) {
        if (!isInLoadedFamily(doc, view) || !view->getViewPhaseId().isValid())
            continue;
        // An empty id means no phase. A second run finds nothing to clear and returns false.
        view->setViewPhaseId(ElementId());
        isAnyChanged = true;
    }
    return isAnyChanged;
}

// A plane that is only used by a sketch belongs to the sketch's family.
void pullSketchPlanesIntoFamilies(ADocument* doc) {
    for (const Sketch* sketch : findAll<Sketch>(doc)) {
        auto* family = doc->getElementAs<FamilyBase>(sketch->getFamilyId());
        // A plane is only fetched if the family exists, so the family needs no further null check
        // below.
        const SketchPlane* plane = family && isInLoadedFamily(doc, sketch) ? sketch->getSketchPlane() : nullptr;
        // A plane already in the family is left alone, and so is one whose own sketch id names
        // another sketch.
        if (!plane || plane->getFamilyId() == family->getId() || plane->getSketchId_() != sketch->getId())
            continue;
        FYI::fyiComment(
            AString::format("SketchPlane id = %d will be pulled into the family of its Sketch --  [Family {%s}, "
                            "id = %d]",
                            plane->getId().getInt(), family->getName().c_str(), family->getId().getInt()));
        addNewElementToFamily(doc, family, plane->getId());
    }
}

// Updates touched members with propagation suppressed, in contrast to the default regeneration at
// the end of fixIllegalMemberRefsInAllFams.
void regenerateAlone(ADocument* doc) {
    RegenerateOptions options("fixIllegalMemberRefsInAllFams");
    options.setSuppressAllPropagation(true);
    doc->regenerate(options);
}

void touchMembers(ADocument* doc, bool onlyGeometry) {
    for (const FamilyBase* family : findAll<FamilyBase>(doc)) {
        if (family->isInPlace())
            continue;
        for (const auto& [id, index] : family->getContents()) {
            const Element* member = doc->getElement(id);
            // Members without geometry steps have nothing to rebuild, so their Finish atom is
            // touched instead.
            if (member && onlyGeometry)
                member->markAtomTouched(member->hasGeomSteps() ? AtomType::GeometryRebuild : AtomType::Finish);
            else if (member)
                markAllAtomsTouched(member, doc, nullptr);
        }
    }
    // Called once after the loops, so all families are updated together.
    regenerateAlone(doc);
}

}  // namespace

void collectIllegalMemberRefs(const ADocument* doc, ElementId familyId, kvo::Set<ElementId>* memberIds) {
    // The stopper serves as the admissibility test of the walk and gathers the illegal elements on
    // the way. The set of parents is needed for the call but not used afterwards.
    CorruptFamilyDeletionPathStopper stopper;
    DeletionParentsAdder adder(doc, true, true);
    adder.setAdmissibilityTest(&stopper);
    kvo::Set<ElementId> parents;
    adder.add(familyId, &parents, &parents);
    // The result replaces what memberIds held; if nothing illegal is found, the set stays as it
    // was. Pass an empty set to tell the cases apart.
    if (!stopper.getIllegalElements().empty())
        *memberIds = stopper.getIllegalElements();
}

void postMembersReferToOutside(const FamilyBase& family, const kvo::Set<ElementId>& memberIds) {
    Owner<FailureMessage> failure(new FailureMessage(FamilyLoadFailures::MembersReferToOutside));
    failure->setMessageString(family.getName());
    failure->setRefsToShow(memberIds.empty() ? kvo::Set<ElementId>{family.getId()} : memberIds);
    failure->setAddExtraGRefsIfNeeded(false);
    // With no members there is nothing to delete, so the failure comes without that resolution.
    if (!memberIds.empty())
        failure->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(memberIds));
    family.getDocument()->postError(std::move(failure));
}

int fixIllegalMemberRefsInAllFams(ADocument* doc, bool touchAllAtoms, bool touchGeometryAtoms) {
    enum Result : int { RefersOutside = 1, ViewsChanged = 2 };
    // The bits are independent: changed views and a family with outside references together give 2
    // | 1 = 3.
    int result = takeViewsOutOfPhases(doc) ? ViewsChanged : 0;
    pullSketchPlanesIntoFamilies(doc);
    // If both flags are set, geometry wins, because the second flag alone picks the mode.
    if (touchAllAtoms || touchGeometryAtoms)
        touchMembers(doc, touchGeometryAtoms);
    for (const FamilyBase* family : findAll<FamilyBase>(doc)) {
        // A fresh set for each family; it stays empty for those in place or not savable, which are
        // skipped.
        kvo::Set<ElementId> members;
        if (!family->isInPlace() && family->isSavable())
            collectIllegalMemberRefs(doc, family->getId(), &members);
        if (members.empty())
            continue;
        postMembersReferToOutside(*family, members);
        result |= RefersOutside;
    }
    doc->regenerate(RegenerateOptions("fixIllegalMemberRefsInAllFams"));
    return result;
}
