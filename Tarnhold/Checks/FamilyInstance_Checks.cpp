// Consistency repairs of an instance, and the references that it may have.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Family/Family.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/InaccurateCurve.h"
#include "Kernova/Forms/Opening.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/AfterMoves.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

namespace {

// Switches the instance to or from a work plane when its family changes. If that isn't possible, a warning says why.
Err followWorkPlaneOfFamily(ADocument* doc, FamilyInstance* instance) {
    // Where the instance is now; the comparison below is with where its family wants it.
    const bool onPlane = instance->isWorkPlaneBasedInst();
    if (onPlane == instance->shouldBeWorkPlaneBasedInst())
        return Err_Success;
    // Asks for the opposite of the present state, which is the wanted one because the two differ.
    const Err err = instance->updateForWorkPlaneBasedChange(doc, !onPlane);
    if (err == Err_Success)
        return err;
    // A generic host takes precedence in the choice of message. Otherwise the direction decides:
    // an instance now on a plane failed to move to a host, and the reverse.
    const Family* family = instance->getFamInstFamily();
    Owner<FailureMessage> message(new FailureMessage(family && family->hasGenericHost()
                                                         ? FamilyFailures::CannotChangeInstFam
                                                     : onPlane ? FamilyFailures::CannotConvertInstWorkPlaneToHost
                                                               : FamilyFailures::CannotConvertInstHostToWorkPlane));
    message->setRefsToShow(instance->getId());
    doc->postError(std::move(message));
    // The error is returned as well as posted, so makeConsistentGivenSet fails too.
    return err;
}

}  // namespace

// Runs the repairs in a fixed order and stops at the first failure. Position comes first, then the
// base class, cuts in hosts, the Mullara module and finally the work plane, which is therefore
// left alone if an earlier step failed.
Err FamilyInstance::makeConsistentGivenSet(ADocument* doc, const kvo::Set<ElementId>& ids) {
    // While the document is loading, the position is updated at once even if m_useOffsetPos is
    // set.
    if (m_useOffsetPos && !doc->isLoading())
        measureAfterMoves(this);  // its type may not have a solid yet
    else
        updateOffsetPos(doc, false, nullptr);
    if (!getGRep())
        warnOfInaccurateCurve(this);  // the instance is new
    // Whatever error the base class gives, callers see Err_Failure, while the later steps pass on
    // their own code.
    if (InsertableInst::makeConsistentGivenSet(doc, ids))
        return Err_Failure;
    // Checked before the cuts and the work plane, so those steps run only for an instance that has
    // a type.
    if (!getMasterFamilySymbol())
        return A_WARNED(Err_Failure, "Where is the Master Symbol?");
    if (const Err err = makeHosts2CutConsistent(doc, this, ids))
        return err;
    if (const Err err = DLLAccess_Mullara::getInstance().makeConsistent(doc, this))
        return err;
    return followWorkPlaneOfFamily(doc, this);
}

bool FamilyInstance::existingElemIsValidInDocumentProtectedVirtual() const {
    // Without a master there is no family either, so the first test is skipped and the last one
    // passes.
    const FamilySymbol* master = getMasterFamilySymbol();
    const Family* family = master ? master->getSymbolFamily() : nullptr;
    if (family && !family->isModel() &&
        !isNew2010FamilyElementClassContextValid(this, New2010FamilyContext::getContextForOldElements()))
        return false;
    // Adaptive instances get a second test with their own context. If the family is known and
    // isn't of the new kind, its category must also be allowed in the family's own document.
    if (AdaptiveComponentInstanceUtils::isAdaptiveComponentInstance(this)) {
        New2010ElemDebugModesChecker checker;
        checker.setCheckForAdaptiveInProjectDebug(true);
        if (!isNew2010FamilyElementClassContextValid(this, checker.getNew2010FamilyContext()) ||
            (family && !isNew2010FamilyElem(family) &&
             !allowCategoryForNew2010Families(family->getDocument(), family->getCategoryId())))
            return false;
    }
    return !master || master->existingElemIsValidInDocument();
}

// An opening may be in a different design option than the beam or column that it cuts.
bool FamilyInstance::confusingButLegalDesignOptionReference_(const ADocument* doc, ElementId referenced,
                                                             FailureDefinitionId* failure,
                                                             FailureSeverity::Enum severity, RefType::Enum type) const {
    // Beams and braces are recognised by the use that the symbol gives, columns by the instance's
    // own type. For any other use no opening is looked up, and the base class decides.
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    const bool isFraming = use == StructuralType::Beam || use == StructuralType::Brace;
    const auto* opening =
        isFraming || getStructType() == StructuralType::Column ? doc->getElementAs<OpeningBase>(referenced) : nullptr;
    // The exception covers only openings hosted by this very instance.
    if (!opening || opening->getHostId() != getId())
        return InsertableInst::confusingButLegalDesignOptionReference_(doc, referenced, failure, severity, type);
    using Failures = DesignOptionFailures;
    // The value of type picks the row, so rows must follow the order of RefType from MainModel to
    // OtherOption. Column 0 is the warning, column 1 the error.
    const FailureDefinitionId failures[][2] = {
        {Failures::ConfusingHostByElementsInMainModelWarn, Failures::ConfusingHostByElementsInMainModel},
        {Failures::ConfusingHostByElementsInDesignOptionWarn, Failures::ConfusingHostByElementsInDesignOption},
        {Failures::ConfusingHostByElementsInAnotherDesignOptionWarn,
         Failures::ConfusingHostByElementsInAnotherDesignOption},
    };
    // For a null failure or a type outside the range nothing is written, yet the reference is
    // still accepted.
    if (failure && type >= RefType::MainModel && type <= RefType::OtherOption)
        *failure = failures[type][severity == FailureSeverity::Error];
    return true;
}
