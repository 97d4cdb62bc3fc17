// Connectors as they are drawn in a family of their own: in an array, and moved with all that the family holds.
#include "Formex/Plane.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/Loading/FamilyFile.h"

namespace {

struct RepeatedOutletsTest : PipedProject {
    FamilyFile file;
    TempFile folder;

    RepeatedOutletsTest() {
        file.change([&] { file.family->setFamilyCategoryId(OST_MechanicalEquipment); });
    }
    ~RepeatedOutletsTest() override { setFamilyReloadAnswer({}); }
    void load(ElementId* familyId) {
        const AString path = (folder.folder + "/Manifold.family").c_str();
        ASSERT_EQ(DocumentFile::saveAs(&file.doc, path), Err_Success);
        ASSERT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, familyId), Err_Success);
    }
};

// The next edition moves the first outlet, and the array makes the others anew.
TEST_F(RepeatedOutletsTest, AManifoldKeepsItsPipesWhenItIsLoadedAgain) {
    ConnectorElem* outlet = nullptr;
    file.change([&] {
        ExtrusionElem::create(
            &file.doc,
            file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 5, 0}, {0, 5, 0}}), 0, 1);
        outlet = ConnectorElem::create(&file.doc, {1, 0, 0.5}, {1, 0, 0}, ConnectorDomainType::Piping);
    });
    file.change([&] { BaseArray::create(&file.doc, {outlet->getId()}, Trf::translation({0, 1, 0}), 3); });
    setFamilyReloadAnswer({true, true, false});
    ElementId familyId;
    load(&familyId);
    FamilySymbol* type = nullptr;
    for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (auto* each = doc.getElementAs<FamilySymbol>(id); each->getSymbolFamilyId() == familyId && !each->isASlave())
            type = each;
    ASSERT_TRUE(type);
    change([&] { type->activateForAPI(); });
    const FamilyInstance* manifold = place(type, {0, 0, 0});
    std::vector<const MEPCurve*> pipes;
    for (Connector* connector : manifold->getConnectorManager()->getConnectors(ConnectorType::End)) {
        XYZ at;
        connector->getOrigin(&at);
        MEPCurve* pipe = addPipe(at, at + XYZ(5, 0, 0));
        join(pipe->getEndConnector(0), connector);
        pipes.push_back(pipe);
    }
    ASSERT_EQ(pipes.size(), 3u);
    file.change([&] { Drawing::move(outlet, {0, 0, 0.25}); });
    load(&familyId);
    for (const MEPCurve* pipe : pipes) {
        EXPECT_EQ(pipe->getEndConnector(0)->getAllRefs().size(), 1);
        EXPECT_NEAR(pipe->getEnd(0).z, 0.75, 1e-9);
    }
    ReportSinks::clear();  // families that are drawn without views have no preview
}

// One connector lies on a side of the box, one on a plane of its own.
TEST_F(RepeatedOutletsTest, ConnectorsMoveWithAllThatTheFamilyHolds) {
    ExtrusionElem* box = nullptr;
    const ConnectorElem *side = nullptr, *free = nullptr;
    file.change([&] {
        VarSketch* outline =
            file.addSketch(file.addSketchPlane(file.addLevel(0)), {{0, 0, 0}, {5, 0, 0}, {5, 2, 0}, {0, 2, 0}});
        box = ExtrusionElem::create(&file.doc, outline, 0, 1);
        file.doc.regenerate(RegenerateOptions("Box"));
        const GeomRef face(box->getId(), box->getSideFaceId(outline->getTagOfCurveElement(outline->getCurveElemId(1))));
        side = ConnectorElem::create(
            &file.doc, file.draw(new SketchPlane(&file.doc, newGeomOnPlaneRef(face), ElementId()))->getId(),
            {5, 1, 0.5}, ConnectorDomainType::Piping);
        free = ConnectorElem::create(&file.doc, {0, 1, 0.5}, {-1, 0, 0}, ConnectorDomainType::Piping);
    });
    kvo::Set<ElementId> all;
    for (const ElementId id : file.doc.getAllElementIds())
        if (const Element* each = file.doc.getElement(id); each->isInAFamily() && !asKindOf<FamilyBase>(each) &&
                                                           !asKindOf<SketchPlane>(each) && !asKindOf<Level>(each))
            all.insert(id);
    const auto expectAt = [&](const XYZ& atSide, const XYZ& atFree) {
        EXPECT_POINT(side->getFrame().getOrigin(), (atSide));
        EXPECT_POINT(free->getFrame().getOrigin(), (atFree));
    };
    file.change([&] { EXPECT_EQ(transformElements(&file.doc, all, Trf::translation({2, 3, 0})), Err_Success); });
    expectAt({7, 4, 0.5}, {2, 4, 0.5});
    file.change([&] { EXPECT_EQ(mirrorElements(&file.doc, all, Plane(XYZ(0, 1, 0), XYZ(0, 7, 0))), Err_Success); });
    expectAt({7, 10, 0.5}, {2, 10, 0.5});
    file.change([&] {
        EXPECT_EQ(rotateElements(&file.doc, all, GLine({2, 0, 0}, {2, 0, 1}), std::numbers::pi / 2), Err_Success);
    });
    expectAt({-8, 5, 0.5}, {-8, 0, 0.5});
    ReportSinks::clear();
}

}  // namespace
