// Parameters, types and loaded families must have unique names, but may not in a damaged file. All of them are kept,
// look-up by name finds the first one, and a single warning lists the duplicates.
#define A_SOURCE "Doc\\DuplicateNames"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Search/ElemIter.h"

#include <set>

namespace {

class NameCheck {
public:
    // Reports the name if it was used before.
    void meet(const AString& name, const AString& what) {
        if (m_names.insert(name).second)
            return;
        m_report = m_report + (m_report.isEmpty() ? "" : ", ") + what + " '" + name + "'";
    }
    void startOver() { m_names.clear(); }
    const AString& getReport() const { return m_report; }

private:
    std::set<AString> m_names;
    AString m_report;
};

void checkFamily(const ADocument& doc, const FamilyBase& family, NameCheck* check) {
    const AString suffix = " of family '" + family.getName() + "'";
    check->startOver();
    const FamilyParams& params = *family.getDefaultParams();
    for (int i = 0; i < params.getNumNamedParams(); ++i)  // built-in names don't come from the file
        if (const ElementId id = params.getNamedParam(i); id.getInt() >= 0)
            if (const ParamDef* definition = getParamDef(&doc, id))
                check->meet(definition->getName(), "parameter" + suffix);
    check->startOver();
    const FamilyTypeTable& types = *family.getFamilyTypeTable();
    for (int i = 0; i < types.size(); ++i)
        check->meet(types[i].m_name, "type" + suffix);
}

bool warnOfDuplicateNames(ADocument* document) {
    const ADocument& doc = *document;
    NameCheck check;
    if (const FamilyMgrBase* manager = getFamilyMgrBase(&doc))
        for (int i = 0; i < manager->getNumLoadedFamilies(); ++i)
            if (const FamilyBase* family = doc.getElementAs<FamilyBase>(manager->getLoadedFamilyId(i)))
                check.meet(family->getName(), "family");
    for (ElemIter it(doc, FamilyBase::s_GetARunTimeClass()); !it.isDone(); it.increment())
        checkFamily(doc, *static_cast<const FamilyBase*>(it.getElement()), &check);
    if (!check.getReport().isEmpty())
        A_WARN("A name is used more than once; only the first one counts: " + check.getReport());
    return false;
}

const RegisterLoadRepair kCheck(warnOfDuplicateNames);

}  // namespace
