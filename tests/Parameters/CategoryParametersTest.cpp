// Parameters that components have because of their category are listed, can be changed and are saved, whatever their
// family contains.
#include "Formex/CurveTools.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Zonara/RoomElem.h"
#include "tests/Graphics/FamilyProject.h"

#include <string>

namespace {

struct CategoryParametersTest : FamilyProject {
    // Numbers the names, "Thing 1", "Thing 2" and so on, so that a test can place several families
    // in one project without a name clash.
    int numFamilies = 0;

    // The family gets nothing but a unit block and the place is fixed, so the category is what
    // differs between the components.
    FamilyInstance* placeOf(ElementId category) {
        const std::string name = "Thing " + std::to_string(++numFamilies);
        return place(addFamily(name.c_str(), category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); }), {5, 0, 0});
    }
    static bool lists(const FamilyInstance* component, ElementId param) {
        Arr<ElementId> ids;
        EXPECT_EQ(component->publicListParams(&ids), Err_Success);
        return ids.contains(param);
    }
};

TEST_F(CategoryParametersTest, SystemComponentsKeepTheirCategoryParameters) {
    const struct {
        ElementId category, param;
        // ParamStorage lets one table hold whole numbers, element ids and real numbers, and lets
        // them be compared later with one ==.
        ParamStorage value;
    } rows[] = {
        {OST_DuctFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_DuctAccessory, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_PipeFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_PipeAccessory, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_CableTrayFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_CableTrayFitting, HYL_CABLETRAYCONDUIT_BENDORFITTING, 1},
        {OST_ConduitFitting, HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, 1},
        {OST_ConduitFitting, HYL_CABLETRAYCONDUIT_BENDORFITTING, 1},
        {OST_ElectricalEquipment, HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM, floor->getId()},
        {OST_ElectricalEquipment, HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS, floor->getId()},
        {OST_ElectricalEquipment, HYL_ELEC_MAX_POLE_BREAKERS, 42},
        {OST_LightingFixtures, LIGHT_UTILIZATION_COEFFICIENT, 0.7},
    };
    std::vector<ElementId> placed;
    for (const auto& [category, param, value] : rows) {
        // The size before the push is the index of the current row, and it stays the index of this
        // component in placed.
        const int row = static_cast<int>(placed.size());
        FamilyInstance* component = placeOf(category);
        // Ids are kept, not pointers, because the reopened document has elements of its own that
        // must be looked up again.
        placed.push_back(component->getId());
        EXPECT_TRUE(lists(component, param)) << row;
        EXPECT_TRUE(component->isParameterModifiable(param)) << row;
        change([&] { EXPECT_EQ(setParamValue(component, param, value), Err_Success) << row; });
    }
    // Reading from the reopened document shows that the values were saved and not just held in
    // memory.
    const Owner<ADocument> opened = reopen();
    for (size_t row = 0; row < placed.size(); ++row) {
        ParamStorage value;
        EXPECT_EQ(getParamValue(opened->getElement(placed[row]), rows[row].param, &value), Err_Success) << row;
        EXPECT_TRUE(value == rows[row].value) << row;
    }
}

TEST_F(CategoryParametersTest, CategoryInstanceParametersAreNotOnTypes) {
    const FamilyInstance* door = placeOf(OST_Doors);
    EXPECT_TRUE(lists(door, DOOR_NUMBER));
    EXPECT_TRUE(lists(placeOf(OST_CurtainWallMullions), CURVE_ELEM_LENGTH));
    EXPECT_FALSE(lists(placeOf(OST_Furniture), DOOR_NUMBER));
    const FamilySymbol* type = door->getComputedSymbol();
    // The parameter belongs to the instance, so neither the type nor its family may list it.
    for (const Element* element :
         {static_cast<const Element*>(type), static_cast<const Element*>(type->getSymbolFamily())}) {
        Arr<ElementId> ids;
        element->publicListParams(&ids);
        EXPECT_FALSE(ids.contains(DOOR_NUMBER));
    }
}

// The value is computed until the user sets one, and only for lamps with photometric data.
TEST_F(CategoryParametersTest, LampUtilisationIsComputedFromItsRoom) {
    FamilyInstance* lamp = place(addFamily("Lamp", OST_LightingFixtures,
                                           [&](Family* family) {
                                               family->addUserParam(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE, AString("IESNA"));
                                               addBlock({0, 0, 0}, {1, 1, 0.2});
                                           }),
                                 {4, 4, 9});
    const auto read = [&] {
        ParamStorage value;
        // -1 stands for a failed read; the coefficients expected here are positive, so the two
        // cannot be confused.
        return getParamValue(lamp, LIGHT_UTILIZATION_COEFFICIENT, &value) == Err_Success ? value.getDbl() : -1;
    };
    EXPECT_EQ(read(), -1) << "no room";
    // The room's outline runs from 0 to 9 in x and y, so the lamp at (4, 4, 9) is inside it in
    // plan.
    change([&] { RoomElem::create(&doc, makePolygon({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}}), 10); });
    const double high = read();
    EXPECT_TRUE(high > 0.3 && high < 1) << high;
    // Lowers the lamp from z = 9 to z = 6; the coefficient must be computed again and not kept
    // from the first read.
    change([&] { move(lamp, {0, 0, -3}); });
    EXPECT_GT(read(), high);
    // The computed flag is cleared before the value is entered, and the read then gives exactly
    // 0.7 although the lamp is still in the room.
    change([&] {
        EXPECT_EQ(setParamValue(lamp, LIGHT_UTILIZATION_COEFFICIENT_COMPUTED, 0), Err_Success);
        EXPECT_EQ(setParamValue(lamp, LIGHT_UTILIZATION_COEFFICIENT, 0.7), Err_Success);
    });
    EXPECT_EQ(read(), 0.7);
}

TEST_F(CategoryParametersTest, FootingReportsItsSizeAndElevation) {
    const FamilyInstance* footing = place(addFamily("Footing", OST_StructuralFoundation,
                                                    [&](Family*) {
                                                        // The block measures 2 by 4 in plan: the length is
                                                        // the longer side, 2 - (-2) = 4 along y, and the
                                                        // width is 1 - (-1) = 2 along x. With the instance
                                                        // at z = 0, the top is at -0.5 and the bottom at
                                                        // -1.5.
                                                        addBlock({-1, -2, -1.5}, {1, 2, -0.5});
                                                    }),
                                          {5, 5, 0});
    for (const auto& [param, value] :
         {std::pair{CONTINUOUS_FOOTING_LENGTH, 4.0}, std::pair{CONTINUOUS_FOOTING_WIDTH, 2.0},
          std::pair{STRUCTURAL_ELEVATION_AT_TOP_SURVEY, -0.5},
          std::pair{STRUCTURAL_ELEVATION_AT_BOTTOM_SURVEY, -1.5}}) {
        ParamStorage read;
        EXPECT_EQ(getParamValue(footing, param, &read), Err_Success) << param.getInt();
        EXPECT_NEAR(read.getDbl(), value, 1e-6) << param.getInt();
        // These values follow from the geometry, so they cannot be overwritten.
        EXPECT_FALSE(footing->isParameterModifiable(param)) << param.getInt();
    }
}

}  // namespace
