/*
 * Implements the elements that own a parameter definition, and the variants that add a family, a
 * GUID or a value for the whole project. The setters call preTouch before they change a field, and
 * code that changes the definition in place gets it from getParamDefForWrite, which does the same.
 * A global value takes a longer path: it is checked against the definition, compared with the
 * current value, stored, and then passed on to PEP.
 */
#include "TovelDB/Parameters/ParamElem.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(ParamElem, Element, A_ABSTRACT)
A_FIELDS(ParamElem, 0, A_F(m_oParamDef), A_F(m_description))
A_CLASS_DEF(ParamElemFamily, ParamElem, A_CREATE)
A_FIELDS(ParamElemFamily, 0, A_F(m_isInstanceParam))
A_CLASS_DEF(ParamElemExternal, ParamElem, A_CREATE)
A_FIELDS(ParamElemExternal, 0, A_F(m_guid))
A_CLASS_DEF(ParamElemGlobal, ParamElem, A_CREATE)
A_FIELDS(ParamElemGlobal, 0, A_F(m_value))

ParamElem::ParamElem() = default;
ParamElem::ParamElem(ADocument* doc) : Element(doc) {}
ParamElem::~ParamElem() = default;

ParamDef* ParamElem::getParamDefForWrite() {
    preTouch();
    return m_oParamDef.get();
}

void ParamElem::acquireParamDef(Owner<ParamDef> definition) {
    preTouch();
    m_oParamDef = std::move(definition);
    // A definition takes over the element's id only if that id is zero or positive. With a
    // negative id, it keeps the id it came with.
    if (m_oParamDef && getId().getInt() >= 0)
        m_oParamDef->setId_(getId());
}

void ParamElem::acquireParamDef(ParamDef* definition) { acquireParamDef(Owner<ParamDef>(definition)); }

Owner<ParamDef> ParamElem::relinquishParamDef() {
    preTouch();
    return std::move(m_oParamDef);
}

void ParamElem::setDescription(const AString& description) {
    preTouch();
    m_description = description;
}

// Returns a reference to the caller's own string, so the result lives only as long as the
// argument, which must not be null. An element without a definition gives an empty name.
const AString& ParamElem::getName(AString* name) const {
    *name = m_oParamDef ? m_oParamDef->getName() : AString();
    return *name;
}

ParamElemFamily::ParamElemFamily() = default;
ParamElemFamily::ParamElemFamily(ADocument* doc, ElementId familyId, bool isInstanceParam)
    : ParamElem(doc), m_isInstanceParam(isInstanceParam) {
    setFamilyId(familyId);
}

void ParamElemFamily::setInstanceParam(bool isInstanceParam) {
    preTouch();
    m_isInstanceParam = isInstanceParam;
}

ParamElemExternal::ParamElemExternal() = default;
ParamElemExternal::ParamElemExternal(ADocument* doc, const GUIDvalue& guid) : ParamElem(doc), m_guid(guid) {}

ParamElemGlobal::ParamElemGlobal() = default;
ParamElemGlobal::ParamElemGlobal(ADocument* doc) : ParamElem(doc) {}

Err ParamElemGlobal::setValue(const ParamStorage& value) {
    if (!getParamDef() || !getParamDef()->isValidValue(getDocument(), value))
        return Err_InvalidInput;
    // Numbers are compared with a tolerance, so a change within kVecTolerance is neither stored
    // nor passed on.
    if (value == m_value)
        return Err_Success;
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    m_value = value;
    markAtomTouched(AtomType::Param, getId());
    // The new value is already stored at this point and isn't put back if this returns an error.
    // Without a document there is nothing to update, so storing the value is enough.
    return getDocument() ? PEP::applyGlobalParam(getDocument(), getId(), value) : Err_Success;
}

bool GlobalParametersManager::isValidGlobalParameter(const ADocument* doc, ElementId id) {
    return doc && asKindOf<const ParamElemGlobal>(doc->getElement(id));
}
