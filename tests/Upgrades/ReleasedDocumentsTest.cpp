// Documents that earlier releases have saved: everything is in its place, and follows later changes. See
// ReleasedDocuments.cpp for what they contain.
#include "Annora/IndependentTag.h"
#include "Ductory/MEPCurve.h"
#include "Gathra/ElementGroup.h"
#include "ReleasedDocuments.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/HostObj.h"
#include "tests/Loading/Shop.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace {

using Lines = std::vector<std::string>;

// Empty for elements that aren't compared.
std::string getKind(const Element* element) {
    // A component that has a super instance gets the empty kind and isn't listed by itself. The
    // order of the tests matters little, but the family's name serves as the kind of a component,
    // so renaming a family changes the expected lines.
    if (const auto* component = asKindOf<FamilyInstance>(element))
        return component->getSuperInstanceId().isValid() ? ""
                                                         : component->getMasterFamilySymbol()->getFamilyName().c_str();
    return asKindOf<ExtrusionElem>(element) ? "Form" : asKindOf<MEPCurve>(element) ? "Pipe" : "";
}

// The centre, width and height of all components, forms and pipes, except for the window that a flat has lost: it
// returns when the first flat changes.
Lines listPlaces(const ADocument& doc) {
    Lines lines;
    for (const ElementId id : doc.getAllElementIds()) {
        const Element* element = doc.getElement(id);
        const std::string kind = getKind(element);
        Outline box;
        // Elements whose family isn't the one that owns the document are passed over, and so are
        // those without a box. The box is filled by the last of these conditions and may be read
        // only after it.
        if (kind.empty() || element->getFamilyId() != doc.getOwnerFamilyId() || !element->getBBox(&box))
            continue;
        const XYZ at = box.getCenter(), size = box.getMax() - box.getMin();
        // Rounds to four decimals, so that tiny differences in the geometry don't change the text.
        // Adding 0.0 turns a negative zero into a plain one: -0.00001 is rounded to -0, which
        // would be printed as "-0".
        const auto round = [](double value) { return std::round(value * 1e4) / 1e4 + 0.0; };
        // The extent along y isn't printed. A pipe that runs along y therefore shows as "0 x 0",
        // and a change of its length can be seen from its centre alone.
        lines.push_back(AString::format("%s %g %g %g, %g x %g", kind.c_str(), round(at.x), round(at.y), round(at.z),
                                        round(size.x), round(size.z))
                            .c_str());
    }
    // Drops this text wherever it occurs, so a comparison succeeds with the window and without it.
    // The expected lists must never contain it. It is the first flat's window at x = 4, shifted by
    // 20 to the fourth flat.
    std::erase(lines, "Window 24 0 4.5, 2 x 3");
    return lines;
}
void expectPlaces(const ADocument& doc, const Lines& expected) {
    // The order is free, but the number of equal lines counts: two components in the same place
    // need two expected lines.
    EXPECT_THAT(listPlaces(doc), testing::UnorderedElementsAreArray(expected));
}

// Where this program has drawn them, once for all tests.
const std::string& getFolderOfToday() {
    // The base class is constructed first, so the folder is there when the constructor draws into
    // it.
    struct Drawn : TempFile {
        Drawn() { drawReleasedDocuments(folder); }
    };
    // Drawn at the first call and kept until the program ends, so the returned reference stays
    // valid for later tests. Tests must open these documents without saving over them.
    static const Drawn drawn;
    return drawn.folder;
}

// The folder of a release, or "today".
struct ReleasedDocumentsTest : testing::TestWithParam<const char*> {
    // Declared before the document, and therefore destroyed after it: the unpacked files outlast
    // the document that was read from them.
    TempFile files;
    Owner<ADocument> doc;

