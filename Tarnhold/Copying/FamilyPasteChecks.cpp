#define A_SOURCE "Elem\\FamilyUtil"
#include "Copying/FamilyPasteChecks.h"

#include "Annora/FilledRegion.h"
#include "Annora/TagNote.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Graphics/ControlIconElem.h"
#include "Instances/ElementKinds.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Instances/ImportInstance.h"
#include "Kernova/KernovaKinds.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchEditMgr.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/TovelDBKinds.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

// ---- Failures ---------------------------------------------------------------------------------------------------

using Failures = FamilyPasteFailures;
const RegisterFailureDefinition kFailures[] = {
    defineFailure(Failures::NewerAndOlderKind, FailureSeverity::Error,
                  {"String_Family_CantCopyBetweenTovelDesignFamiliesAndNon"}),
    defineFailure(Failures::GroupsBetweenInPlace, FailureSeverity::Error,
                  {"String_Family_CantCopyGroupsBetweenSameDocInplaceFam"}),
    defineFailure(Failures::ModelAndAnnotation, FailureSeverity::Error,
                  {"String_Family_CantCopyBetweenModelAndAnnotFam"}),
    defineFailure(Failures::IntoInPlace, FailureSeverity::Error, {"String_Family_CantCopyElemsToInplaceFam"}),
    defineFailure(Failures::FlatIntoSpatial, FailureSeverity::Error, {"String_Family_CantCopyFrom2dTo3dFam"}),
    defineFailure(Failures::SpatialIntoFlat, FailureSeverity::Error, {"String_Family_CantCopyFrom3dTo2dFam"}),
    defineFailure(Failures::DetailIntoProfile, FailureSeverity::Error,
                  {"String_Family_CantCopyFromDetailToProfileFam"}),
    defineFailure(Failures::DatumsIntoNewerKind, FailureSeverity::Error,
                  {"String_Family_CantCopyLevelsOrRefPlanesToNonMassFamily"}),
    defineFailure(Failures::SlantedIntoSelfOrienting, FailureSeverity::Error,
                  {"String_Family_CantCopySymbolicElementToSelfOrientingFamily"}),
};

// ---- Kinds of elements ------------------------------------------------------------------------------------------

bool isGroup(const Element* element) { return DLLAccess_Gathra::getInstance().isGroupElement(element); }
bool isGroupOrMember(const Element* element) { return isGroup(element) || element->isElementGroupMember(); }
bool isPlainCurve(const Element* element) { return element->getRuntimeClass() == CurveElem::s_GetARunTimeClass(); }

// Lines, regions and components that are only visible in views along their normal.
bool isSymbolic(const Element* element) {
    const FamilyHelper* helper = element->getFamilyHelper();
    return helper && helper->getVisType() == FamElemVisType::Planar;
}

// False if the normal of a curve can't be determined. Other elements without a normal may have any orientation.
bool getSymbolicNormal(const Element* element, XYZ* normal) {
    *normal = XYZ(0, 0, 1);
    if (!isSymbolic(element))
        return true;
    if (const auto* curve = asKindOf<const CurveElem>(element))
        return curve->getPlaneNorm(normal) == Err_Success;
    if (const auto* region = asKindOf<const FilledRegion>(element))
        region->getNormal(normal);
    else if (const auto* instance = asKindOf<const FamilyInstance>(element))
        instance->getPlacementNormal(normal);
    return true;
}

ElementId getCategory(const FamilyBase* family) { return family ? family->getFamilyCategoryId() : ElementId(); }

bool belongsToOldFamily(const FamilyPasteCompatibility& record, const Element* element) {
    return elementBelongsToOldFamily(record.m_from, record.m_to, element, kvo::IsMemberOf(record.m_elements),
                                     record.m_source ? record.m_source->getId() : ElementId(),
                                     record.m_target ? record.m_target->getId() : ElementId());
}

}  // namespace

// ---- Differences between the families ---------------------------------------------------------------------------

