// Access to patterns, and the initial styles of a new document.
#include "TovelDB/Views/StyleSettings.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/PatternElem.h"

// ---- Patterns --------------------------------------------------------------------------------------------------

const FillPatternElement* FillPatternTable::getPattern(ElementId patternId) const {
    // Null without a document, and also when the id belongs to an element of another class,
    // because asKindOf checks the class.
    return m_doc ? asKindOf<const FillPatternElement>(m_doc->getElement(patternId)) : nullptr;
}

// Returns the first solid pattern that the iterator meets. The iterator visits only elements of
// the class it is given, which is why a static_cast is enough.
ElementId FillPatternTable::getSolidFillId() const {
    if (m_doc)
        for (ElemIter it(*m_doc, FillPatternElement::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (static_cast<const FillPatternElement*>(it.getElement())->isSolidFill())
                return it.elementId();
    // Without a document or a solid pattern the caller gets a default id and has to test for it.
    return ElementId();
}

// ---- New documents ---------------------------------------------------------------------------------------------

void initStyleSettings(ADocument* doc, UnitSystem::Enum units, bool) {
    // Has to live until the end of the function, so that it covers everything added below.
    const FamIdSetter noFamily(doc, ElementId());  // styles belong to the document
    // The units element gets its id only from addElement, so the tracking object is registered
    // first and told the id afterwards.
    auto* tracking = new UnitsTracking(doc);
    AppInfo::addAppInfo(doc, tracking);
    tracking->setUnitsElemId(doc->addElement(new UnitsElem(doc, AUnits(units))));
    // The last argument makes the pattern solid, which is what getSolidFillId looks for.
    doc->addElement(new FillPatternElement(doc, "Solid fill", true));
    doc->addElement(new LinePatternElement(doc, "Solid"));
    struct ViewTypeRow {
        const char* m_name;
        ViewFamily::Enum m_family;
    };
    static constexpr ViewTypeRow kViewTypes[] = {
        {"Floor Plan", ViewFamily::FloorPlan},   {"Ceiling Plan", ViewFamily::CeilingPlan},
        {"Elevation", ViewFamily::Elevation},    {"3D View", ViewFamily::ThreeD},
        {"Drafting View", ViewFamily::Drafting}, {"Sheet", ViewFamily::Sheet},
        {"Legend", ViewFamily::Legend},          {"Schedule", ViewFamily::Schedule},
    };
    for (const ViewTypeRow& row : kViewTypes)
        doc->addSymbol(new DBViewType(doc, row.m_name, row.m_family), ElementId());
    // Categories that can't be cut get only a projection style, so whoever looks up a cut style
    // must expect none. Cut styles start with line weight 4, which their constructor sets.
    for (const auto& [id, info] : CategoryTableInterface::getBuiltInCategories()) {
        doc->addElement(new GStyleElem(doc, id, GStyleType::Projection));
        if (info.m_isCuttable)
            doc->addElement(new GStyleElem(doc, id, GStyleType::Cut));
    }
}
