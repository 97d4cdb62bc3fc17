// Repairs of whole documents from older versions.
#include "Formex/Edge.h"
#include "Formex/Geometry.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/DBView.h"
#include "UpgradeRows.h"

namespace {

// Stores faults from older versions in a current document and checks that they are repaired. The
// first test gives expectUpgrades rows that pair an upgrade's name with a change to the document
// and a check on the opened one. The second runs its upgrade directly inside a change, without a
// stored file, so that undo can be checked too.
struct OldProjects : FamilyProject {};

TEST_F(OldProjects, OldProjectsGetCurrentNamesAndTypeVersions) {
    const auto addKind = [&](const char* name, ElementId category) {
        return addFamily(name, category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    };
    FamilySymbol* desk = addKind("Desk", OST_Furniture);
    DBViewSection* view = nullptr;
    FamilySymbol* chair = addFamily("Chair", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        view = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
    });
    // Finds the same element by its id in the opened document. The type comes from the pointer,
    // with const and reference stripped, so callers needn't name it.
    const auto get = [](const ADocument& in, const auto* element) {
        return in.getElementAs<std::remove_cvref_t<decltype(*element)>>(element->getId());
    };
    expectUpgrades(
        doc, 62,
        {
            {"setDefaultSymbolName", [&] { desk->setName("Default"); },
             [&](const ADocument& opened) {
                 AString name;
                 EXPECT_EQ(get(opened, desk)->getName(&name), "Desk");
             }},
            {"upgradeElevationViewNames", [&] { view->setName_("South"); },
             [&](const ADocument& opened) {
                 // The view was drawn inside the chair's family, so it is looked up in the
                 // family's own small document and not in the opened project.
                 const FamilyDocument* content = get(opened, chair)->getSymbolFamily()->getFamilyDocument();
                 ASSERT_TRUE(content);
                 const ADocument* ofFamily =
                     FamilyDocument::getSmallDocCached(content->getSmallDocConstAccessor(&opened));
                 ASSERT_TRUE(ofFamily);
                 const auto views = FilteredElementCollector::findAllElementsOfType<DBViewSection>(ofFamily);
                 ASSERT_EQ(views.size(), 1u);
                 EXPECT_EQ(views[0]->getName(), "Front");
             }},
            {"upgradeFamSymVersions", [&] { chair->getFamSymBaseGStep()->setVersion(7); },
             [&](const ADocument& opened) { EXPECT_EQ(get(opened, chair)->getFamSymBaseGStep()->getVersion(), 8u); }},
        });
}

TEST_F(OldProjects, EdgesBetweenCoplanarFacesAreHidden) {
    ExtrusionElem* board = nullptr;  // two of its sides are coplanar
    change([&] {
        // The point at x = 1 lies on the straight side from x = 0 to x = 2, which splits that side
        // into two coplanar faces with an edge between them.
        VarSketch* outline = addSketch(addSketchPlane(floor), {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}});
        board = ExtrusionElem::create(&doc, outline, 0, 1, false);
    });
    const auto countHidden = [&] {
        int count = 0;
        for (int i = 0; i < board->getGeometry()->getNumEdges(); ++i)
            count += board->getGeometry()->getEdge(i)->isHidden();
        return count;
    };
    EXPECT_EQ(countHidden(), 0);
    change([&] { DLLAccess_Tarnhold::getInstance()->upgradeComplexCuts(&doc); });
    // Only the edge at x = 1 separates coplanar faces, so a higher count would mean that a real
    // corner was hidden.
    EXPECT_EQ(countHidden(), 1);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(countHidden(), 0);
}

}  // namespace