    // A failed ASSERT leaves this method but not the test that called it. Callers therefore wrap
    // it in ASSERT_NO_FATAL_FAILURE; otherwise they would go on with a null document.
    void open(const char* name) {
        // The comparison with a std::string compares the characters; two char pointers would be
        // compared by address.
        const bool isOld = GetParam() != std::string("today");
        const std::string path = (isOld ? files.folder : getFolderOfToday()) + "/" + name;
        // The packed document stays as it is, since gzip writes to its standard output, which the
        // shell redirects into the folder of this test. If there is no such document, gzip's exit
        // code isn't 0 and the test ends here.
        if (isOld)
            ASSERT_EQ(std::system(("gzip -dc '" RELEASED_DOCUMENTS "/" + std::string(GetParam()) + "/" + name +
                                   ".gz' > '" + path + "'")
                                      .c_str()),
                      0);
        DocumentFile::OpenResult opened = DocumentFile::open(path.c_str());
        ASSERT_TRUE(opened.document) << opened.message;
        // A document that opens but has lost elements on the way counts as a failure too.
        EXPECT_TRUE(opened.leftOut.empty());
        doc = std::move(opened.document);
    }
    template <class T>
    T* get(int index) const {  // in the order in which they were drawn
        // The table is asked at each call, so an index refers to the elements that exist at that
        // moment. It isn't checked: the document must have more than that many elements of the
        // class.
        return doc->getElementAs<T>(doc->getElementTable().getIds(T::s_GetARunTimeClass())[index]);
    }
    FamilyInstance* getFirstOfRow(int row) const {
        // Rows are counted in the order of their arrays. In "Flats", 0 is the row of desks and 1
        // that of windows. The first element of member 0 is the one whose changes the other
        // members follow.
        return doc->getElementAs<FamilyInstance>(get<BaseArray>(row)->getMember(0)[0]);
    }
    template <class Work>
    void change(Work work) {
        // Besides the result of the change, the messages that it left in the document must be
        // empty. Errors of single calls within the work aren't seen here, so each test checks
        // those itself.
        EXPECT_EQ(World::changeIn(doc.get(), work), Err_Success);
        EXPECT_EQ(Shop::takeMessages(*doc), "");
    }
};

// Not all releases have one.
struct ReleasedHallsTest : ReleasedDocumentsTest {};
// A fixture of its own lets each document have its own list of releases at the end of the file.
struct ReleasedSignsTest : ReleasedDocumentsTest {};
struct ReleasedStoreysTest : ReleasedDocumentsTest {};

// The posts are at a third and two thirds of the width. The shelf ends 1 before the second one.
TEST_P(ReleasedDocumentsTest, RacksFollowTheirWidth) {
    ASSERT_NO_FATAL_FAILURE(open("Rack"));
    // With a width of 9, the posts start at 3 and 6, so their centres are 3.5 and 6.5. The shelf
    // between them goes from 4 to 5. The three cups are half a unit from the right edge and 2
    // apart.
    expectPlaces(*doc, {"Form 4.5 0.5 -0.25, 9 x 0.5", "Form 8 -0.5 0.5, 1 x 1", "Block 3.5 0.5 0.5, 1 x 1",
                        "Block 6.5 0.5 0.5, 1 x 1", "Block 4.5 0.5 0.5, 1 x 1", "Block 8.5 1.5 0.5, 1 x 1",
                        "Block 8.5 3.5 0.5, 1 x 1", "Block 8.5 5.5 0.5, 1 x 1"});
    FamilyBase* rack = doc->getOwnerFamilyBase();
    const auto find = [&](const char* parameter) { return rack->getDefaultParams()->lookup_(doc.get(), parameter); };
    // With a width of 12, the posts start at 4 and 8 and the shelf goes from 5 to 7, which makes
    // it 2 wide. The cups move to 11.5, and the third one disappears.
    change([&] { EXPECT_EQ(rack->setValues({{find("Width"), 12.0}, {find("Cups"), 2}}), Err_Success); });
    expectPlaces(*doc, {"Form 6 0.5 -0.25, 12 x 0.5", "Form 10 -0.5 0.5, 1 x 1", "Block 4.5 0.5 0.5, 1 x 1",
                        "Block 8.5 0.5 0.5, 1 x 1", "Block 6 0.5 0.5, 2 x 1", "Block 11.5 1.5 0.5, 1 x 1",
                        "Block 11.5 3.5 0.5, 1 x 1"});
}

