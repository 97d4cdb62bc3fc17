// Content of families in older documents: nested parts, nested families, and sample walls.
#include "Kernova/Forms/ComplexOpening.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "UpgradeRows.h"
#include "tests/Authoring/Building.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Loading/Cabinet.h"

namespace {

// Opens older documents whose families contain nested parts, nested families, or shapes that
// depend on a wall, and checks that leftovers are removed and wrong references repaired. Most rows
// given to expectUpgrades pair the name of an upgrade with a step that brings back the old state
// and a check of the opened document. Elements are compared across documents by id, and the
// content of a family is read from its own document, which is found by GUID. One test changes the
// stored text in the file instead, as the host of an opening is wrong only there.
struct OldNested : FurnishedProject {
    void TearDown() override {}  // the tests leave damaged elements behind
    template <class T>
    static const T* get(const ADocument& in, const T* element) {
        return in.getElementAs<T>(element->getId());
    }
    static const ADocument* contentOf(const ADocument& in, const FamilySymbol* type) {
        return in.getContentTable()->findOpenDocument(get(in, type)->getSymbolFamily()->getFamilyDocument()->getGUID());
    }
};

TEST_F(OldNested, NestedPartsStayWithTheirComponent) {
    FamilySymbol* type = addTableWithChairs();
    const FamilyInstance* table = place(type, {3, 3, 0});
    auto* chair = doc.getElementAs<FamilyInstance>(table->getSubInstTable().begin()->first);
    // Copied before the row below changes the chair, so that the check compares with the place
    // where it was drawn.
    const XYZ at = chair->getTrf().getOrigin();
    expectUpgrades(
        doc, 1877,
        {
            {"BringSubInstancesIntoSuperInstanceFamily", [&] { chair->setFamilyId(type->getSymbolFamilyId()); },
             [&](const ADocument& opened) {
                 ASSERT_TRUE(get(opened, chair));
                 EXPECT_FALSE(get(opened, chair)->getFamilyId().isValid());
                 EXPECT_TRUE(vecAlmostEqual(get(opened, chair)->getTrf().getOrigin(), at));
                 EXPECT_EQ(get(opened, table)->getSubInstTable().size(), std::size(corners));
             }},
            {"ComputeFamSymStretchDescriptor", [&] { type->setMayBeStretchable(true); },
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened, type)->getMayBeStretchable()); }},
        });
}

TEST_F(OldNested, FamiliesKeepOnlyUsedContent) {
    UnitsElem* orphan = nullptr;
    const auto addNested = [&](ElementId category) {
        auto* nested = draw(new Family(&doc));
        nested->setFamilyCategoryId(category);
        // Has to live until the block is drawn, because it makes new elements belong to the nested
        // family instead of the one around it.
        const FamIdSetter content(&doc, nested->getId());
        addBlock({0, 0, 0}, {1, 1, 1});
        return nested;
    };
    FamilySymbol* desk = addFamily("Desk", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        // The desk's own units element. The row for orphans adds a second one to the family, and
        // just one may be left.
        draw(new UnitsElem(&doc, AUnits(UnitSystem::Metric)));
        Family* lamp = addNested(OST_LightingFixtures);
        const auto addType = [&](const char* name) {
            FamilySymbol* type = draw(lamp->createSymbol());
            type->setName(name);
            type->setActive(true, &doc);
            return type->getId();
        };
        addType("Unused");
        XYZ at(0, 0, 1);
        // Only this type has an instance. Both types are active when drawn, so the upgrade has to
        // turn off "Unused" and leave "Used" alone.
        draw(FamilyInstance::create(&doc, at.data(), addType("Used")));
    });
    FamilySymbol* truss = addFamily("Truss", OST_Truss, [&](Family* family) {
        // The truss is flat but contains a family with a solid block, which is the combination
        // that the last row is about. Its content may hold one Family at the end, so the truss and
        // the nested family can't both be there.
        family->setIs2d(true);
        draw(addNested(OST_StructuralFraming)->createSymbol());
    });
    change([&] { orphan = draw(new UnitsElem(&doc, AUnits(UnitSystem::Metric))); });
    const auto count = [](const ADocument* content, const ARuntimeClass* itsClass) {
        return content->getElementTable().getIds(itsClass).size();
    };
    expectUpgrades(doc, 735,
                   {
                       {"CullOrphanUnitElems", [&] { orphan->setFamilyId(desk->getSymbolFamilyId()); },
                        [&](const ADocument& opened) {
                            EXPECT_EQ(count(contentOf(opened, desk), UnitsElem::s_GetARunTimeClass()), 1u);
                        }},
                       {"UpgradeInactivateUnusedSymbols", [] {},
                        [&](const ADocument& opened) {
                            const ADocument* content = contentOf(opened, desk);
                            for (ElementId id : content->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
                                const auto* type = content->getElementAs<FamilySymbol>(id);
                                AString name;
                                EXPECT_EQ(type->isActive(), type->getName(&name) == "Used") << name;
                            }
                        }},
                       {"WipeOut3dFamsInside2dOnes", [] {},
                        [&](const ADocument& opened) {
                            EXPECT_EQ(count(contentOf(opened, truss), Family::s_GetARunTimeClass()), 1u);
                        }},
                   });
    // The number of these reports isn't fixed here, so the loop claims them until none is left.
    while (claimReport("Failed to extract all DBViews"))  // nothing is drawn in the truss
        continue;
}

