// Draws families at random, loads them, and compares each type with the family's own geometry for the same values. More
// seeds cover more combinations.
#include "Kernova/Forms/GeomCombination.h"
#include "LoadedFamily.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>
#include <random>

namespace {

// Checks that a loaded type has the same solids as its family when the family is set to the same
// values. The constructor draws a grid of planes driven by parameters, hangs four random forms on
// it and adds types A, B and C with random values. The test body loads the family, compares sorted
// volumes type by type, repeats this after edits made on both sides, and finally undoes the edits
// in the project. The grid must come first, since the forms take their planes and parameters from
// it.
struct RandomTypesTest : LoadedFamily, testing::WithParamInterface<int> {
    static constexpr int kNumPlanes = 4;
    std::mt19937 dice{static_cast<unsigned>(GetParam())};
    std::vector<ElementId> params;  // lengths that users can change
    ElementId number;
    const RefPlane* planes[2][kNumPlanes] = {};
    const SketchPlane* floor = nullptr;
    int roll(int sides) { return static_cast<int>(dice() % sides); }
    template <class T>
    const T& any(const std::vector<T>& all) {
        // The list must not be empty, as roll(0) would divide by zero.
        return all[roll(static_cast<int>(all.size()))];
    }

    RandomTypesTest() {
        startBareFamily();
        EXPECT_EQ(change(&familyDoc, [&] { drawGrid(); }), Err_Success);
        for (int i = 0; i < 4; ++i)
            change(&familyDoc, [&] { drawForm(); });
        for (const char* name : {"A", "B", "C"})
            change(&familyDoc, [&] { EXPECT_EQ(author.addType(name, anyValues()), Err_Success); });
    }
    kvo::Map<ElementId, ParamStorage> anyValues() {
        kvo::Map<ElementId, ParamStorage> values;
        // Sizes run from 1 to 3.5 in steps of 0.5, and the count below from 2 to 4. Half gets no
        // value because its formula sets it.
        for (const ElementId param : params)
            values[param] = ParamStorage(1.0 + 0.5 * roll(6));
        values[number] = ParamStorage(2 + roll(3));
        return values;
    }
    // Draws planes along both axes. The distance from one to the next is a parameter or a formula.
    void drawGrid() {
        floor = author.addSketchPlane(author.addLevel(0));
        std::vector<ElementId> gaps;
        Owner<ParamDef> count(new ParamDefInt);
        count->setName_("Number");
        number = family->createParam(std::move(count), 2);
        for (int i = 0; i < 3; ++i)
            params.push_back(author.addParameter(AString::format("Size %d", i), 1));
        // The copy is taken before Half is added, so Half can space planes but is never picked as
        // a value to edit.
        gaps = params;
        gaps.push_back(author.addParameter("Half", 0.5));
        // Size 0 starts at 1, so the formula gives the same 0.5 that Half was created with.
        EXPECT_EQ(family->setFormula(gaps.back(), "Size 0 / 2"), Err_Success);
        for (int axis = 0; axis < 2; ++axis) {
            double position = 0;
            for (int i = 0; i < kNumPlanes; ++i) {
                const ElementId gap = any(gaps);
                // Planes are drawn where the current values put them, so the drawing already
                // agrees with the labels added below. Gaps of Size 1, Half and Size 1 give 0, 1,
                // 1.5 and 2.5. The first plane stays at 0, although a gap is rolled for it too.
                position += !i ? 0 : gap == gaps.back() ? 0.5 : 1;
                planes[axis][i] = author.addPlane(axis, position);
                if (i)
                    author.addDimension(planes[axis][i - 1], planes[axis][i], vecGetBasis(axis))
                        ->setSegParamId(author.evaluator, 0, gap);
            }
        }
    }
    // Draws a box between planes. Its height is a number or a parameter.
    ExtrusionElem* drawBox(bool isVoid) {
        int from[2], to[2];
        for (int axis = 0; axis < 2; ++axis) {
            from[axis] = roll(kNumPlanes - 1);
            // The second plane lies beyond the first, so the box has a width on both axes. If from
            // is 2, roll(1) gives 0 and to is 3.
            to[axis] = from[axis] + 1 + roll(kNumPlanes - 1 - from[axis]);
        }
        const double x = planes[0][from[0]]->getOrigin().x, u = planes[0][to[0]]->getOrigin().x;
        const double y = planes[1][from[1]]->getOrigin().y, v = planes[1][to[1]]->getOrigin().y;
        VarSketch* outline = author.addSketch(floor, {{x, y, 0}, {u, y, 0}, {u, v, 0}, {x, v, 0}});
        const std::pair<const RefPlane*, int> sides[] = {
            {planes[0][from[0]], 3}, {planes[0][to[0]], 1}, {planes[1][from[1]], 0}, {planes[1][to[1]], 2}};
        for (const auto& [plane, line] : sides)
            author.addDimension(plane, outline->getCurveElem(line), plane->getNrmVec(), outline, true);
        ExtrusionElem* box = ExtrusionElem::create(&familyDoc, outline, 0, 1, isVoid);
        // Without this binding the box keeps its height of 1 whatever the type's values are.
        if (roll(2))
            PEP::bindProp(box, ExtrusionElem::getEndParamId(1), any(params));
        return box;
    }
    // The roll picks a box combined with a void, two combined solids, an array, or for 3 the box
    // alone. The second box is rolled independently of the first, so the two may or may not
    // overlap.
    void drawForm() {
        ExtrusionElem* box = drawBox(false);
        switch (roll(4)) {
            case 0:
                EXPECT_TRUE(GeomCombination::create(&familyDoc, {box->getId(), drawBox(true)->getId()}));
                break;
            case 1:
                EXPECT_TRUE(GeomCombination::create(&familyDoc, {box->getId(), drawBox(false)->getId()}));
                break;
            case 2: {
                // A bound height reaches 3.5 at most, so a copy shifted by 5 stays clear of the
                // box below it.
                auto* array = BaseArray::create(&familyDoc, {box->getId()}, Trf::translation({0, 0, 5}), 2);
                if (roll(2))
                    array->setCountParam(number);
                break;
            }
            default:
                break;
        }
    }

