// Create similar: places the next instance with the type and values of the selected element.
#pragma once

#include "TovelDB/Project/SIMPrep.h"
#include "TovelDB/Project/SymbolIdMgr.h"

class Element;

class SIMPrepFamilySym : public SIMPrep {
public:
    // The element may be null.
    SIMPrepFamilySym(ADocument* doc, ElementId categoryId, ElementId typeId, const Element* element);
    ElementId getCategoryId() const { return m_categoryId; }
    void setSIMDef(SymbolIdMgr* defaults) override;

private:
    ElementId m_categoryId;
    ElementId m_typeId;
    ParamSet m_values;
    ElementId m_elementId;
};