struct OldHatch : Building {};

// In-place types used to refer to the placeholder of their wall.
TEST_F(OldHatch, InPlaceHatchDependsOnItsWall) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    FamilyInstance* hatch = drawInPlace(OST_GenericModel, "Hatch", [&] {
        // The sketch plane refers to a side face of the wall, and the opening cuts the wall. Both
        // make the type depend on the wall itself.
        auto* plane = draw(new SketchPlane(
            &doc, newGeomOnPlaneRef(GeomRef(wall->getId(), wall->getSideFaceId(0, false))), ElementId()));
        Opening::create(&doc, wall->getId(),
                        addSketch(plane, {{2, 0.25, 1}, {3, 0.25, 1}, {3, 0.25, 2}, {2, 0.25, 2}}));
        ExtrusionElem::create(&doc, addSketch(plane, {{2, 0.25, 4}, {5, 0.25, 4}, {5, 0.25, 4.5}, {2, 0.25, 4.5}}), 0,
                              1);
    });
    FamilySymbol* type = hatch->getComputedSymbol();
    expectUpgrades(doc, 378,
                   {
                       {"UpgradeSetOfInPlaceTotalParentIds",
                        [&] { type->initSetOfInPlaceTotalParentIds({type->getSymbolFamily()->getDummyRefId(0)}); },
                        [&](const ADocument& opened) {
                            kvo::Set<ElementId> needed;
                            opened.getElementAs<FamilySymbol>(type->getId())->addSetOfInPlaceTotalParentIds(&needed);
                            EXPECT_EQ(needed, kvo::Set<ElementId>{wall->getId()});
                        }},
                   });
}

TEST_F(OldHatch, OpeningsInUncuttableElementsAreRemoved) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ComplexOpening* opening = nullptr;
    const ExtrusionElem *hole = nullptr, *box = nullptr;
    const FamilyInstance* hatch = drawInPlace(OST_GenericModel, "Hatch", [&] {
        // The outline reaches from y = -1 to 1, right through the wall, and is extruded from 1 to
        // 2. It cuts 1 long, 1 high and 0.5 thick, which is the 0.5 missing from the wall's volume
        // of 50.
        VarSketch* outline = addSketch(addSketchPlane(floor), {{2, -1, 0}, {3, -1, 0}, {3, 1, 0}, {2, 1, 0}});
        hole = ExtrusionElem::create(&doc, outline, 1, 2, true);
        opening = ComplexOpening::create(&doc, wall->getId(), hole->getId());
        box = addBox({5, 1, 0}, {6, 2, 1});
    });
    ASSERT_TRUE(hatch && opening);
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 50 - 0.5, 1e-6);
    OldDocument old(doc, 491);
    const auto hostIs = [](ElementId id) { return "\"m_hostId\":" + std::to_string(id.getInt()); };
    // The opening is moved from the wall to the box in the file only; doc keeps the valid one. The
    // text has to match the stored form exactly, with no space after the colon.
    old.rewrite(opening->getId(), hostIs(opening->getHostId()), hostIs(box->getId()));
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_FALSE(opened->getElement(opening->getId()));
    // Only the opening goes, with one warning. The extrusion that shaped it and the in-place
    // element stay, and the wall is whole again.
    EXPECT_TRUE(opened->getElement(hole->getId()) && opened->getElement(hatch->getId()));
    EXPECT_EQ(opened->getDocWarnings()->getWarnings().size(), 1u);
    EXPECT_NEAR(opened->getElement(wall->getId())->getGeometry()->computeVolume(), 50, 1e-6);
    old.expectDone();
}

struct OldShop : Shop {};

// A cabinet whose knob was replaced with a cabinet.
TEST_F(OldShop, CabinetContainingItselfIsRepaired) {
    Cabinet cabinet(*this, true);
    ASSERT_EQ(load(cabinet, "Cabinet"), Err_Success);
    FamilyInstance* placed = place("Cabinet:A");
    const ElementId param = placed->getMasterFamilySymbol()->getParams().lookup_(&project, "Part");
    // Read before the row below replaces it, since the upgrade has to return to this value.
    const ElementId ofFamily = placed->getParameterValue(param)->asElementId();
    expectUpgrades(project, OldDocument::kLastNumber,
                   {
                       {"ResetInstParamToDefaultIfCircularRefs",
                        [&] {
                            // Both types belong to the same family, so the cabinet would contain
                            // itself. One part in the repaired cabinet shows that the nesting has
                            // ended.
                            const ElementIdParameterValue wrong(findType("Cabinet:B")->getId());
                            EXPECT_EQ(placed->setParameterValue(param, &wrong), Err_Success);
                        },
                        [&](const ADocument& opened) {
                            const auto* same = opened.getElementAs<FamilyInstance>(placed->getId());
                            ASSERT_TRUE(same);
                            EXPECT_EQ(same->getParameterValue(param)->asElementId(), ofFamily);
                            EXPECT_EQ(same->getSubInstTable().size(), 1u);
                        }},
                   });
}

}  // namespace
