// Views, styles and units of a document. Views are listed in order of id.
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"

A_CLASS_DEF(UnitsElem, UniqueElement, A_CREATE)
A_FIELDS(UnitsElem, 0, A_F(m_units))
A_CLASS_DEF(UnitsTracking, AppInfo, A_CREATE)
A_FIELDS(UnitsTracking, 0, A_F(m_unitsElemId))

UnitsElem* UnitsElem::find(const ADocument* doc) {
    // The id of the units element is kept in the document's UnitsTracking information, so no
    // search through the elements is needed. A null document or missing tracking information gives
    // null.
    const auto* tracking =
        doc ? asKindOf<const UnitsTracking>(AppInfo::getAppInfo(doc, AppInfoType::UnitsTracking)) : nullptr;
    return tracking ? doc->getElementAs<UnitsElem>(tracking->getUnitsElemId()) : nullptr;
}

void UnitsTracking::setUnitsElemId(ElementId id) {
    // Must precede the assignment, so that the undo copy still holds the old id.
    preTouchAppInfo();
    m_unitsElemId = id;
}

void UnitsElem::setUnits(const AUnits& units) {
    preTouch();
    m_units = units;
}

StyleSettings* ADocument::getStyleSettings() const {
    // Created on the first call, even through a const document, and then shared by later calls.
    // The document keeps ownership; callers get a plain pointer.
    if (!m_styleSettings)
        m_styleSettings = std::make_shared<StyleSettings>(this);
    return m_styleSettings.get();
}

const AUnits* ADocument::getAUnits_() const {
    const UnitsElem* element = UnitsElem::find(this);
    // Points into the element, so the result must not outlive it.
    return element ? &element->getUnits() : nullptr;
}

Arr<DBView*> ADocument::getAllDBViews() const {
    Arr<DBView*> views;
    for (ElemIter it(*this, DBView::s_GetARunTimeClass()); !it.isDone(); it.increment())
        views.append(static_cast<DBView*>(it.getElement()));
    return views;
}

Arr<DBDrawing*> ADocument::getAllDBDrawings() {
    // Runs before the iteration so that drawings it adds are listed too. It takes a non-const
    // document, so this method can't be const like getAllDBViews.
    DBDrawing::makeMissing(this);
    Arr<DBDrawing*> drawings;
    for (ElemIter it(*this, DBDrawing::s_GetARunTimeClass()); !it.isDone(); it.increment())
        drawings.append(static_cast<DBDrawing*>(it.getElement()));
    return drawings;
}

// Only counts the request and ignores the arguments; changeAppearance raises the same counter.
void ADocument::updateAllViews(const void*, int, const void*) { ++m_numViewUpdates; }
void ADocument::changeAppearance(const Arr<ElementId>&) { ++m_numViewUpdates; }