// The first flat, and those upstairs, mirrored and without a window. The second bay was moved off its wall, where its
// window has stayed.
TEST_P(ReleasedDocumentsTest, FlatsAndRowsFollowTheirFirstMember) {
    ASSERT_NO_FATAL_FAILURE(open("Flats"));
    // The flat upstairs is 10 higher. The mirrored one is reflected at y = -10, which takes the
    // block from -2.5 to -17.5. The last one is 20 further along x and has just its block here.
    Lines flats{"Window 4 0 4.5, 2 x 3",      "Block 1.5 -2.5 0.5, 1 x 1", "Window 4 0 14.5, 2 x 3",
                "Block 1.5 -2.5 10.5, 1 x 1", "Window 4 -20 4.5, 2 x 3",   "Block 1.5 -17.5 0.5, 1 x 1",
                "Block 21.5 -2.5 0.5, 1 x 1"},
        bays{"Window 4 40 4.5, 2 x 3", "Block 3.5 37.5 0.5, 1 x 1", "Window 14 40 4.5, 2 x 3",
             "Block 13.5 32.5 0.5, 1 x 1"},
        desks{"Block 50.5 0.5 0.5, 1 x 1", "Block 51.25 3.5 0.5, 2.5 x 1", "Block 50.5 6.5 1, 1 x 2",
              "Block 50.5 9.5 0.5, 1 x 1"},
        windows{"Window 52 40 4.5, 2 x 3", "Window 56 40 4.5, 2 x 3", "Window 60 40 4.5, 2 x 3",
                "Window 62 50 4.5, 2 x 3"},
        rack{"Rack 84.5 2.5 0.25, 9 x 1.5"};
    // Refers to the lists themselves, so each step below replaces the lists that it affects and
    // compares everything again. That also shows that the other rows and groups have stayed where
    // they were.
    const auto expectAll = [&] {
        Lines all;
        for (const Lines& lines : {flats, bays, desks, windows, rack})
            all.insert(all.end(), lines.begin(), lines.end());
        expectPlaces(*doc, all);
    };
    expectAll();

    change([&] {
        // The block is moved between beginModification and finishModification, which makes it a
        // change of the group that the other flats take over, rather than of this one flat.
        auto* flat = get<ElementGroup>(0);
        flat->beginModification();
        EXPECT_EQ(Drawing::move(get<FamilyInstance>(1), {1, 0.5, 0}), Err_Success);
        EXPECT_EQ(flat->finishModification(), Err_Success);
    });
    // The move by 1 and 0.5 is mirrored too: the block of the mirrored flat goes from -17.5 to
    // -18, away from the others, which go from -2.5 to -2.
    flats = {"Window 4 0 4.5, 2 x 3",    "Block 2.5 -2 0.5, 1 x 1", "Window 4 0 14.5, 2 x 3",
             "Block 2.5 -2 10.5, 1 x 1", "Window 4 -20 4.5, 2 x 3", "Block 2.5 -18 0.5, 1 x 1",
             "Block 22.5 -2 0.5, 1 x 1"};
    expectAll();

    change([&] {  // back to the wall, but 2 further on
        EXPECT_EQ(transformElements(doc.get(), {get<ElementGroup>(5)->getId()}, Trf::translation({2, 5, 0})),
                  Err_Success);
    });
    // The block follows its bay from 13.5, 32.5 to 15.5, 37.5. The window keeps its place at 14,
    // as it did when the bay was moved away.
    bays = {"Window 4 40 4.5, 2 x 3", "Block 3.5 37.5 0.5, 1 x 1", "Window 14 40 4.5, 2 x 3",
            "Block 15.5 37.5 0.5, 1 x 1"};
    expectAll();

    EXPECT_EQ(Shop::set(getFirstOfRow(0), "Width", 3.0), Err_Success);
    change([&] { EXPECT_EQ(Drawing::move(getFirstOfRow(0), {0, -1, 0}), Err_Success); });
    EXPECT_EQ(Shop::set(getFirstOfRow(1), "Height", 4.0), Err_Success);
    // The left edge stays at 50, so a width of 3 puts the centre at 51.5. The second desk keeps
    // its own width of 2.5 and the third its own height of 2, but both follow the move.
    desks = {"Block 51.5 -0.5 0.5, 3 x 1", "Block 51.25 2.5 0.5, 2.5 x 1", "Block 51.5 5.5 1, 3 x 2",
             "Block 51.5 8.5 0.5, 3 x 1"};
    // The lower edge stays at 3: with a height of 4 instead of 3, the centre rises from 4.5 to 5.
    // The window at 62, 50 is part of the row as well.
    windows = {"Window 52 40 5, 2 x 4", "Window 56 40 5, 2 x 4", "Window 60 40 5, 2 x 4", "Window 62 50 5, 2 x 4"};
    expectAll();

    EXPECT_EQ(Shop::set(Shop::findType(*doc, "Rack:Rack"), "Width", 12.0), Err_Success);
    // The left edge stays at 80, and half of the new width puts the centre at 86.
    rack = {"Rack 86 2.5 0.25, 12 x 1.5"};
    expectAll();
}

