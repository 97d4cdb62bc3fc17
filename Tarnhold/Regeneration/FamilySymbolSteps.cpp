#define A_SOURCE "Elem\\FamilySymbol"
#include "Regeneration/FamilySymbolSteps.h"

#include "Family/Family.h"
#include "Formex/GeomTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

// ---- New parameters ----------------------------------------------------------------------------------------------

Err RegenStepAddFamilyParam::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* type = doc->getElementAs<FamilySymbol>(getElementId());
    if (!A_ASSERT(type))
        return Err_Failure;
    if (parents) {
        if (type->getSymbolFamilyId().isValid())
            parents->append(Atom(AtomType::FamilyParamAdded, type->getSymbolFamilyId()));
        return Err_Success;
    }
    const Family* family = type->getSymbolFamily();
    if (!family)
        return A_WARNED(Err_Success, "No family");
    const auto duplicates = family->getFamilyCategoryId() == OST_Truss ? enIgnoreDuplicateNamesWarning::IgnoreForTruss
                                                                       : enIgnoreDuplicateNamesWarning::Warn;
    const FamilyParams* defaults = family->getDefaultParams();
    for (int i = 0; defaults && i < defaults->getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = defaults->getNamedParam(doc, i, &value);
        if (type->getParams().lookup(id))
            continue;
        FamilyParams* params = type->getParamsForWrite();
        if (params->addParam(doc, id, value, duplicates) != Err_Success) {
            doc->postFailure(new FailureMessage(FamilyFailures::DuplicateParamName));
            return Err_Failure;
        }
        params->setInstanceParam(id, defaults->isInstanceParam(id));
    }
    return Err_Success;
}

// ---- Changed parameters ------------------------------------------------------------------------------------------

Err AdjustFamilyParamsStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* type = doc->getElementAs<FamilySymbol>(getElementId());
    if (!A_ASSERT(type))
        return Err_Failure;
    if (parents) {
        parents->append(Atom(AtomType::FamilyParamsChanged, type->getSymbolFamilyId()));
        return Err_Success;
    }
    const Family* family = type->getSymbolFamily();
    if (!family)
        return A_WARNED(Err_Success, "FamSym w/o a Family");
    const FamilyParams* defaults = family->getDefaultParams();
    if (!defaults || type->getParams().areParamsSimilar(*defaults))
        return Err_Success;
    if (!doc->partitionsEnabled() && !doc->isLoading())
        A_WARN_SEVERITY(5, "Only expected when merging worksets: " + getStatusPromptName(type));

    FamilyParams* params = type->getParamsForWrite();
    params->makeParamsSimilar(doc, *defaults);
    doc->getRegenDependencyIndex().markFollowersChanged(type->getId());  // components depend on each parameter
    for (int i = params->getNumNamedParams() - 1; i >= 0; --i)
        moveParamToFamilyParams(type, params, params->getNamedParam(i));
    FamilyHelper::onPossibleListParamChange(type, true);
    recalcLightSourceIntensity(doc, params, family->getLightSourceDefBits());
    if (params->updateParamsForFormulas(doc, ElementId(), family->getId(), nullptr) != Err_Success) {
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::FormulasFailedForType));
        failure->setMessageString(type->getFullName());
        failure->setRefsToShow(type->getId());
        doc->postError(std::move(failure));
    }
    return Err_Success;
}

// ---- Face paint --------------------------------------------------------------------------------------------------

Err RegenStepFaceTypes::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* type = doc->getElementAs<FamilySymbol>(getElementId());
    if (!A_ASSERT(type))
        return Err_Failure;
    if (parents) {
        parents->append(Atom(AtomType::TypeFaceTypes, getElementId()));
        return Err_Success;
    }
    for (GeomTableIterator at(type->getGeomTable()); !at.isDone(); at.increment())
        PatternHelper::setFacePaintMaterial(type, at.getId(), ElementId());
    return Err_Success;
}
