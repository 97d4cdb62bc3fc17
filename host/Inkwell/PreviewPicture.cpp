// Everything needed for a picture is added to the document and removed by rolling back the transaction.
#define A_SOURCE "Kernova\\PreviewPicture"
#include "Inkwell/PreviewPicture.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Outline.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/PreparePreviewEvent.h"
#include "TovelDB/Project/PreviewTempElementsTracking.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DocumentPreviewSettings.h"
#include "TovelDB/Views/Presence.h"

namespace {

// The event goes out first because ViewPicture collects the graphics in its constructor; whatever
// observers changed later would be missing from the picture.
Owner<ViewPicture> draw(DBView* view) {
    PreparePreviewEvent event(view->getDocument(), view);
    event.raise_(nullptr);
    return Owner<ViewPicture>(new ViewPicture(view));
}

// Suppresses warnings about temporary elements.
class TrackedElements {
public:
    explicit TrackedElements(ADocument* doc)
        : m_tracking(AppInfo::getOrCreate<PreviewTempElementsTracking>(doc, AppInfoType::PreviewElements)) {
        m_tracking->setTracking(true);
    }
    ~TrackedElements() { m_tracking->setTracking(false); }
    // A copy would switch tracking off when it is destroyed, while the first object is still in
    // use.
    TrackedElements(const TrackedElements&) = delete;
    TrackedElements& operator=(const TrackedElements&) = delete;

private:
    PreviewTempElementsTracking* m_tracking;
};

// Flat content is shown in a drafting view.
DBView* addView(ADocument* doc, const FamilyBase& family, PreviewPicture::Side side) {
    if (family.is2d() || !family.isModel() || family.isProfile())
        return doc->getElementAs<DBView>(doc->addElement(new DBViewDrafting(ElementId(), doc)));
    // With X to the right, Z up gives the front and Y up gives the view from above. Corner passes
    // no directions and keeps those of a new DBView3d.
    const XYZ right(1, 0, 0), up = side == PreviewPicture::Side::Top ? XYZ(0, 1, 0) : XYZ(0, 0, 1);
    auto* view = new DBView3d(doc, ElementId());
    if (side != PreviewPicture::Side::Corner)
        view->setViewFrameInfo(1, nullptr, &right, &up, nullptr);
    doc->addElement(view);
    return view;
}

// Takes the first level in the element table; without any level, the returned id is invalid.
ElementId findLevel(const ADocument* doc) {
    const std::vector<ElementId> ids = doc->getElementTable().getIds(Level::s_GetARunTimeClass());
    return ids.empty() ? ElementId() : ids[0];
}

// Includes nested shared components, which were created after `first`.
kvo::Set<ElementId> getWithParts(const ADocument* doc, ElementId elementId, ElementId first) {
    // Relies on ids being handed out in ascending order. If `first` is 500 and the next free id is
    // 504, it tests 500 to 503 and keeps the instances among them. `elementId` is in the set from
    // the start.
    kvo::Set<ElementId> ids{elementId};
    for (int id = first.getInt(); id < doc->getElementTable().getNextId().getInt(); ++id)
        if (doc->getElementAs<Instance>(ElementId(id)))
            ids.insert(ElementId(id));
    return ids;
}

}  // namespace

Owner<ViewPicture> PreviewPicture::drawType(ADocument* doc, ElementId typeId, Side side) {
    const EarlierCalls::Whole call(doc);
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    // A null document or an id of something else ends in a null family, so the check below returns
    // before anything is added.
    const auto* type = doc ? doc->getElementAs<ElementType>(typeId) : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!module || !family)
        return nullptr;
    // Not committed anywhere: each return below leaves the scope and so undoes the view and the
    // instance.
    Transaction trial({A_SOURCE, __LINE__}, doc, AString());
    // Declared after the transaction and therefore destroyed before it, so tracking is off again
    // when the rollback starts.
    const TrackedElements tracked(doc);
    DBView* view = addView(doc, *family, side);
    if (const DesignOptionMgr* options = DesignOptionMgr::get(doc))
        showOption(view, options->getActiveOption());  // new elements are added to the active option
    // Must be read after the view is added and before the instance is created, because
    // getWithParts scans from here.
    const ElementId first = doc->getElementTable().getNextId();
    ElementId previewTypeId, elementId, hostId;
    // A true result means failure.
    if (module->createPreviewInstance(doc, typeId, findLevel(doc), view->getId(), &previewTypeId, &elementId, &hostId))
        return nullptr;
    Outline box;
    if (XYZ low, high; module->getSymbolBBoxById(doc, previewTypeId, &low, &high)) {
        box.addPoint(low);
        box.addPoint(high);
    }
    // Has to come before draw, because ViewPicture reads the scale when it is constructed. Without
    // a bounding box, the scale is computed from an empty outline.
    view->setViewFrameInfo(PreviewDimUtils::getScale(box), nullptr, nullptr, nullptr, nullptr);
    // Limits the picture to the new instance and its parts; otherwise, other elements of the
    // project could appear in it.
    view->addDrawFilter(Owner<DrawFilter>(new ElemIdDrawFilter(getWithParts(doc, elementId, first))));
    Owner<ViewPicture> picture = draw(view);
    // The picture has its own shapes, so it can outlive the view, which goes away with `trial`.
    return picture->getShapes().empty() ? nullptr : std::move(picture);
}

Owner<ViewPicture> PreviewPicture::drawDocument(ADocument* doc) {
    if (!doc)
        return nullptr;
    // A document without stored settings uses the default ones in `none`, which has to live as
    // long as the reference `settings`.
    const auto* chosen =
        asKindOf<const DocumentPreviewSettings>(AppInfo::getAppInfo(doc, AppInfoType::PreviewSettings));
    const DocumentPreviewSettings none(doc);
    const DocumentPreviewSettings& settings = chosen ? *chosen : none;
    ElementId viewId = settings.getPreviewDBViewID();
    if (!DocumentPreviewSettings::isViewIdValidForPreview(doc, viewId)) {
        viewId = ElementId();
        // `viewId` holds the best view so far. It starts invalid, and stays so if no placed view
        // is a match.
        for (const DBView* view : doc->getAllDBViews())
            if (!view->isUnplaced_() && settings.isBetterMatch4FSP(view, viewId, nullptr))
                viewId = view->getId();
    }
    if (!viewId.isValid())
        return nullptr;
    Transaction trial({A_SOURCE, __LINE__}, doc, AString());  // observers may hide elements for the picture only
    return draw(doc->getElementAs<DBView>(viewId));
}