// Beams end half an inch before posts and girders.
TEST_P(ReleasedHallsTest, BeamsPipesAndNotesFollowWhatTheyBelongTo) {
    ASSERT_NO_FATAL_FAILURE(open("Hall"));
    const auto expectNotes = [&](double distance, const XYZ& tag) {
        EXPECT_NEAR(Drawing(doc.get()).valueOf(get<LinearConstraint>(0)), distance, 1e-6);
        EXPECT_TRUE(vecAlmostEqual(get<IndependentTag>(0)->getHead(), tag, 1e-6));
    };
    // Half an inch is 1/24. Between the posts at 0 and 20, each 1 wide, 19 remain, less 2/24:
    // 18.9167. The other beam goes from 0.25 + 1/24 to 14.5 - 1/24, with its centre at 7.375.
    expectPlaces(
        *doc, {"Post 0 0 5, 1 x 10", "Post 20 0 5, 1 x 10", "Post 10 15 5, 1 x 10", "Beam 10 0 9.5, 18.9167 x 1",
               "Beam 10 7.375 9.5, 0.5 x 1", "Elbow 5 5 3, 1 x 1", "Pipe 0.25 5 3, 8.5 x 0", "Pipe 5 8.75 3, 0 x 0"});
    expectNotes(20, {-2, 3, 0});

    const auto moveBy = [&](int component, const XYZ& way) {
        change([&] {
            EXPECT_EQ(transformElements(doc.get(), {get<FamilyInstance>(component)->getId()}, Trf::translation(way)),
                      Err_Success);
        });
    };
    // Component 0 is the first post and 5 the elbow. The post takes the end of its beam, the
    // dimension and the tag along; the elbow stretches one pipe and shifts the other sideways.
    moveBy(0, {-2, 0, 0});
    moveBy(5, {1, 0, 0});
    // Raising the level by 2 makes the posts 12 high and lifts the beams by 2. The pipes stay at
    // 3.
    change([&] { get<Level>(1)->setElevation_(12); });
    expectPlaces(
        *doc, {"Post -2 0 6, 1 x 12", "Post 20 0 6, 1 x 12", "Post 10 15 6, 1 x 12", "Beam 9 0 11.5, 20.9167 x 1",
               "Beam 10 7.375 11.5, 0.5 x 1", "Elbow 6 5 3, 1 x 1", "Pipe 0.75 5 3, 9.5 x 0", "Pipe 6 8.75 3, 0 x 0"});
    expectNotes(22, {-4, 3, 0});
}

