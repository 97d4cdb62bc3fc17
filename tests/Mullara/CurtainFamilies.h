// Minimal families for panels and mullions of curtain grids.
#pragma once

#include "tests/Adaptive/PanelProject.h"

struct CurtainFamilies {
    // A 2 x 2 panel, centred between its planes.
    static FamilySymbol* loadPanel(ADocument* project, const char* name, ElementId category, double thickness) {
        const bool isOpening = category != OST_CurtainWallPanels;
        return loadDrawnFamily(
            project, name, isOpening ? category : ElementId(OST_GenericModel), [&](ADocument* drawn) {
                Drawing drawing(drawn);
                const RefPlane* planes[] = {drawing.addPlane(0, -1), drawing.addPlane(0, 1), drawing.addPlane(2, 0),
                                            drawing.addPlane(2, 2)};
                drawBetween(drawing, {-1, 0, 0}, {1, 0, 2}, thickness, {planes[0], planes[1], planes[2], planes[3]});
                EXPECT_EQ(drawing.makePanel(planes[0], planes[1], planes[2], planes[3]), Err_Success);
            });
    }
    // `span` is the extent on both sides of its line. The mullion is centred on the face, or in front of it.
    static FamilySymbol* loadMullion(ADocument* project, const char* name, std::pair<double, double> span, double depth,
                                     bool isBefore = false) {
        return loadDrawnFamily(project, name, OST_GenericModel, [&](ADocument* drawn) {
            Drawing drawing(drawn);
            const RefPlane *bottom = drawing.addPlane(2, 0), *top = drawing.addPlane(2, 2);
            drawBetween(drawing, {span.first, 0, 0}, {span.second, 0, 2}, depth, {nullptr, nullptr, bottom, top},
                        isBefore);
            EXPECT_EQ(drawing.makeMullion(bottom, top), Err_Success);
        });
    }

    // A plate in the XZ plane whose edges follow the planes: left, right, bottom and top.
    static void drawBetween(Drawing& drawing, const XYZ& low, const XYZ& high, double thickness,
                            const std::vector<const RefPlane*>& planes, bool isBefore = false) {
        VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                               {low, {high.x, 0, low.z}, high, {low.x, 0, high.z}});
        constexpr int kEdges[] = {3, 1, 0, 2};
        for (int i = 0; i < 4; ++i)
            if (planes[i])
                drawing.addDimension(planes[i], outline->getCurveElem(kEdges[i]), vecGetBasis(i < 2 ? 0 : 2), outline,
                                     true);
        const double start = isBefore ? 0.0 : -0.5 * thickness;
        ExtrusionElem::create(drawing.paper, outline, start, start + thickness);
    }
};
