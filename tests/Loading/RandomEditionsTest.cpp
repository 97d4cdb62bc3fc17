// Edits a family at random, as its author would, and loads each version into a project. After every step, the sizes of
// the family and all components are checked against plain arithmetic. More seeds find more.
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"

#include <random>

namespace {

// Keeps a simple model beside a real family: a width and depth for each type, the current type,
// and whether a formula drives the width. Every edit changes the desk and this model alike. After
// each step follow() applies the formula to the model and expectFamily() compares it with the
// desk's solid. loadEdition() takes the desk into the project and compares all components placed
// so far.
struct RandomEditionsTest : Shop, testing::WithParamInterface<int> {
    struct Size {
        double width, depth;
    };
    struct Placed {
        FamilyInstance* component;
        std::string type;
        double height;
    };
    Desk desk;
    // Must match the size of a new desk, because the constructor adds the first type without
    // giving it any values.
    std::vector<Size> types{{2, 1}};  // in the order of the family's type table
    int current = 0;
    bool isTwiceAsWide = false;  // by a formula
    std::vector<Placed> placed;
    // The seed is the test's parameter, so a failing run can be repeated with the same steps.
    std::mt19937 dice{static_cast<unsigned>(GetParam())};
    std::string steps;

    RandomEditionsTest() {
        setFamilyReloadAnswer({true, true, std::nullopt});  // types take the values of the new version
        desk.addType("Type 0");
    }
    int roll(int sides) { return static_cast<int>(dice() % sides); }
    // Gives 1 to 4.75 in steps of 0.25, as roll(16) ends at 15. Such values are exact in binary.
    double rollLength() { return 1 + 0.25 * roll(16); }
    static std::string nameOf(int type) { return "Type " + std::to_string(type); }

    // The formula holds for every type and not just the current one. With a depth of 1.5 the width
    // becomes 3. When the formula is removed, the last widths simply stay.
    void follow() {
        for (Size& size : types)
            if (isTwiceAsWide)
                size.width = 2 * size.depth;
    }
    // Looks for a plane square to the axis and more than 0.5 along it. Lengths start at 1 and only
    // grow by dragging, so the edge is always beyond that limit.
    RefPlane* findEdge(int axis) {  // the one that doesn't stay at the origin
        for (const ElementId id : desk.doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = desk.doc.getElementAs<RefPlane>(id);
                vecsAreParallel(plane->getNrmVec(), vecGetBasis(axis)) && plane->getOrigin()[axis] > 0.5)
                return plane;
        return nullptr;
    }

    // ---- Author's edits
    void giveValue() {
        // The width can't be given a value while a formula drives it, so the depth is chosen then.
        const bool isWidth = !isTwiceAsWide && roll(2);
        const double value = rollLength();
        desk.change([&] { EXPECT_EQ(desk.family->setValue(isWidth ? desk.width : desk.depth, value), Err_Success); });
        (isWidth ? types[current].width : types[current].depth) = value;
    }
    void drag() {
        const int axis = roll(2);
        const double way = 0.25 * (1 + roll(3));
        RefPlane* edge = findEdge(axis);
        ASSERT_TRUE(edge);
        // Moves the edge outwards by 0.25, 0.5 or 0.75. The value of the current type must follow
        // the geometry.
        desk.change([&] { Drawing::move(edge, way * vecGetBasis(axis)); });
        (axis ? types[current].depth : types[current].width) += way;  // a formula reverts it
    }
    void toggleFormula() {
        isTwiceAsWide = !isTwiceAsWide;
        desk.change(
            [&] { EXPECT_EQ(desk.family->setFormula(desk.width, isTwiceAsWide ? "Depth * 2" : ""), Err_Success); });
    }
    void chooseType() {
        current = roll(int(types.size()));
        desk.change([&] { EXPECT_EQ(desk.family->setCurrentType(current), Err_Success); });
    }
    void addType() {
        // Stops at five types. Types are never removed, so the count always gives an unused number
        // for the next name.
        if (types.size() > 4)
            return;
        const double depth = rollLength();
        desk.addType(nameOf(int(types.size())).c_str(), {{desk.depth, depth}});
        // A new type starts with the width of the current one, and only its depth is given. If a
        // formula applies, follow() corrects the width afterwards.
        types.push_back({types[current].width, depth});
        current = desk.family->getFamilyTypeTable()->getIndex();
    }
    void rename() {
        const ElementId id = roll(2) ? desk.width : desk.height;
        desk.change([&] {
            // The text of the steps grows before every edit, so its length gives a name that was
            // not used before. Edits go by id and are not affected.
            EXPECT_EQ(desk.family->renameParam(id, AString::format("Name %d", int(steps.size()))), Err_Success);
        });
    }

    // ---- Edits in the project
    void loadEdition() {
        ASSERT_EQ(load(desk, "Desk"), Err_Success) << takeMessages();
        const std::string type = nameOf(roll(int(types.size())));
        placed.push_back({place(("Desk:" + type).c_str(), XYZ(0, 10.0 * placed.size(), 0)), type, 3});
        // Picked after the new component is added, because adding may move the list's contents and
        // leave an older reference dangling.
        Placed& any = placed[roll(int(placed.size()))];
        any.height = rollLength();
        // The parameter may have been renamed since the last edition, so its present name is read
        // from the family.
        const AString name = getParamDef(&desk.doc, desk.height)->getName();
        EXPECT_EQ(set(any.component, name.c_str(), any.height), Err_Success);
        for (const Placed& each : placed) {
            // The number follows the five characters of "Type ", so "Type 3" leads to the fourth
            // entry of the list.
            const Size& size = types[std::stoi(each.type.substr(5))];
            const XYZ now = sizeOf(each.component);
            EXPECT_LT(vecDist(now, {size.width, size.depth, each.height}), 1e-6)
                << each.type << " is " << now.x << " x " << now.y << " x " << now.z;
        }
    }
    void expectFamily() {
        for (const ElementId id : desk.doc.getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass())) {
            Outline box;
            ASSERT_TRUE(desk.doc.getElement(id)->getBBox(&box));
            const XYZ now = box.getSize();
            EXPECT_NEAR(now.x, types[current].width, 1e-6);
            EXPECT_NEAR(now.y, types[current].depth, 1e-6);
        }
    }
};

}  // namespace

TEST_P(RandomEditionsTest, ComponentSizesMatchTheirFamily) {
    // Loading is listed twice, so it is chosen in two of eight cases. Several edits can still pile
    // up between two loads.
    const std::pair<const char*, void (RandomEditionsTest::*)()> edits[] = {
        {"value", &RandomEditionsTest::giveValue},       {"drag", &RandomEditionsTest::drag},
        {"formula", &RandomEditionsTest::toggleFormula}, {"choose", &RandomEditionsTest::chooseType},
        {"type", &RandomEditionsTest::addType},          {"rename", &RandomEditionsTest::rename},
        {"edition", &RandomEditionsTest::loadEdition},   {"edition", &RandomEditionsTest::loadEdition},
    };
    // Ends at the first failure. Later steps would only repeat it, and the trace then shows
    // exactly the steps that led there.
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
        const auto& [name, work] = edits[roll(std::size(edits))];
        steps.append(" ").append(name);
        SCOPED_TRACE(steps);
        (this->*work)();
        follow();
        expectFamily();
    }
    expectSound("in the end");
}
// The end of the range is excluded, so the seeds are 0, 1 and 2.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomEditionsTest, testing::Range(0, 3));
