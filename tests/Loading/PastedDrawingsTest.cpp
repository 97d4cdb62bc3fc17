// Drawings can only be pasted into families that allow them. Otherwise there is a single warning, and nothing has
// changed.
#include "Annora/FilledRegion.h"
#include "Copying/FamilyPasteChecks.h"
#include "Family/Family.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/FailureRecorder.h"

namespace {

// Checks what the clipboard lets through between documents of different kinds. The constructor
// prepares two annotation families, a furniture family and a plain project. A test draws in one
// document, copies the drawing and calls paste() on another, which returns an error code and
// leaves the posted failures in a shared list. For a refused paste, the target's text from
// textOf() is compared before and after.
struct PastedDrawingsTest : testing::Test {
    ADocument tag, otherTag, chair, project;
    std::vector<FailureDefinitionId> failures;

    // Only three of the documents become families. The project gets style settings alone, so it
    // can serve as the target that is no family.
    PastedDrawingsTest() {
        for (ADocument* doc : {&tag, &otherTag, &chair, &project})
            initStyleSettings(doc, UnitSystem::Metric);
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        EXPECT_TRUE(module->initNewFamilyDocument(&tag, AString(), OST_GenericAnnotation));
        EXPECT_TRUE(module->initNewFamilyDocument(&otherTag, AString(), OST_GenericAnnotation));
        EXPECT_TRUE(module->initNewFamilyDocument(&chair, AString(), OST_Furniture));
    }
    // The body of a destructor runs before the members are destroyed, so the clipboards are
    // emptied while the fixture's documents still exist.
    ~PastedDrawingsTest() override { clearClipboards(); }

    // The first view of the document, or null if it has none. Copying and pasting both use it, so
    // drawings go from view to view.
    static DBView* viewOf(const ADocument& doc) {
        const Arr<DBView*> views = doc.getAllDBViews();
        return views.empty() ? nullptr : views[0];
    }
    // Two crossing lines.
    Arr<ElementId> draw(ADocument* doc) {
        Arr<ElementId> ids;
        EXPECT_EQ(World::changeIn(doc,
                                  [&] {
                                      Drawing drawing(doc);
                                      const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
                                      // Each line runs from the negated end to the end itself:
                                      // from (-1, -1, 0) to (1, 1, 0), and from (-1, 1, 0) to (1,
                                      // -1, 0). They cross at the origin.
                                      for (const XYZ& end : {XYZ(1, 1, 0), XYZ(1, -1, 0)})
                                          ids.append(CurveElem::create(doc, Owner<GCurve>(new GLine(-end, end)),
                                                                       plane->getId(), CurveElem::Type::Detail)
                                                         ->getId());
                                  }),
                  Err_Success);
        return ids;
    }
    // Joins the written form of all elements in the order of their ids. Two equal texts thus mean
    // that no element was added, removed or written differently.
    static std::string textOf(const ADocument& doc) {
        ObjectWriter writer;
        std::string text;
        for (const ElementId id : doc.getAllElementIds())
            text += std::string(writer.write(*doc.getElement(id))) + "\n";
        return text;
    }
    // The result of the paste comes first: its error is returned even if the commit succeeds, and
    // an error of the commit is returned only after a successful paste.
    Err paste(ADocument* doc, Arr<ElementId>* pasted = nullptr) {
        // A test may paste more than once, so the list must hold the failures of the latest call
        // alone.
        failures.clear();
        Transaction transaction({"Paste", __LINE__}, doc, AString("Paste"));
        // The recorder is attached before the paste, so that failures posted during the paste or
        // the commit are both caught.
        recordFailures(&transaction, &failures);
        const Err result = pasteFromClipboard(doc, viewOf(*doc), {}, pasted);
        // Refused pastes are committed too, not rolled back. The unchanged text that the tests
        // expect is therefore due to the paste itself.
        const Err commit = transaction.commit();
        return result == Err_Success ? commit : result;
    }
};

TEST_F(PastedDrawingsTest, TagLinesPasteIntoTagsButNotModelFamilies) {
    const Arr<ElementId> lines = draw(&tag);
    ASSERT_EQ(copyToClipboard(&tag, viewOf(tag), lines), Err_Success);

    const std::string before = textOf(chair);
    EXPECT_EQ(paste(&chair), Err_Forbidden);
    // Comparing the whole list also fails if the same warning is posted twice or another one comes
    // with it.
    EXPECT_EQ(failures, std::vector<FailureDefinitionId>{FamilyPasteFailures::ModelAndAnnotation});
    EXPECT_EQ(textOf(chair), before);

    Arr<ElementId> pasted;
    ASSERT_EQ(paste(&otherTag, &pasted), Err_Success);
    EXPECT_TRUE(failures.empty());
    int found = 0;
    // Counts only curves, so that other elements in the list of pasted ids would not disturb the
    // result.
    for (const ElementId id : pasted)
        found += otherTag.getElementAs<CurveElem>(id) != nullptr;
    EXPECT_EQ(found, 2);
    // The pasted lines must also survive being saved and read again, not just exist in memory.
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&otherTag, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    EXPECT_EQ(FilteredElementCollector(opened.get()).ofClass(CurveElem::s_GetARunTimeClass()).getElementCount(), 2);
    // The paste ran in one transaction, so a single undo must remove both lines. The family had no
    // curves before.
    ASSERT_TRUE(otherTag.getTransactions().undo());
    EXPECT_EQ(FilteredElementCollector(&otherTag).ofClass(CurveElem::s_GetARunTimeClass()).getElementCount(), 0);
}

TEST_F(PastedDrawingsTest, FilledRegionsAreRefusedByUnsuitableTargets) {
    ADocument detail;
    initStyleSettings(&detail, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&detail, AString(), OST_DetailComponents));
    // The first case must leave the chair unchanged, because the second one draws in it and uses
    // it as the source.
    const struct {
        ADocument *from, *to;
        FailureDefinitionId failure;
    } cases[] = {{&detail, &chair, FamilyPasteFailures::FlatIntoSpatial},
                 {&chair, &project, CopyPasteFailures::CannotCopyBetweenFamilyAndProjectError}};
    for (const auto& [from, to, failure] : cases) {
        ElementId region;
        // Before C++20, a lambda can't capture a structured binding, so the source document is
        // passed in under a name of its own.
        const auto draw = [&, doc = from] {
            Drawing drawing(doc);
            const ElementId type = doc->addElement(new FilledRegionAttributes(doc, "Grey", ElementId()));
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
            FilledRegion* drawn =
                FilledRegion::create(doc, type, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
            // The region is put into the same view that is given to copyToClipboard below.
            drawn->setOwnerDBView(viewOf(*doc));
            // Only the id leaves the lambda. It is used for copying once the change is finished.
            region = drawn->getId();
        };
        ASSERT_EQ(World::changeIn(from, draw), Err_Success);
        ASSERT_EQ(copyToClipboard(from, viewOf(*from), {region}), Err_Success);
        // Taken for each case just before its paste, after the source was edited, so that only the
        // paste can cause a difference.
        const std::string before = textOf(*to);
        EXPECT_EQ(paste(to), Err_Forbidden);
        EXPECT_EQ(failures, std::vector<FailureDefinitionId>{failure});
        EXPECT_EQ(textOf(*to), before);
    }
}

}  // namespace
