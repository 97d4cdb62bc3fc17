/*
 * Connects views with the drawings that show them, and drawings with their viewports. The links
 * are ids stored in one direction: a viewport names its drawing and its view, and a drawing names
 * its view, so the way back is a search through the document's elements. makeMissing supplies a
 * drawing and a first viewport, and placeOnSheet relies on this before it adds a further viewport
 * to the drawing of a sheet. A viewport that shows the same view as its drawing is the drawing's
 * own one, which getAllOnSheet leaves out.
 */
#include "TovelDB/Views/DBDrawing.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Viewport.h"

A_CLASS_DEF(Viewport, Element, A_CREATE)
A_FIELDS(Viewport, 0, A_F(m_drawingId), A_F(m_viewId), A_F(m_middle))
A_CLASS_DEF(DBDrawing, Element, A_CREATE)
A_FIELDS(DBDrawing, 0, A_F(m_viewId))

void Viewport::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // For a view placed on a sheet, these are the drawing of the sheet and the placed view, so the
    // viewport depends on both.
    parents->insert(m_drawingId);
    parents->insert(m_viewId);
}

// ---- Viewports on sheets -------------------------------------------------------------------------------------------

static const DBDrawing* findDrawing(const DBView& view) {
    for (ElemIter it(*view.getDocument(), DBDrawing::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const auto* drawing = static_cast<const DBDrawing*>(it.getElement()); drawing->getViewId() == view.getId())
            return drawing;
    return nullptr;
}

// Null unless the target is a sheet and the view is one that can be placed, which excludes other
// sheets and the list of the document's contents.
Viewport* Viewport::placeOnSheet(const DBView* sheet, const DBView* view, const XYZ& middle) {
    if (sheet->getViewType() != ViewType::Sheet || view->getViewType() == ViewType::Sheet ||
        view->getViewType() == ViewType::None)
        return nullptr;
    ADocument* doc = sheet->getDocument();
    // Has to come before findDrawing, whose result is used without a test: a sheet that was just
    // created may have no drawing yet.
    DBDrawing::makeMissing(doc);
    auto* viewport = new Viewport(doc, findDrawing(*sheet)->getId(), view->getId());
    viewport->m_middle = middle;
    doc->addElement(viewport);
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc);
    if (const ElementId typeId =
            defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::ViewportType) : ElementId();
        typeId.isValid())
        viewport->changeTypeIdInternal(typeId, nullptr, true);
    return viewport;
}

// Empty for views that aren't sheets, so callers such as getNumberOfSheet can pass any view.
Arr<const Viewport*> Viewport::getAllOnSheet(const DBView& sheet) {
    Arr<const Viewport*> viewports;
    const DBDrawing* drawing = sheet.getViewType() == ViewType::Sheet ? findDrawing(sheet) : nullptr;
    for (ElementId id : drawing ? drawing->getElementIds() : Arr<ElementId>())
        if (const auto* viewport = sheet.getDocument()->getElementAs<Viewport>(id);
            viewport->getDBViewId() != sheet.getId())
            viewports.append(viewport);
    return viewports;
}

void Viewport::setMiddle(const XYZ& middle) {
    preTouch();
    m_middle = middle;
}

// ---- Drawings ------------------------------------------------------------------------------------------------------

const Viewport* DBDrawing::getBaseViewport() const {
    for (ElementId id : getElementIds())
        if (const auto* viewport = getDocument()->getElementAs<Viewport>(id); viewport->getDBViewId() == m_viewId)
            return viewport;
    return nullptr;
}

Arr<ElementId> DBDrawing::getElementIds() const {
    Arr<ElementId> ids;
    // A drawing keeps no list of its viewports, so each call goes through those of the whole
    // document.
    for (ElemIter it(*getDocument(), Viewport::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (static_cast<const Viewport*>(it.getElement())->getDBDrawingId() == getId())
            ids.append(it.elementId());
    return ids;
}

// Can be called repeatedly, as views in the set of drawn ones are skipped. A view that still has
// its drawing but lost the viewport in it is skipped too.
void DBDrawing::makeMissing(ADocument* doc) {
    kvo::Set<ElementId> drawn;
    for (ElemIter it(*doc, DBDrawing::s_GetARunTimeClass()); !it.isDone(); it.increment())
        drawn.insert(static_cast<const DBDrawing*>(it.getElement())->m_viewId);
    const FamIdSetter noFamily(doc, ElementId());
    for (const DBView* view : doc->getAllDBViews()) {
        if (view->getViewType() == ViewType::None || drawn.contains(view->getId()))
            continue;  // the list of the document's contents has no picture
        const ElementId drawingId = doc->addElement(new DBDrawing(doc, view->getId()));
        doc->addElement(new Viewport(doc, drawingId, view->getId()));
    }
}

void DBDrawing::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_viewId);
}