// Each type of the shelves numbers its own faces.
TEST_P(ReleasedSignsTest, SignsStayOnTheirShelfWhenALampIsAdded) {
    ASSERT_NO_FATAL_FAILURE(open("Signs"));
    // Each cabinet is directly followed by its sign, and the cabinets are at x = 0 and 10, hence 5
    // * first.
    for (const int first : {0, 2}) {
        auto* cabinet = get<FamilyInstance>(first);
        const std::string family = cabinet->getMasterFamilySymbol()->getFamilyName().c_str();
        const auto expectSign = [&] {
            Outline sign;
            ASSERT_TRUE(get<FamilyInstance>(first + 1)->getBBox(&sign));
            EXPECT_TRUE(vecAlmostEqual(sign.getMin(), {5.0 * first + 1, 0.5, 3.25}, 1e-6)) << family;
        };
        expectSign();
        FamilySymbol *dark = Shop::findType(*doc, (family + ":Dark").c_str()),
                     *lit = Shop::findType(*doc, (family + ":Lit").c_str());
        // Ends with the dark type, so that the cabinet uses the type that is edited below.
        for (const FamilySymbol* type : {lit, dark}) {
            change([&] { EXPECT_EQ(cabinet->changeTypeIdInternal(type->getId(), nullptr, false), Err_Success); });
            expectSign();
        }
        const ElementId content = Drawing(doc.get()).findParameter(dark, "Content");
        // Now the type itself changes while the cabinet keeps it, which is another way for the
        // faces to be replaced beneath the sign.
        change(
            [&] { EXPECT_EQ(dark->setParameterValue(content, lit->getParameterValue(content).get()), Err_Success); });
        expectSign();
    }
}

// Ceilings and roofs don't move when the pipe of any storey does.
TEST_P(ReleasedStoreysTest, ChangingAPipeMovesNothingElse) {
    ASSERT_NO_FATAL_FAILURE(open("Storeys"));
    const auto listHosts = [&] {
        Lines lines;
        for (const ElementId id : doc->getElementTable().getIds(HostObj::s_GetARunTimeClass())) {
            Outline box;
            EXPECT_TRUE(doc->getElement(id)->getBBox(&box));
            const XYZ& at = box.getMin();
            // The id is part of the line, so an element that was replaced by an equal one is
            // noticed too.
            lines.push_back(AString::format("%d at %.6f %.6f %.6f", id.getInt(), at.x, at.y, at.z).c_str());
        }
        return lines;
    };
    const Lines before = listHosts();
    // Without this, two empty lists would be equal and the comparison below would prove nothing.
    EXPECT_EQ(before.size(), 9u);
    for (const int storey : {0, 1, 2}) {
        // Each round edits another storey's group, and the pipes of the others must follow. The
        // moves add up: the first pipe starts at y = 6 and is at 7, 8 and 9 after the three
        // rounds.
        change([&] {
            auto* flat = get<ElementGroup>(storey);
            flat->beginModification();
            EXPECT_EQ(Drawing::move(get<MEPCurve>(storey), {0, 1, 0}), Err_Success);
            EXPECT_EQ(flat->finishModification(), Err_Success);
        });
        expectPlaces(*doc, {AString::format("Pipe 4 %d 3, 8 x 0", 7 + storey).c_str(),
                            AString::format("Pipe 4 %d 12, 8 x 0", 27 + storey).c_str(),
                            AString::format("Pipe 4 %d 23.5, 8 x 0", 47 + storey).c_str()});
        EXPECT_EQ(listHosts(), before) << storey;
    }
}

std::string getName(const testing::TestParamInfo<const char*>& info) {
    // GoogleTest allows letters, digits and underscores in these names, but no hyphens.
    std::string name = info.param;
    std::erase(name, '-');
    return name;
}
// Each list ends with "today", so the documents drawn by this program must meet the same
// expectations as the saved ones. Another release needs its packed document in the folder, or open
// fails.
INSTANTIATE_TEST_SUITE_P(Releases, ReleasedDocumentsTest,
                         testing::Values("2026-12-31-14", "2027-01-01-08", "2027-01-01-14", "today"), getName);
INSTANTIATE_TEST_SUITE_P(Releases, ReleasedHallsTest, testing::Values("2026-12-31-14", "2027-01-01-08", "today"),
                         getName);
INSTANTIATE_TEST_SUITE_P(Releases, ReleasedStoreysTest,
                         testing::Values("2026-12-31-14", "2027-01-01-08", "2027-01-02-12", "today"), getName);
INSTANTIATE_TEST_SUITE_P(Releases, ReleasedSignsTest, testing::Values("2027-01-01-17", "today"), getName);

}  // namespace
