// Accesses the given elements or, if there are none, the current row of the type table.
#define A_SOURCE "Standard\\FamParamAccess"
#include "Parameters/FamParamAccess.h"

#include "Kernova/DLLAccess_Kernova.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "Types/FamilySymbol.h"

// With no ids, the object works on the current row of the type table, and a non-null m_family is
// the sign that this row exists. Each method checks it before using the table. With 3 rows,
// indexes 0 to 2 set it; an index of -1 or 3 leaves it null, so reads and writes return
// Err_Failure and the light source bits are 0.
FamParamAccess::FamParamAccess(ADocument* doc, const Arr<ElementId>& ids) : m_doc(doc), m_ids(ids) {
    if (!m_ids.empty())
        return;
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (!family) {
        A_WARN("Not in a Family ADoc");
        return;
    }
    const FamilyTypeTable* table = family->getFamilyTypeTable();
    if (table->getIndex() >= 0 && table->getIndex() < table->size())
        m_family = family;
    else
        A_WARN("should not happen");
}

// ---- Reading ---------------------------------------------------------------------------------------------------

Err FamParamAccess::getParamVal(ElementId paramId, ParamStorage* value, bool* allSame) const {
    // Set before the first return, so that the table row or a single element counts as uniform.
    if (allSame)
        *allSame = true;
    if (m_ids.empty()) {
        if (!m_family)
            return Err_Failure;
        const FamilyTypeTable& table = *m_family->getFamilyTypeTable();
        return table[table.getIndex()].m_params.getParam(m_doc, paramId, value, nullptr);
    }
    bool found = false;
    // Runs backwards so that the last element still present supplies the value and the earlier
    // ones are compared with it. For 5, 7, 7 the result is 7: index 2 sets it, index 1 matches and
    // index 0 clears allSame.
    for (int i = m_ids.size() - 1; i >= 0; --i) {
        const Element* element = m_doc->getElement(m_ids[i]);
        if (!element) {
            A_WARN("Element deleted");
            continue;
        }
        const ParamDef* def = ::getParamDef(m_doc, paramId);
        if (!def) {
            A_WARN("No ParamDef");
            continue;
        }
        ParamStorage current;
        // A deleted element is skipped, but a failed read ends the call. *value may already be
        // filled by then, so only the returned Err tells whether it counts.
        if (Err err = getParamValue(element, def, &current); err != Err_Success)
            return err;
        if (!found)
            *value = current;
        else if (allSame && !(current == *value))
            *allSame = false;
        found = true;
    }
    return found ? Err_Success : Err_Failure;  // none of the elements exists any more
}

// ---- Writing ---------------------------------------------------------------------------------------------------

namespace {

// Works on a copy of the type's set. If the value is refused or a formula fails, the type still
// has its old values, since only a complete result is assigned.
Err setOnType(FamilySymbol* type, ElementId paramId, const ParamStorage& value) {
    FamilyParams params = type->getParams();
    if (Err err = params.setParam(paramId, value); err != Err_Success)
        return err;
    if (Err err = params.updateParamsForFormulas(type->getDocument(), paramId, type->getSymbolFamilyId(), nullptr);
        err != Err_Success)
        return err;
    type->getParamsForWrite()->assign(params);
    // Marked only after the new set is in place, so a failure above leaves nothing touched.
    type->markAtomTouched(AtomType::Param, paramId);
    type->markTouchedAfterParamChange();
    return Err_Success;
}

}  // namespace

Err FamParamAccess::setParamVal(ElementId paramId, const ParamStorage& value) const {
    if (m_ids.empty()) {
        if (!m_family)
            return Err_Failure;
        ParamStorage current;
        if (getParamVal(paramId, &current, nullptr) != Err_Success || current == value)
            return Err_Success;
        // Write access is requested only once the value is known to differ, so setting the value
        // that the row already has leaves the table alone.
        FamilyTypeTable& table = *m_family->getFamilyTypeTableForWrite();
        if (Err err = table[table.getIndex()].m_params.setParam(paramId, value); err != Err_Success)
            return err;
        m_family->getDefaultParamsForWrite()->setParam(paramId, value);  // the default set mirrors the current row
        return Err_Success;
    }
    // An error ends the loop, but elements already handled keep the new value. If index 1 of three
    // fails, index 2 has changed and index 0 hasn't been tried.
    for (int i = m_ids.size() - 1; i >= 0; --i) {
        Element* element = m_doc->getElement(m_ids[i]);
        if (!element) {
            A_WARN("Element deleted");
            continue;
        }
        // Types need setOnType because their formulas must be evaluated again with the new value.
        FamilySymbol* type = asKindOf<FamilySymbol>(element);
        if (Err err = type ? setOnType(type, paramId, value) : setParamValue(element, paramId, value);
            err != Err_Success)
            return err;
    }
    return Err_Success;
}

// ---- Light source ----------------------------------------------------------------------------------------------

int FamParamAccess::getLightSourceDefBits() const {
    if (m_ids.empty())
        return m_family ? DLLAccess_Kernova::getInstance().getLightSourceDefBits(m_doc) : 0;
    bool found = false;
    int bits = 0;
    for (int i = m_ids.size() - 1; i >= 0; --i) {
        const FamilySymbol* type = asKindOf<FamilySymbol>(m_doc->getElement(m_ids[i]));
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        if (!family) {
            A_WARN("Could not obtain LightSourceDefBits!");
            continue;
        }
        family->dbgWarnIfNotLoadedFamily();
        // `found` is needed besides `bits`: without it, the first family would be compared with
        // the initial 0, and nonzero bits would look like a difference.
        if (found && family->getLightSourceDefBits() != bits)
            return 0;
        bits = family->getLightSourceDefBits();
        found = true;
    }
    return bits;
}
