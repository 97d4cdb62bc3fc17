// Connectors and knobs are drawn on the faces of a family's solids, and go with them.
#include "Ductory/ConnectorElem.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "tests/Loading/FamilyFile.h"

namespace {

TEST(DrawnConnectorsTest, CopiesStandOnTheirOwnBox) {
    FamilyFile file;
    ExtrusionElem *box = nullptr, *knob = nullptr;
    const ConnectorElem* connector = nullptr;
    file.change([&] {
        file.family->setFamilyCategoryId(OST_MechanicalEquipment);
        VarSketch* outline =
            file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {5, 0, 0}, {5, 2, 0}, {0, 2, 0}});
        box = ExtrusionElem::create(&file.doc, outline, 0, 1);
        file.doc.regenerate(RegenerateOptions("Box"));
        const GeomRef side(box->getId(), box->getSideFaceId(outline->getTagOfCurveElement(outline->getCurveElemId(1))));
        const auto* plane = file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(side), ElementId()));
        connector = ConnectorElem::create(&file.doc, plane->getId(), {5, 1, 0.5}, ConnectorDomainType::Piping);
        knob = ExtrusionElem::create(
            &file.doc, file.addSketch(plane, {{5, 0.5, 0.2}, {5, 1.5, 0.2}, {5, 1.5, 0.8}, {5, 0.5, 0.8}}), 0, 1);
    });
    kvo::Map<ElementId, ElementId> copies;
    file.change([&] {
        copyElementsInPlace(&file.doc, nullptr, {box->getId(), knob->getId(), connector->getId()}, &copies);
        transformElements(&file.doc, {copies[box->getId()], copies[knob->getId()], copies[connector->getId()]},
                          Trf::translation({0, 5, 0}));
    });
    file.change([&] { transformElements(&file.doc, {box->getId()}, Trf::translation({0, -3, 0})); });
    const auto expect = [&](ElementId knobId, ElementId connectorId, double y) {
        Outline outline;
        EXPECT_TRUE(file.doc.getElement(knobId)->getBBox(&outline));
        EXPECT_NEAR(outline.getMin().y, y - 0.5, 1e-9);
        EXPECT_TRUE(
            vecAlmostEqual(file.doc.getElementAs<ConnectorElem>(connectorId)->getFrame().getOrigin(), {5, y, 0.5}));
    };
    expect(knob->getId(), connector->getId(), -2);
    expect(copies[knob->getId()], copies[connector->getId()], 6);
    ReportSinks::clear();
}

}  // namespace