    // ---- Visible geometry
    using Volumes = std::vector<double>;
    // Both sides find their solids in their own order and with small numeric differences, so
    // volumes are rounded to six decimals and sorted before they are compared. Rounding has to
    // come before erasing: a sliver of 1e-9 becomes 0 and is then dropped.
    static Volumes inOrder(Volumes volumes) {
        for (double& volume : volumes)
            volume = std::round(volume * 1e6) / 1e6;
        std::erase(volumes, 0.0);
        std::sort(volumes.begin(), volumes.end());
        return volumes;
    }
    Volumes ofFamily() const {
        Volumes volumes;
        for (const auto& [id, index] : family->getContents()) {
            const auto* form = familyDoc.getElementAs<GenSweep>(id);
            // A combination is counted as a whole, so forms that belong to one are skipped, or
            // their volume would count twice. Voids on their own add nothing visible.
            if (familyDoc.getElementAs<GeomCombination>(id) ||
                (form && !form->isVoid() && !form->getCombinationId().isValid()))
                volumes.push_back(Drawing::volumeOf(familyDoc.getElement(id)));
        }
        return inOrder(volumes);
    }
    static Volumes ofType(const FamilySymbol* type) {
        const XYZ viewer(1, 1, 1);
        Arr<const Geometry*> solids;
        // A type without a GRep gives an empty list, which equals that of a family with no solids.
        if (type->getGRep())
            parseForGeometry(type->getGRep(), GFilterTestData(ViewType::ThreeD, &viewer, nullptr, false, 3), &solids);
        Volumes volumes;
        for (const Geometry* solid : solids)
            volumes.push_back(solid->computeVolume());
        return inOrder(volumes);
    }
};

TEST_P(RandomTypesTest, EachTypeMatchesItsFamilysGeometry) {
    const auto types = load();
    const auto check = [&] {
        const FamilyTypeTable& rows = *family->getFamilyTypeTable();
        for (int i = 0; i < rows.size(); ++i) {
            change(&familyDoc, [&] { EXPECT_EQ(family->setCurrentType(i), Err_Success); });
            EXPECT_EQ(ofFamily(), ofType(types.at(rows[i].m_name.c_str()))) << rows[i].m_name;
        }
    };
    check();
    FamilySymbol* type = types.at("B");
    const Volumes before = ofType(type);
    const int numSteps = project.getTransactions().getNumUndoSteps();
    for (int edit = 0; edit < 2; ++edit) {
        const ElementId param = any(params);
        const double length = 1 + 0.5 * roll(6);
        // check() leaves the family on its last row, so the row that stands for B has to be made
        // current before its value is set.
        change(&familyDoc, [&] { EXPECT_EQ(family->setCurrentType(1), Err_Success); });
        // An edit may be refused. The loaded type must then return the same error as the family,
        // and check() still has to hold.
        const Err inFamily = change(&familyDoc, [&] { family->setValue(param, ParamStorage(length)); });
        EXPECT_EQ(setLength(type, getParamDef(&familyDoc, param)->getName(), length), inFamily);
        check();
    }
    // The loop goes by the step count noted before the edits, so it doesn't matter how many steps
    // an edit adds. ASSERT leaves the test if an undo fails; otherwise the loop might not end.
    while (project.getTransactions().getNumUndoSteps() > numSteps)
        ASSERT_TRUE(project.getTransactions().undo());
    // The undo ran in the project while the family keeps its edits, so the comparison is with the
    // volumes noted earlier.
    EXPECT_EQ(ofType(type), before);
}
// Range excludes its end, so the seeds are 1 and 2.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomTypesTest, testing::Range(1, 3));

}  // namespace
