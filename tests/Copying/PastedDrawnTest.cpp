// What was drawn in a plane or in a view lies as far from its original as it was pasted, or in the other view as the
// original lies in its own.
#include "Kernova/Forms/Text3dElem.h"
#include "Ostrel/Outline.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Family/BoardFamily.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

template <class Base>
struct Pasting : Base {
    ~Pasting() override { clearClipboards(); }

    // The copy of the first one.
    Element* paste(const Arr<ElementId>& ids, const XYZ& way, DBView* from = nullptr, DBView* to = nullptr,
                   ADocument* target = nullptr, ElementId levelId = ElementId()) {
        ADocument* doc = target ? target : &this->doc;
        EXPECT_EQ(copyToClipboard(&this->doc, from, ids), Err_Success);
        PasteOptions options;
        options.trf = Trf::translation(way);
        options.levelId = levelId;
        Err pasted = Err_Failure;
        EXPECT_EQ(World::changeIn(doc, [&] { pasted = pasteFromClipboard(doc, to, options); }), Err_Success);
        EXPECT_EQ(pasted, Err_Success);
        if (pasted)
            return nullptr;
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
            if (original == ids[0])
                return doc->getElement(copy);
        return nullptr;
    }
    static void expectFrom(const Element* copy, const Outline& original, const XYZ& way) {
        ASSERT_TRUE(copy);
        const Outline box = boxOf(copy);
        const XYZ shift = box.getMin() - original.getMin();
        EXPECT_LT(vecDist(shift, way), 1e-6) << shift.x << ' ' << shift.y << ' ' << shift.z;
        EXPECT_LT(vecDist(box.getSize(), original.getSize()), 1e-6);
    }
    static Outline boxOf(const Element* element) {
        Outline box;
        if (const auto* line = asKindOf<const CurveElem>(element))
            return Outline(line->getCurve()->getEnd(0), line->getCurve()->getEnd(1));
        EXPECT_TRUE(element && element->getBBox(&box));
        return box;
    }
};

// ---- In planes ---------------------------------------------------------------------------------------------------

struct OtherFamily : FurnitureFamily {
    void TestBody() override {}
};

struct PastedFormsTest : Pasting<BoardFamily> {
    const SketchPlane* plane = nullptr;
    DBView* plan = nullptr;
    const Element *box = nullptr, *line = nullptr, *text = nullptr, *onLevels[2] = {};

    PastedFormsTest() {
        change([&] {
            plane = addSketchPlane(addPlane(2, 0));
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            box = ExtrusionElem::create(&doc, addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
            line = addLine(plane, {0, 0, 0}, {1, 0, 0});
            text = Text3dElem::create(&doc, plane, {2, 0, 0}, "A", 1, 0.1);
            for (const int i : {0, 1}) {
                const double z = 10 + 5 * i;
                onLevels[i] = ExtrusionElem::create(
                    &doc, addSketch(addSketchPlane(addLevel(z)), {{0, 0, z}, {1, 0, z}, {1, 1, z}, {0, 1, z}}), 0, 1);
            }
        });
    }
};

// The board lies on a level, and is dimensioned to planes that stay behind.
TEST_F(PastedFormsTest, GoAsFarAsTheyArePasted) {
    const struct {
        const char* name;
        Arr<ElementId> ids;
    } rows[] = {{"board", {board->getId()}},
                {"box", {box->getId()}},
                {"line", {line->getId()}},
                {"text", {text->getId()}},
                {"box and text", {box->getId(), text->getId()}},
                {"text and box", {text->getId(), box->getId()}},
                {"line and text", {line->getId(), text->getId()}},
                {"two levels", {onLevels[0]->getId(), onLevels[1]->getId()}},
                {"two levels, the upper one", {onLevels[1]->getId(), onLevels[0]->getId()}}};
    for (const auto& [name, ids] : rows)
        for (const XYZ& way : {XYZ(0, 5, 0), XYZ(0, 5, 1)}) {
            SCOPED_TRACE(std::string(name) + (way.z > 0 ? ", higher" : ""));
            const Outline before = boxOf(doc.getElement(ids[0]));
            for (DBView* view : {static_cast<DBView*>(nullptr), plan}) {
                expectFrom(paste(ids, way, view, view), before, way);
                expectFrom(doc.getElement(ids[0]), before, {});
                ASSERT_TRUE(doc.getTransactions().undo());
            }
        }
}

TEST_F(PastedFormsTest, FollowThePlanesThatWereCopiedWithThem) {
    const Outline before = boxOf(board);
    const Element* copy = paste({board->getId(), left->getId(), right->getId()}, {20, 0, 0});
    expectFrom(copy, before, {20, 0, 0});
    for (const auto& [plane, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (original == right->getId())
            change([&, id = plane] { move(doc.getElement(id), {1, 0, 0}); });
    EXPECT_NEAR(boxOf(copy).getSize().x, before.getSize().x + 1, 1e-9);
    EXPECT_NEAR(boxOf(board).getSize().x, before.getSize().x, 1e-9);
}

TEST_F(PastedFormsTest, TextsGoIntoOtherFamilies) {
    OtherFamily other;
    const Outline before = boxOf(text);
    const Element* copy = paste({text->getId()}, {0, 5, 0}, nullptr, nullptr, &other.doc);
    expectFrom(copy, before, {0, 5, 0});
}

struct OtherProject : FurnishedProject {
    void TestBody() override {}
};
struct PastedSlabsTest : Pasting<FurnishedProject> {};

TEST_F(PastedSlabsTest, FollowTheLevelOnWhichTheyArePasted) {
    const Floor* slab = nullptr;
    Level* upper = nullptr;
    change([&] {
        slab = addSlab({0, 0, 0}, {9, 9, 0}, addLayers(0.2), floor);
        upper = addLevel(10);
    });
    const Outline before = boxOf(slab);
    OtherProject other;
    const struct {
        FurnishedProject* project;
        Level* level;
        ElementId target;
        XYZ due;
    } rows[] = {{&other, other.floor, ElementId(), {20, 0, 0}}, {this, upper, upper->getId(), {20, 0, 10}}};
    for (const auto& [project, level, target, due] : rows) {
        const Element* copy = paste({slab->getId()}, {20, 0, 0}, nullptr, nullptr, &project->doc, target);
        expectFrom(copy, before, due);
        project->change([&, to = level] { to->setElevation_(due.z + 2); });
        expectFrom(copy, before, due + XYZ(0, 0, 2));
    }
}

TEST_F(PastedSlabsTest, BringLevelsThatLieLikeTheirs) {
    Arr<ElementId> slabs;
    change([&] {
        const ElementId layers = addLayers(0.2);
        const Level* upper =
            draw(new Level(&doc, ElementId(), ElementId(), {0, 1, 0}, {5, 40, 10}, {25, 40, 10}, "Upper", 1));
        slabs = {addSlab({0, 0, 0}, {9, 9, 0}, layers, floor)->getId(),
                 addSlab({0, 0, 10}, {9, 9, 10}, layers, upper)->getId()};
    });
    OtherProject other;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, slabs), Err_Success);
    PasteOptions options;
    options.mayCreateLevels = true;
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, options), Err_Success); });
    const std::vector<ElementId> levels = other.doc.getElementTable().getIds(Level::s_GetARunTimeClass());
    ASSERT_EQ(levels.size(), 2u);
    XYZ from, to;
    other.doc.getElementAs<Level>(levels[1])->getDatumPlane(nullptr, &from, &to);
    EXPECT_LT(vecDist(from, {5, 40, 10}) + vecDist(to, {25, 40, 10}), 1e-9) << from.x << ' ' << from.y << ' ' << to.x;
}

