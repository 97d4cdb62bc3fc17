/*
 * Finds out which of the parameters lost in a family's replacement are still in use, and posts one
 * warning that names them. The function at the end builds a helper that gathers the family's
 * components and types once, and then asks it about each id. Bindings, differing values and
 * schedule columns count as use. All of this is read from the document as it stands, so components
 * and types must still refer to the replaced family.
 */
#include "Loading/LostParameters.h"

#include "Annora/DBViewSchedule.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Loading/FamilyLoadFailures.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// A value counts as entered only if the parameter exists and is neither calculated by an
// expression nor reported. Computed values can differ without anyone having typed them in.
bool isEntered(const FamilyParams& params, ElementId id) {
    return params.lookup(id) && !params.getExpression(id) && !params.isReportingParam(id);
}

// True if both have a value, and the values differ.
bool areDifferent(const FamilyParams& own, const FamilyParams& common, ElementId id) {
    // getParam_ returns zero on success, so a parameter that either side lacks doesn't count as a
    // difference.
    ParamStorage values[2];
    return !own.getParam_(id, &values[0]) && !common.getParam_(id, &values[1]) && values[0] != values[1];
}

class Uses {
public:
    explicit Uses(const Family& family) : m_doc(*family.getDocument()), m_family(family) {
        const ElementTable& elements = m_doc.getElementTable();
        // Components without a master type are left out here, because isUsedByComponents
        // dereferences it unchecked.
        for (const ElementId id : elements.getIds(FamilyInstance::s_GetARunTimeClass()))
            if (const auto* component = m_doc.getElementAs<FamilyInstance>(id);
                component->getFamInstFamilyId() == family.getId() && component->getMasterFamilySymbol())
                m_components.push_back(component);
        for (const ElementId id : elements.getIds(FamilySymbol::s_GetARunTimeClass()))
            if (const auto* type = m_doc.getElementAs<FamilySymbol>(id);
                type->getSymbolFamilyId() == family.getId() && !type->isASlave())
                m_types.push_back(type);
    }

    // Components may have their own value, or one that follows a parameter of the family they are nested in.
    bool isUsedByComponents(ElementId id) const {
        // With 300 in the master type, a component with 450 uses the parameter. One that also has
        // 300 doesn't, unless the property is bound.
        return std::ranges::any_of(m_components, [&](const FamilyInstance* component) {
            const FamilyParams& common = component->getMasterFamilySymbol()->getParams();
            return PEP::isBoundProp(component, id) ||
                   (isEntered(common, id) && areDifferent(component->getInstanceParams(), common, id));
        });
    }
    // Likewise for types: the user may have given them other values than the family's author.
    bool isUsedByTypes(ElementId id, bool keepsTypeValues) const {
        const FamilyTypeTable& drawn = *m_family.getFamilyTypeTable();
        return std::ranges::any_of(m_types, [&](const FamilySymbol* type) {
            AString name;
            int row = -1;
            // A type whose name has no row in the family's type table is compared with the
            // family's default parameters instead.
            const bool isDrawn = drawn.exists(type->getName(&name), &row);
            return PEP::isBoundProp(type, id) ||
                   (keepsTypeValues && isEntered(type->getParams(), id) &&
                    areDifferent(type->getParams(), isDrawn ? drawn[row].m_params : *m_family.getDefaultParams(), id));
        });
    }
    // A column combines the parameters of all families that have the same name.
    bool isInSchedule(ElementId id) const {
        // The id must still have a definition in this document, as the result is dereferenced
        // unchecked.
        const AString& name = getParamDef(&m_doc, id)->getName();
        const std::vector<ElementId> schedules = m_doc.getElementTable().getIds(DBViewSchedule::s_GetARunTimeClass());
        return std::ranges::any_of(schedules, [&](ElementId scheduleId) {
            const ScheduleSchema& schema = m_doc.getElementAs<DBViewSchedule>(scheduleId)->getSchema_();
            // A column that shows the id itself counts in any schedule. A column that merely has
            // the same parameter name counts only if the schedule lists the family's category.
            const bool isListed = schema.getCategoryId() == m_family.getFamilyCategoryId();
            for (int i = 0; i < schema.getFieldCount(); ++i) {
                const ElementId shown = schema.getField(i).getParameterId();
                const ParamDef* definition = isListed && shown.isValid() ? getParamDef(&m_doc, shown) : nullptr;
                if (shown == id || (definition && definition->getName() == name))
                    return true;
            }
            return false;
        });
    }

private:
    const ADocument& m_doc;
    const Family& m_family;
    std::vector<const FamilyInstance*> m_components;
    std::vector<const FamilySymbol*> m_types;
};

}  // namespace

void warnOfLostParameters(const Family& replaced, const LostParameters& lost) {
    if (lost.missing.empty() && lost.nowOfTypes.empty())
        return;
    ADocument* doc = replaced.getDocument();
    const Uses uses(replaced);
    AString names;
    const auto add = [&](ElementId id) {
        names += (names.isEmpty() ? "\"" : ", \"") + getParamDef(doc, id)->getName() + "\"";
    };
    // The schedule test collects all schedules anew on each call, so it comes last and runs only
    // for ids that the other two tests didn't settle.
    for (const ElementId id : lost.missing)
        if (uses.isUsedByComponents(id) || uses.isUsedByTypes(id, lost.keepsTypeValues) || uses.isInSchedule(id))
            add(id);
    // Types keep these parameters, so only components can lose something. The two sets should be
    // disjoint, since an id in both could be named twice.
    for (const ElementId id : lost.nowOfTypes)
        if (uses.isUsedByComponents(id))
            add(id);
    if (names.isEmpty())
        return;
    Owner<FailureMessage> warning(new FailureMessage(FamilyLoadFailures::ParametersLost));
    warning->setMessageStrings(replaced.getName(), names);
    doc->postFailure(std::move(warning));
}
