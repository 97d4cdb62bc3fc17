// A user-defined parameter, stored as an element. It owns the definition, which has the same id.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamStorage.h"

class ParamDef;

class ParamElem : public Element {
    A_CLASS(ParamElem)
public:
    ~ParamElem() override;

    const ParamDef* getParamDef() const { return m_oParamDef.get(); }
    const ParamDef* getParamDef_() const { return m_oParamDef.get(); }
    ParamDef* getParamDefForWrite();
    void acquireParamDef(ParamDef* definition);
    void acquireParamDef(Owner<ParamDef> definition);
    Owner<ParamDef> relinquishParamDef();
    const AString& getDescription() const { return m_description; }
    void setDescription(const AString& description);

    using Element::getName;
    const AString& getName(AString* name) const override;

protected:
    ParamElem();
    explicit ParamElem(ADocument* doc);

private:
    Owner<ParamDef> m_oParamDef;
    AString m_description;
};

class ParamElemFamily : public ParamElem {
    A_CLASS(ParamElemFamily)
public:
    ParamElemFamily(ADocument* doc, ElementId familyId, bool isInstanceParam);
    bool isInstanceParam() const { return m_isInstanceParam; }
    void setInstanceParam(bool isInstanceParam);

protected:
    ParamElemFamily();

private:
    bool m_isInstanceParam = false;
};

// A shared parameter, identified by its GUID in all families and projects.
class ParamElemExternal : public ParamElem {
    A_CLASS(ParamElemExternal)
public:
    ParamElemExternal(ADocument* doc, const GUIDvalue& guid);
    const GUIDvalue& getGUID() const { return m_guid; }

protected:
    ParamElemExternal();

private:
    GUIDvalue m_guid;
};

// A project parameter that can drive elements anywhere in the project.
class ParamElemGlobal : public ParamElem {
    A_CLASS(ParamElemGlobal)
public:
    explicit ParamElemGlobal(ADocument* doc);
    const ParamStorage& getValue() const { return m_value; }
    // Err_InvalidInput for a value of the wrong type. Bound elements are updated immediately.
    Err setValue(const ParamStorage& value);

protected:
    ParamElemGlobal();

private:
    ParamStorage m_value;
};

struct GlobalParametersManager {
    static bool isValidGlobalParameter(const ADocument* doc, ElementId id);
};
