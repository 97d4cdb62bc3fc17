// Draws the title below a view on a sheet: the label defined by the viewport's type or, without one, the name and
// scale.
#include "Kernova/Datums/Level.h"
#include "Kernova/Views/MarkTypes.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/Viewport.h"

namespace {

// Relative to the lower left corner of the view's content.
Owner<GRep> drawTitle(const Element& element, const DBView& sheet) {
    const ADocument* doc = element.getDocument();
    const auto* view = doc->getElementAs<DBView>(static_cast<const Viewport&>(element).getDBViewId());
    if (!view || sheet.getViewType() != ViewType::Sheet || sheet.isCategoryHidden(OST_ViewportLabel))
        return nullptr;
    const double size = annotationSetting(doc, AnnotationSetting::LevelAndTextSetting);
    XYZ place(0.0, -2.0 * size, 0.0);
    Owner<GRep> title(new GRep);
    const auto* type = doc->getElementAs<ViewportAttributes>(element.getTypeId());
    if (type && addMark(type->getLabelTypeId(), *view, sheet, 0.0, title.get(), &place))
        return title;
    if (view->getName().isEmpty())
        return nullptr;
    const AString text = view->getName() + "  " + view->getParameterValue(SHEET_SCALE)->asString();
    Owner<GText> node(new GText(text, size, sheet.getViewScale_()));
    node->setCoord(place);
    title->attachSubNode(std::move(node));
    return title;
}

const ElementDrawer kTitles(Viewport::s_GetARunTimeClass(), drawTitle);

}  // namespace
