/*
 * Draws and saves a family with one flat panel, whose thickness is bound to a parameter so that it
 * can be set later.
 */
#include "Panels.h"

#include "Kernova/Forms/PanelForm.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "app/house/PanelFamilies.h"

void drawPanelKind(Site& site, int kind, int numCorners, double thickness, double size, bool hasMore) {
    saveFamily(site, nameOfKind(kind), OST_GenericModel, [&](Drawing* author) {
        std::vector<XYZ> corners{{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}};
        // Three corners leave a right triangle, half of the square; four keep all of it.
        corners.resize(numCorners);
        PanelForm* panel = drawPanel(author->paper, corners, thickness);
        PEP::bindProp(panel, PanelForm::getThicknessParamId(), author->addParameter("Thickness", thickness));
        if (hasMore)
            author->addParameter("Price", 7);
    });
}