FamilyPasteCompatibility::FamilyPasteCompatibility(const ADocument* from, const ADocument* to,
                                                   const PastedElements& elements, const FamilyBase* source,
                                                   const FamilyBase* target, bool isTransfer)
    : m_from(from),
      m_to(to),
      m_elements(elements),
      m_source(source),
      m_target(target),
      m_lacksFamily(!source || !target),
      m_differsInFlatness(!m_lacksFamily && source->is2d() != target->is2d()),
      m_differsInModel(!m_lacksFamily && source->isModel() != target->isModel()),
      m_differsInProfile(!m_lacksFamily && source->isProfile() != target->isProfile()),
      m_isIntoInPlace(target && target->isInPlace()),
      m_areNewerKind(!m_lacksFamily && source->isNew2010() && target->isNew2010() && getCategory(target) != OST_Mass),
      m_isTransfer(m_lacksFamily && isTransfer),
      m_isIntoSelfOrienting(target && target->isSelfOrienting()) {
    if (!m_lacksFamily && !source->is2d() && !target->is2d() && (m_differsInModel || m_differsInProfile))
        A_WARN("Unexpected kind of family");
}

bool FamilyPasteCompatibility::needsNoCheck() const {
    return !m_lacksFamily && !m_differsInFlatness && !m_differsInModel && !m_differsInProfile && !m_isIntoInPlace &&
           !m_areNewerKind;
}

// ---- A single element -------------------------------------------------------------------------------------------

namespace {

// Checks pasting between annotation and model families.
bool canChangeFlatness(const FamilyPasteCompatibility& record, const Element* element, ElementId* shownId) {
    if (const auto* sketch = asKindOf<const Sketch>(element)) {
        if (sketch->isUsed())
            *shownId = sketch->getUserId();
        return !sketch->isUsed();
    }
    if (asKindOf<const FamilyInstance>(element) || isGroupOrMember(element) ||
        (record.m_target->isProfile() && asKindOf<const ControlIconElem>(element)))
        return false;
    return !asKindOf<const CurveElem>(element) ||
           !(getCategory(record.m_source) == OST_DetailComponents && record.m_target->isModel());
}

bool isAllowedInProfile(const Element* element) {
    const auto* curve = asKindOf<const CurveElem>(element);
    return !(curve && curve->isReferenceLine()) && !asKindOf<const FilledRegion>(element) &&
           !asKindOf<const FamilyInstance>(element) && !asKindOf<const ControlIconElem>(element);
}

}  // namespace

bool canPasteElementIntoFamily(const FamilyPasteCompatibility& record, const Element* element, ElementId* shownId,
                               FailureDefinitionId* failure) {
    *shownId = element->getId();
    if (record.m_differsInModel) {
        *failure = Failures::ModelAndAnnotation;
        return false;
    }
    XYZ normal;
    if (record.m_isIntoSelfOrienting) {
        if (!getSymbolicNormal(element, &normal))
            return A_WARNED(false, "Can't obtain sketch plane normal for CurveElem");
        if (!vecsAreParallel(normal, XYZ(0, 0, 1))) {
            *failure = Failures::SlantedIntoSelfOrienting;
            return false;
        }
    }
    if (record.needsNoCheck())
        return true;
    const ElementId sourceId = record.m_source ? record.m_source->getId() : ElementId();
    if (element->getFamilyId().isValid() && element->getFamilyId() != sourceId) {
        if (belongsToOldFamily(record, element))
            return true;
        *failure = CopyPasteFailures::CannotCopyBetweenFamilyAndProjectError;
        dbgOut(5).printf("RLM_DBG: %s Element doesn't belong to old family(%d vs %d), disallowing paste.\n",
                         element->getClassName(), element->getFamilyId().getInt(), sourceId.getInt());
        A_WARN("Expected element to belong to old family.  See journal for details");
        return false;
    }
    if (record.m_isIntoInPlace) {
        if (asKindOf<const TextNote>(element) || asKindOf<const ControlIconElem>(element) ||
            asKindOf<const Opening>(element)) {
            *failure = Failures::IntoInPlace;
            return false;
        }
        if (!record.m_lacksFamily && !record.m_differsInFlatness && !record.m_differsInProfile)
            return true;
    }
    if ((record.m_lacksFamily || record.m_differsInFlatness) && record.m_target && !record.m_target->is2d() &&
        asKindOf<const FilledRegion>(element)) {
        *failure = record.m_isIntoInPlace ? Failures::IntoInPlace : Failures::FlatIntoSpatial;
        return false;
    }
    if (record.m_differsInFlatness) {
        *failure = record.m_source->is2d() ? Failures::FlatIntoSpatial : Failures::SpatialIntoFlat;
        return canChangeFlatness(record, element, shownId);
    }
    if (record.m_differsInProfile) {
        *failure = Failures::DetailIntoProfile;
        return isAllowedInProfile(element);
    }
    if (record.m_lacksFamily)
        return canPasteElementWithoutFamily(record, element, failure);
    *failure = Failures::DatumsIntoNewerKind;  // both families are of the newer kind
    return !asKindOf<const Level>(element) && !asKindOf<const RefPlane>(element);
}

