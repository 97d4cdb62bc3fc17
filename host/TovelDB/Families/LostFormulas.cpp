/*
 * Finds the parameters that stay but whose formula uses a parameter about to be removed, and posts
 * a single warning that names them all. The caller decides through `isRemoved` which parameters
 * go. It has to run while the formulas still exist, since it reads them from the family's default
 * parameters.
 */
#include "TovelDB/Families/LostFormulas.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

static constexpr FailureDefinitionId kFormulasLost{"32365AD9-E606-46DD-8B48-6E3065995894"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kFormulasLost, FailureSeverity::Warning, ResourceId("String_TovelDB_FormulasLost"));

void warnAboutLostFormulas(const FamilyBase& family, const kvo::Closure1<ElementId, bool>& isRemoved) {
    const FamilyParams& params = *family.getDefaultParams();
    AString names;
    for (const ElementId id : params.listFamParams(true, true)) {
        kvo::Set<ElementId> inputs;
        // A parameter that is itself removed gets no formula here, so its inputs stay empty and it
        // isn't listed.
        if (const Expression* formula = isRemoved(id) ? nullptr : params.getExpression(id))
            formula->collectParams(&inputs);
        const ParamDef* definition = getParamDef(family.getDocument(), id);
        // One removed input is enough. The names are quoted and joined, so Area and Volume give
        // "Area", "Volume".
        if (definition && std::ranges::any_of(inputs, [&](ElementId input) { return isRemoved(input); }))
            names += (names.isEmpty() ? "\"" : ", \"") + definition->getName() + "\"";
    }
    if (names.isEmpty())
        return;
    Owner<FailureMessage> message(new FailureMessage(kFormulasLost, {family.getId()}));
    message->setMessageString(names);
    family.getDocument()->postFailure(std::move(message));
}
