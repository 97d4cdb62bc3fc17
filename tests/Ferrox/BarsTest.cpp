// Reinforcing bars have the shape drawn in their family.
#include "Annora/DBViewSchedule.h"
#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "Inkwell/ViewPicture.h"
#include "Pictal/GRep.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/PurgeUnusedUtility.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BarFamily.h"

namespace {

// Loads a bar family from a file into a project, places bars of its shape and checks their volume,
// extent, schedule rows and visibility. BarFamily draws the shape, straight or with a bend, and
// load() brings it into the document, so each test draws before it loads and loads before it adds
// a bar. Tests that reload, edit or delete the family pass changeAndBack() an action and a check,
// whose flag tells whether the action is in effect.
struct BarsTest : FurnishedProject {
    BarFamily family;

    // Looks the bar up by id in the given document, because the check of changeAndBack() is handed
    // its own reference to a document. The bar passed in serves only for its id.
    static double volumeOf(const ADocument& in, const Rebar* bar) {
        return in.getElementAs<Rebar>(bar->getId())->getParameterValue(HOST_VOLUME_COMPUTED)->asDouble();
    }
};

TEST_F(BarsTest, BarsFollowAReloadedFamily) {
    family.draw(7, false);
    Rebar* bar = nullptr;
    ASSERT_EQ(change([&] {
                  ASSERT_EQ(load(family.path), Err_Success);
                  bar = addBar("Hook", 0.1, Trf::translation({2, 3, 1}));
                  ASSERT_TRUE(bar);
              }),
              Err_Success);
    // A cylinder of diameter 0.1 and length 7 has the volume pi * 0.05 * 0.05 * 7 = 0.0550.
    EXPECT_NEAR(volumeOf(doc, bar), 0.0550, 5e-5);
    ScheduleSchema bars("Bars");
    bars.setCategoryId(OST_Rebar);
    bars.addField(&doc, REBAR_DIAMETER);
    // The shape's first named parameter fills the length column, which has to change along with
    // the family.
    bars.addField(&doc, bar->getShape()->getValues()->getNamedParam(0));
    bars.addField(&doc, SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM, "Shape");
    const DBViewSchedule* list = nullptr;
    change([&] { list = addSchedule(bars); });
    // Formats lengths with the document's own units, so that the expected cells match the
    // schedule's text.
    const auto say = [&](double length) { return doc.getAUnits_()->format(UnitType::Length, length); };
    const PurgeUnusedUtility unused(&doc);
    // The placed bar uses the family and its symbol, so neither may be offered for purging.
    EXPECT_TRUE(unused.getUnusedFamilies().empty() && unused.getUnusedSymbols().empty());
    family.draw(9, false);
    changeAndBack([&] { EXPECT_EQ(load(family.path), Err_Success); },
                  [&](const ADocument& in, bool isLonger) {
                      EXPECT_NEAR(volumeOf(in, bar), isLonger ? 0.0707 : 0.0550, 5e-5);
                      // Loading the family again has to update the existing shape, not add a
                      // second one beside it.
                      EXPECT_EQ(in.getElementTable().getIds(RebarShape::s_GetARunTimeClass()).size(), 1u);
                      EXPECT_EQ(in.getElementAs<DBViewSchedule>(list->getId())->getScheduleData().getRows(),
                                (Arr<Arr<AString>>{{say(0.1), say(isLonger ? 9 : 7), "Hook"}}));
                  });
}

// The curves are sorted, and a mirrored bar is bent the other way.
TEST_F(BarsTest, BarsBendAtCornersAndCanBeMirrored) {
    family.draw(7, true);
    Rebar* bar = nullptr;
    change([&] {
        ASSERT_EQ(load(family.path), Err_Success);
        bar = addBar("Hook", 0.1, Trf());
    });
    Trf mirror;
    // The mirror plane is y = 2, so y becomes 4 - y.
    EXPECT_EQ(mirror.setMirrorTrf({0, 2, 0}, {0, 1, 0}), Err_Success);
    changeAndBack(
        [&] {
            EXPECT_EQ(bar->getMoveHelper()->transform(mirror, nullptr), Err_Success);
            const DoubleParameterValue thick(0.2), none(0);
            EXPECT_EQ(bar->setParameterValue(REBAR_DIAMETER, &thick), Err_Success);
            // A diameter of zero is refused and 0.2 stays in force, as the radius of 0.1 in the
            // check confirms.
            EXPECT_EQ(bar->setParameterValue(REBAR_DIAMETER, &none), Err_InvalidInput);
        },
        [&](const ADocument& in, bool isChanged) {
            const double radius = isChanged ? 0.1 : 0.05;
            // The bar is 7 long plus a leg of 1, and the corner takes nothing from the volume of 8
            // * pi * r * r.
            EXPECT_NEAR(volumeOf(in, bar), 8 * M_PI * radius * radius, 1e-3);
            Outline box;
            ASSERT_TRUE(in.getElement(bar->getId())->getBBox(&box));
            // The long part lies along y = 0 and the leg ends at y = 1. Mirrored, the long part is
            // at y = 4, plus the new radius of 0.1, and the leg ends at y = 3.
            EXPECT_NEAR(box.getMax().y, isChanged ? 4 + radius : 1, 1e-3);
            EXPECT_NEAR(box.getMin().y, isChanged ? 3 : -radius, 1e-3);
            EXPECT_NEAR(in.getElement(bar->getId())->getParameterValue(INSTANCE_LENGTH_PARAM)->asDouble(), 8, 1e-9);
        });
}

TEST_F(BarsTest, BarsAreDrawnOnlyWhereTheViewReaches) {
    family.draw(7, false);
    const Rebar* bar = nullptr;
    std::vector<const DBView*> views;
    change([&] {
        ASSERT_EQ(load(family.path), Err_Success);
        bar = addBar("Hook", 0.1, Trf::translation({0, 0, 1}));
        for (const double height : {0.0, 10.0})
            views.push_back(draw(new DBViewPlan(&doc, ElementId(), addLevel(height)->getId())));
        // Both sections look towards positive y. The bar at y = 0 is therefore ahead of the one at
        // -2 and behind the one at 2.
        for (const double before : {-2.0, 2.0}) {
            auto* section =
                draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
            const XYZ origin(0, before, 0), right(1, 0, 0), up(0, 0, 1);
            section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
            views.push_back(section);
        }
    });
    std::string seen;
    // The answers follow the order in which the views were added: the two plans first, then the
    // two sections.
    for (const DBView* view : views)
        seen += view->getGRep(bar) ? "yes " : "no ";
    EXPECT_EQ(seen, "yes no yes no ") << "its own storey, the next one, a section before it, and one behind it";
}

TEST_F(BarsTest, BarsFollowAnExtractedAndEditedFamily) {
    family.draw(7, true);
    Rebar* bar = nullptr;
    change([&] {
        ASSERT_EQ(load(family.path), Err_Success);
        bar = addBar("Hook", 0.1, Trf());
    });
    Owner<ADocument> out;
    ProjectRef scratch;
    const ElementId familyId = RebarShape::find(&doc, "Hook")->getShapeFamilyId();
    // Takes the family out of the project into a document of its own, which is edited below and
    // saved over the file that the bar family was loaded from.
    ASSERT_EQ(LoadedFamilySaver(&doc, familyId).exec(scratch, true, &out, nullptr), Err_Success);
    World::changeIn(out.get(), [&] {
        for (ElementId id : out->getElementTable().getIds(CurveElem::s_GetARunTimeClass()))
            if (out->getElementAs<CurveElem>(id)->getCurve()->getEnd(0).y > 0.5)
                out->deleteElementsAndChildren(kvo::Set<ElementId>{id});
    });
    ASSERT_EQ(DocumentFile::saveAs(out.get(), family.path), Err_Success);
    changeAndBack([&] { EXPECT_EQ(load(family.path), Err_Success); },
                  [&](const ADocument& in, bool isStraight) {
                      // With the leg the bar is 8 long, which gives pi * 0.05 * 0.05 * 8 = 0.0628.
                      EXPECT_NEAR(volumeOf(in, bar), isStraight ? 0.0550 : 0.0628, 1e-3);
                  });
    change([&] {
        doc.deleteElementsAndChildren(kvo::Set<ElementId>{RebarShape::find(&doc, "Hook")->getShapeFamilyId()});
    });
    EXPECT_FALSE(doc.getElement(bar->getId())) << "it goes with its family";
}

TEST_F(BarsTest, DeletingABarShapeDeletesItsFamily) {
    family.draw(7, false);
    change([&] { EXPECT_EQ(load(family.path), Err_Success); });
    const RebarShape* shape = RebarShape::find(&doc, "Hook");
    ASSERT_TRUE(shape);
    // The ids are read while the shape still exists, since the check runs after its deletion.
    const ElementId id = shape->getId(), familyId = shape->getShapeFamilyId();
    changeAndBack([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{id}); },
                  [&](const ADocument& in, bool isGone) { EXPECT_EQ(!in.getElement(familyId), isGone); });
    change([&] { EXPECT_EQ(load(family.path), Err_Success); });
    EXPECT_TRUE(RebarShape::find(&doc, "Hook"));
}

TEST_F(BarsTest, BarsAreVisibleInCutConcrete) {
    family.draw(7, false);
    const Rebar* bar = nullptr;
    DBViewSection* section = nullptr;
    change([&] {
        ASSERT_EQ(load(family.path), Err_Success);
        // The bar runs along x inside the slab, so the section across it at x = 3 cuts both.
        bar = addBar("Hook", 0.1, Trf::translation({0, 0, -0.5}));
        addSlab({-1, -2, 0}, {8, 2, 0}, addLayers(1), floor);
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin(3, 0, 0), right(0, 1, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.1, &origin, &right, &up, nullptr);
    });
    std::vector<ElementId> cut;
    const ViewPicture picture(section);
    for (const ViewPicture::Shape& shape : picture.getShapes())
        if (shape.kind == ViewPicture::Kind::Cut)
            cut.push_back(shape.elementId);
    ASSERT_EQ(cut.size(), 2u);
    // Shapes are listed in the order of painting. The bar has to come after the slab, or the
    // concrete would cover it.
    EXPECT_EQ(cut[1], bar->getId()) << "painted over the concrete";
}

}  // namespace