// ---- Between a family and a project -----------------------------------------------------------------------------

namespace {

bool canPasteCurve(const CurveElem* curve, const FamilyBase* target) {
    if (!target)
        return isPlainCurve(curve);
    if (curve->getUserData() && !curve->getUserData()->isAllowedInFamily())
        return false;
    return isPlainCurve(curve) &&
           (sketchEditMgr(target->getDocument()).inSketchMode() || target->is2d() == curve->isElementViewSpecific());
}

bool canPasteIntoFlat(const FamilyBase* family, const Element* element) {
    const auto* import = asKindOf<const ImportInstance>(element);
    return asKindOf<const ImageInstance>(element) || (import && import->isElementViewSpecific()) ||
           (family->isModel() && asKindOf<const RefPlane>(element)) || asKindOf<const TextNote>(element) ||
           asKindOf<const FilledRegion>(element);
}

bool canPasteIntoSpatial(const Element* element) {
    const auto* import = asKindOf<const ImportInstance>(element);
    return asKindOf<const ImageInstance>(element) || (import && !import->isElementViewSpecific()) ||
           asKindOf<const RefPlane>(element) || asKindOf<const Text3dElem>(element) ||
           asKindOf<const TextNote>(element);
}

}  // namespace

bool canPasteElementWithoutFamily(const FamilyPasteCompatibility& record, const Element* element,
                                  FailureDefinitionId* failure) {
    *failure = CopyPasteFailures::CannotCopyBetweenFamilyAndProjectError;
    const bool sidesAgree = !record.m_source == !record.m_target;
    if (record.m_isTransfer)
        return sidesAgree ||
               !(asKindOf<const GenSweep>(element) || asKindOf<const ControlIconElem>(element) || isGroup(element) ||
                 asKindOf<const BrowserOrganization>(element) || asKindOf<const ParamElemProject>(element));
    if (const auto* sketch = asKindOf<const SketchBase>(element))
        return sketch->isUsed();
    if (element->isElementGroupMember())
        return false;
    const PasteHelper* helper = element->getPasteHelper();
    if (isTypeOrSketchElement(element) || (helper && helper->retainAsParentInCutting()))
        return true;
    if (const auto* curve = asKindOf<const CurveElem>(element))
        return canPasteCurve(curve, record.m_target);
    if (DLLAccess_Replico::getInstance().isArray(element))
        return true;
    if (const auto* dimension = asKindOf<const Dimension>(element)) {
        ElementEvaluator evaluator(dimension);
        return sidesAgree || !dimension->isLabeled(evaluator);
    }
    const FamilyBase* family = record.m_source ? record.m_source : record.m_target;
    if (!family || family->isDummyRefId(element->getId()))
        return true;
    if (family->is2d())
        return sidesAgree || canPasteIntoFlat(family, element);
    if (family->isModel())
        return sidesAgree || canPasteIntoSpatial(element);
    A_WARN("unknown family type");
    return false;
}