TEST_F(PastedSlabsTest, AFamilyThatIsThereGetsNothingTwice) {
    const FamilySymbol* type = addFamily("Box", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    for (const ClipboardType::Enum clipboard : {ClipboardType::Elements, ClipboardType::TransferStandards}) {
        OtherProject other;
        for (const int round : {1, 2, 3}) {
            EXPECT_EQ(copyToClipboard(&doc, nullptr, {type->getSymbolFamilyId()}, nullptr, clipboard), Err_Success);
            other.change(
                [&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, nullptr, clipboard), Err_Success); });
            EXPECT_EQ(other.doc.getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass()).size(), 1u) << round;
        }
    }
}

// ---- In views ----------------------------------------------------------------------------------------------------

struct PastedDetailsTest : Pasting<FurnishedProject> {
    DBView* addSection(const XYZ& origin, const XYZ& right) {
        const XYZ up(0, 0, 1);
        auto* section =
            draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        return section;
    }
};

TEST_F(PastedDetailsTest, LookAlikeInEverySection) {
    DBView *from = nullptr, *across = nullptr, *behind = nullptr;
    CurveElem* line = nullptr;
    FamilyInstance* brick = nullptr;
    const FamilySymbol* type = addFamily("Brick", OST_DetailComponents, [&](Family* family) {
        family->setIs2d(true);
        draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {1, 0, 0})), addSketchPlane(addPlane(2, 0))->getId(),
                          CurveElem::Type::Symbolic);
    });
    change([&] {
        from = addSection({0, 0, 0}, {1, 0, 0});
        across = addSection({10, 0, 0}, {0, 1, 0});
        behind = addSection({0, 3, 0}, {1, 0, 0});
        line = CurveElem::create(&doc, Owner<GCurve>(new GLine({1, 0, 1}, {4, 0, 2})),
                                 addSketchPlane(addPlane(1, 0))->getId(), CurveElem::Type::Detail);
        line->setOwnerDBView(from);
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, from, type->getId(), {1, 0, 1}, &brick), Err_Success);
    });
    const struct {
        DBView* view;
        XYZ way, low, high;
    } rows[] = {{from, {0, 0, 2}, {1, 0, 3}, {4, 0, 4}},
                {across, {}, {10, 1, 1}, {10, 4, 2}},
                {across, {0, 1, 0}, {10, 2, 1}, {10, 5, 2}},
                {behind, {}, {1, 3, 1}, {4, 3, 2}}};
    for (const auto& [view, way, low, high] : rows) {
        const Element* copy = paste({line->getId()}, way, from, view);
        ASSERT_TRUE(copy);
        const Outline box = boxOf(copy);
        EXPECT_EQ(copy->getOwnerDBViewId(), view->getId());
        EXPECT_LT(vecDist(box.getMin(), low), 1e-6) << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z;
        EXPECT_LT(vecDist(box.getMax(), high), 1e-6);
        const auto* other = asKindOf<FamilyInstance>(paste({brick->getId()}, way, from, view));
        ASSERT_TRUE(other);
        EXPECT_LT(vecDist(other->getTrf().getOrigin(), low), 1e-6);
    }
}

}  // namespace
