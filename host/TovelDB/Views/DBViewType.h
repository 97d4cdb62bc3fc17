// The type of a view.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Views/ViewEnumerations.h"

class DBViewType : public ElementType {
    A_CLASS(DBViewType)
public:
    DBViewType(ADocument* doc, const AString& name, ViewFamily::Enum family);
    ViewFamily::Enum getViewFamily() const { return m_family; }
    ElementId getPocheMatId_() const { return m_pocheMaterialId; }
    void setPocheMatId(ElementId materialId);

    // The first type of this view family; -1 if there is none.
    static ElementId getDefDBViewTypeId(const ADocument* doc, ViewFamily::Enum family, bool);

protected:
    DBViewType() = default;

private:
    ViewFamily::Enum m_family{};
    ElementId m_pocheMaterialId;
};