// ---- The whole paste --------------------------------------------------------------------------------------------

namespace {

class PasteCheck {
public:
    PasteCheck(const FamilyPasteCompatibility& record, ADocument* postTo) : m_record(record), m_postTo(postTo) {}

    // These return whether something was refused.
    bool refusesKinds() {
        const FamilyBase *source = m_record.m_source, *target = m_record.m_target;
        const bool isFromNewer = source && source->isNew2010(), isIntoNewer = target && target->isNew2010();
        return isFromNewer != isIntoNewer && refuse(Failures::NewerAndOlderKind, ElementId());
    }
    bool refusesTagsAndGroups() {
        const FamilyBase *source = m_record.m_source, *target = m_record.m_target;
        const bool differ = getCategory(source) != getCategory(target) || !getCategory(target).isValid();
        const bool areInPlaceTogether = source && target && source->isInPlace() && target->isInPlace() &&
                                        source->getDocument() == target->getDocument();
        if (source == target || (!differ && !areInPlaceTogether))
            return false;
        for (const auto& [id, copy] : m_record.m_elements) {
            const Element* element = copy->getElement();
            if (!element || (source && belongsToOldFamily(m_record, element)))
                continue;
            if (differ && source && asKindOf<const TagNote>(element) && element->getFamilyId() == source->getId())
                return refuse(FamilyFailures::CannotPasteLabelsAcrossFamilies, id);
            if (areInPlaceTogether && isGroupOrMember(element))
                return refuse(Failures::GroupsBetweenInPlace, id);
        }
        return false;
    }
    bool refusesAnElement(const kvo::Set<ElementId>& exempt) {
        if (m_record.needsNoCheck() && !m_record.m_isIntoSelfOrienting)
            return false;
        for (const auto& [id, copy] : m_record.m_elements) {
            if (exempt.count(id) || !copy->getElement())
                continue;
            ElementId shownId;
            FailureDefinitionId failure = CopyPasteFailures::CannotCopyBetweenFamilyAndProjectError;
            if (!canPasteElementIntoFamily(m_record, copy->getElement(), &shownId, &failure))
                return refuse(failure, shownId);
        }
        return false;
    }

private:
    // Ids from another document would highlight the wrong elements.
    bool refuse(const FailureDefinitionId& failure, ElementId shownId) {
        Owner<FailureMessage> message(new FailureMessage(failure));
        if (shownId.isValid() && m_postTo == m_record.m_from)
            message->setRefsToShow(shownId);
        m_postTo->postFailure(std::move(message));
        return true;
    }

    const FamilyPasteCompatibility& m_record;
    ADocument* m_postTo;
};

}  // namespace

bool checkPasteBetweenFamilies(const ADocument* from, const ADocument* to, const Element* sourceFamily,
                               const Element* targetFamily, ADocument* postTo, const PastedElements& elements,
                               bool isTransfer, const kvo::Set<ElementId>& exempt) {
    if (isTrackingPreviewElements(to))
        return false;
    const FamilyPasteCompatibility record(from, to, elements, asKindOf<const Family>(sourceFamily),
                                          asKindOf<const Family>(targetFamily), isTransfer);
    PasteCheck check(record, postTo);
    return (!isTransfer && check.refusesKinds()) || check.refusesTagsAndGroups() || check.refusesAnElement(exempt);
}

bool DLLAccess_TarnholdImpl::checkPasteBetweenFamilies(const ADocument* from, const ADocument* to,
                                                       const Element* sourceFamily, const Element* targetFamily,
                                                       ADocument* postTo,
                                                       const kvo::Map<ElementId, Owner<ElementAndGRep>>& elements,
                                                       bool isTransfer, const kvo::Set<ElementId>& exempt) {
    return ::checkPasteBetweenFamilies(from, to, sourceFamily, targetFamily, postTo, elements, isTransfer, exempt);
}
