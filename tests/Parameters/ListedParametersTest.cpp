// Every parameter that the palette shows for a component has a definition and can be read.
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

namespace {

using ListedParametersTest = FurnishedProject;

// Each kind of component goes through the same three checks: its listed parameters have
// definitions, reading them doesn't end with "not found", and those that claim to be modifiable
// accept their own value. The rest of the test covers parameters that a component must not offer,
// or must.
TEST_F(ListedParametersTest, EveryListedParameterHasAValue) {
    const VWall* wall = nullptr;
    const Level* upper = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3));
        upper = addLevel(3);
    });
    FamilySymbol *beams = BeamFamily().load(&doc), *columns = ColumnFamily().load(&doc);
    FamilyInstance *beam = nullptr, *column = nullptr;
    // The beam lies at the height of the upper level, and the column stands between the floor and
    // that level. The check of the column's elevation below depends on its having both.
    change([&] {
        beam = draw(
            FamilyInstance::create(&doc, new GLine(XYZ(0, 5, 3), XYZ(8, 5, 3)), beams->getId(), StructuralType::Beam));
        column = ColumnFamily::place(this, columns, {0, 5, 0}, floor, upper);
    });
    // The desk has to stay in the first row, because the later checks refer to it by its index.
    const struct {
        const char* what;
        FamilyInstance* instance;
    } rows[] = {
        {"desk", place(addFamily("Desk", OST_Furniture,
                                 [&](Family*) {
                                     addBlock({0, 0, 0}, {1, 1, 1});
                                 }),
                       {2, 2, 0})},
        {"door", placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {3, 0, 0}, wall)},
        {"beam", beam},
        {"column", column},
    };
    for (const auto& [what, instance] : rows) {
        Arr<ElementId> listed;
        ASSERT_EQ(instance->publicListParams(&listed), Err_Success);
        instance->listAllParams(&listed);
        for (const ElementId id : listed) {
            const ParamDef* definition = getParamDef(&doc, id);
            EXPECT_TRUE(definition) << what << ' ' << id.getInt();
            // Only "not found" counts as a failure. A parameter may have another reason for giving
            // no value.
            const Err err = getErrFromParameterValue(instance->getParameterValue(id));
            EXPECT_TRUE(err != Err_NotFound)
                << what << ' ' << id.getInt() << ' ' << (definition ? definition->getName().c_str() : "");
            ParamStorage value;
            // The value is written back as it was read, so nothing about the component should
            // change. A setter that doesn't know the parameter is still found out, since it
            // returns "not found" for something that was said to be modifiable. Parameters without
            // a readable value are skipped because there is nothing to write.
            if (instance->isParameterModifiable(id) && getParamValue(instance, id, &value) == Err_Success)
                change([&] {
                    EXPECT_NE(setParamValue(instance, id, value), Err_NotFound)
                        << what << " says that it can be changed: " << definition->getName().c_str();
                });
        }
    }
    // These parameters belong to other kinds of elements, or can't be edited on this one. The
    // desk, for example, must not offer the column's slant.
    const struct {
        const char* what;
        const FamilyInstance* instance;
        std::initializer_list<ElementId> others;
    } strangers[] = {
        {"desk",
         rows[0].instance,
         {SLANTED_COLUMN_TYPE_PARAM, BEAM_V_JUSTIFICATION_OTHER_VALUE, INSTANCE_STRUCT_USAGE_PARAM,
          GEOM_VISIBILITY_PARAM, WALL_ATTR_ROOM_BOUNDING}},
        {"beam", beam, {SLANTED_COLUMN_TYPE_PARAM, STRUCTURAL_FRAME_CUT_LENGTH}},
    };
    for (const auto& [what, instance, others] : strangers)
        for (const ElementId id : others)
            EXPECT_FALSE(instance->isParameterModifiable(id)) << what << ' ' << id.getInt();
    const DoubleParameterValue higher(1);
    change([&] {
        // Any result but success will do, as long as the offset from a single level isn't
        // accepted.
        EXPECT_NE(column->setParameterValue(INSTANCE_ELEVATION_PARAM, &higher), Err_Success) << "it has two levels";
    });
    Arr<ElementId> ofBeam;
    beam->publicListParams(&ofBeam);
    // The list has to name these for a beam, whether or not they can be changed.
    for (const ElementId id : {INSTANCE_REFERENCE_LEVEL_PARAM, INSTANCE_STRUCT_USAGE_PARAM, INSTANCE_LENGTH_PARAM,
                               STRUCTURAL_FRAME_CUT_LENGTH, STRUCTURAL_BEAM_START_SUPPORT, STRUCTURAL_BEAM_END_SUPPORT})
        EXPECT_TRUE(ofBeam.contains(id)) << id.getInt();
    // The desk is a cube with edges of 1. Its faces have an area of 6 in total, of which the
    // parameter gives 3, and its volume is 1.
    EXPECT_NEAR(rows[0].instance->getParameterValue(HOST_AREA_COMPUTED)->asDouble(), 3, 1e-9) << "half of the cube's";
    EXPECT_NEAR(rows[0].instance->getParameterValue(HOST_VOLUME_COMPUTED)->asDouble(), 1, 1e-9);
}

}  // namespace
