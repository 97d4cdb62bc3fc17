// A family type as an element of a document.
#include "Annora/TextNoteData.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Formex/Face.h"
#include "Formex/GeomGenerator.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "Parameters/FamilyParamUtil.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyThermalProperties.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Types/PartTypeFamily.h"
#include "Types/StructuralSection.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

// Checks a family type as an element of a document: its state, reference faces, parameters,
// slaves, thermal and structural data, and the conversion of old stored types. PlateSection is a
// small structural section with a fixed shape and size that the column test stores in a type. The
// TypeTest fixture creates a type with makeType, changes it inside change, and reads it back
// through short helpers. The tests at the end do without the fixture: two read stored text and
// upgrade it, and one works on an index of references alone.
class PlateSection : public StructuralSection {
    A_CLASS(PlateSection)
public:
    explicit PlateSection(const StructuralSectionAnalysisParams* params = nullptr) : StructuralSection(params) {}
    // Uses the copy constructor, so the name key and the analysis values of the base class go
    // along with the copy.
    Owner<StructuralSection> copyImpl_() const override { return Owner<StructuralSection>(new PlateSection(*this)); }
    StructuralSectionShape::Enum getStructuralSectionShape_() const override { return StructuralSectionShape::Other; }
    StructuralSectionGeneralShape::Enum getStructuralSectionGeneralShape_() const override {
        return StructuralSectionGeneralShape::Rectangular;
    }
    // The column test reads the 2 back from the stored section, which shows that it is still a
    // PlateSection after being copied.
    UV getBoundarySize_() const override { return UV(2, 0.1); }
};
A_CLASS_DEF(PlateSection, StructuralSection, A_CREATE)
A_FIELDS(PlateSection, 1)

namespace {

// The helpers below all work on the current type, so makeType has to be called before any of them.
struct TypeTest : testing::Test, FamilyWorld {
    FamilySymbol* type = nullptr;

    // The category is set before the type is created, because a type gets some of its content by
    // category, such as the part data of pipe fittings. Another call leaves the earlier type in
    // place and moves the pointer on.
    FamilySymbol* makeType(ElementId category) {
        change([&] {
            family->setFamilyCategoryId(category);
            type = add(family->createSymbol());
            type->setName("Small");
        });
        return type;
    }
    // Adds the parameter with its value and then marks it as an instance or type parameter. If
    // adding fails, the assertion leaves the inner function, so the mark is not set.
    void addParam(ElementId id, const ParamStorage& value, bool isInstance = false) {
        change([&] {
            ASSERT_EQ(type->getParamsForWrite()->addParam(&doc, id, value), Err_Success);
            type->getParamsForWrite()->setInstanceParam(id, isInstance);
        });
    }
    // Starts with a failure, so the result cannot pass for a success if the work is not run.
    Err write(ElementId id, const ParameterValue& value) {
        Err err = Err_Failure;
        change([&] { err = type->setParameterValue(id, &value); });
        return err;
    }
    // Returns -1 if there is no value or it is not a double, so tests should not use -1 as a real
    // value.
    double number(ElementId id) const {
        const Owner<ParameterValue> value = type->getParameterValue(id);
        return value && value->isDouble() ? value->asDouble() : -1.0;
    }
    // The substitute text tells a missing value from an empty one, which the photometric test
    // expects as "".
    AString text(ElementId id) const {
        const Owner<ParameterValue> value = type->getParameterValue(id);
        return value && value->isString() ? value->asString() : AString("no text");
    }
    Err reason(ElementId id) const {
        return getErrFromParameterValue(type->getParameterValue(id).get());
    }  // the reason why there is no value
};

TEST_F(TypeTest, NewTypeIsAnActiveMaster) {
    makeType(OST_Furniture);
    EXPECT_TRUE(type->isActive());
    EXPECT_EQ(type->getNumRefFaces(), 9);
    // The indices run from 0 to 8. The first one past the end gives null instead of an error.
    EXPECT_EQ(type->getRefFace(9), nullptr);
    EXPECT_EQ(type->getSymbolFamily(), family);
    EXPECT_EQ(type->getMasterSymbol(), type);
    EXPECT_FALSE(type->isASlave());
    EXPECT_EQ(type->getCategoryId(), ElementId(OST_Furniture));
    EXPECT_EQ(type->getFamilyName(), "Door");
    // Family and type are joined by a colon and a space. The family is named "Door" in this
    // fixture, whatever its category.
    EXPECT_EQ(text(SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM), "Door: Small");

    // Being active is part of the document's state, so a single undo brings it back.
    change([&] { type->setActive(false, &doc); });
    EXPECT_FALSE(type->isActive());
    ASSERT_TRUE(undo());
    EXPECT_TRUE(type->isActive());
}

// Dimensions to instances refer to the bounding box of their type.
TEST_F(TypeTest, ReferenceFacesSpanTheTypesBoundingBox) {
    makeType(OST_Furniture);
    LocalGeomGenerator generator;
    change([&] {
        type->getOutlineForWrite() = Outline({0, 0, 0}, {4, 2, 6});
        // Creates the faces twice, since a type's geometry can be made again at any time. There
        // must still be nine, with the ids 0 to 8.
        for (int run = 0; run < 2; ++run) {
            type->createRefFaces(&generator);
            type->getGeomTableForWrite().takeId(generator.getGeomTable().getMaxId(), 0);
        }
    });
    // The id of each face equals its index, and looking up that id must give the very same face. A
    // dimension that stores the id relies on both.
    for (int i = 0; i < 9; ++i) {
        EXPECT_EQ(type->getRefFaceId(i), i);
        EXPECT_EQ(type->getGeometryFromId(i), type->getRefFace(i));
        EXPECT_FALSE(type->isRefFaceVisible(i));
    }
    XYZ point, normal;
    // Face 7 lies in the middle of the box at half height. The centre of 4 by 2 by 6 is (2, 1, 3),
    // and the normal points up.
    ASSERT_EQ(type->getRefFace(7)->evaluateAtCenterOfEnvelope(&point, &normal), Err_Success);
    EXPECT_EQ(point, XYZ(2, 1, 3));
    EXPECT_EQ(normal, XYZ(0, 0, 1));
}

TEST_F(TypeTest, TypeValuesSurviveUndoAndSaving) {
    makeType(OST_Furniture);
    // The parameter is added in a change of its own, so the undo below returns to 2.0 and not to a
    // type without the parameter.
    addParam(FURNITURE_WIDTH, 2.0);
    EXPECT_EQ(write(FURNITURE_WIDTH, DoubleParameterValue(3.5)), Err_Success);
    EXPECT_DOUBLE_EQ(number(FURNITURE_WIDTH), 3.5);
    ASSERT_TRUE(undo());
    EXPECT_DOUBLE_EQ(number(FURNITURE_WIDTH), 2.0);
    // Brings back 3.5 before saving, so the file must contain the later value.
    ASSERT_TRUE(redo());

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    // From here the helpers read the type in the opened document. The result of opening has to
    // stay alive as long as the pointer is used.
    type = opened.document->getElementAs<FamilySymbol>(type->getId());
    ASSERT_TRUE(type);
    EXPECT_DOUBLE_EQ(number(FURNITURE_WIDTH), 3.5);
    EXPECT_EQ(type->getNumRefFaces(), 9);
}

TEST_F(TypeTest, LengthsBeyondTheDrawingLimitAreRefused) {
    makeType(OST_Furniture);
    addParam(FURNITURE_WIDTH, 2.0);
    // The limit itself is still allowed: 30001 is refused and leaves 2.0 in place, while 30000 is
    // accepted.
    EXPECT_EQ(write(FURNITURE_WIDTH, DoubleParameterValue(30001)), Err_InvalidInput);
    EXPECT_DOUBLE_EQ(number(FURNITURE_WIDTH), 2.0);
    EXPECT_EQ(write(FURNITURE_WIDTH, DoubleParameterValue(30000)), Err_Success);
}

TEST_F(TypeTest, OldTypeValuesMoveIntoTheParameterSet) {
    makeType(OST_Furniture);
    addParam(FURNITURE_WIDTH, 1.0);
    addParam(UNIFORMAT_CODE, "E20");
    change([&] {
        FamilyParams* params = type->getParamsForWrite();
        // There is no old value to move yet, so the call answers false and the set keeps its 1.0.
        EXPECT_FALSE(moveParamToFamilyParams(type, params, FURNITURE_WIDTH));
        // Fills the old storage in three ways: a value whose parameter is in the set, one whose
        // parameter is not, and an empty text.
        type->addParamDouble(FURNITURE_WIDTH, 2.0);
        type->addParamDouble(FURNITURE_HEIGHT, 3.0);
        type->addParamAString(UNIFORMAT_CODE, "");
        EXPECT_TRUE(moveParamToFamilyParams(type, params, FURNITURE_WIDTH));
        // An empty old text is not moved, although the set has the parameter.
        EXPECT_FALSE(moveParamToFamilyParams(type, params, UNIFORMAT_CODE));
        EXPECT_FALSE(moveParamToFamilyParams(type, params, FURNITURE_HEIGHT)) << "the set has no such parameter";
    });
    // Comes from the height, which the parameter set does not have.
    EXPECT_TRUE(claimReport("Failed to set FamilyParams"));
    EXPECT_EQ(2.0, number(FURNITURE_WIDTH));
    // A moved value leaves the old storage, so it is not kept twice. The height could not be moved
    // and stays there, so it is not lost.
    EXPECT_FALSE(type->getParameterStorage(FURNITURE_WIDTH, nullptr));
    EXPECT_TRUE(type->getParameterStorage(FURNITURE_HEIGHT, nullptr));
}

TEST_F(TypeTest, AssigningParametersKeepsInstanceDefaults) {
    makeType(OST_Furniture);
    addParam(FURNITURE_WIDTH, 2.0);
    addParam(FURNITURE_HEIGHT, 5.0, true);
    // Works on a copy, so the type keeps its values until the copy is assigned.
    FamilyParams other = type->getParams();
    other.setParam(FURNITURE_WIDTH, 7.0);
    other.setParam(FURNITURE_HEIGHT, 8.0);
    // Reads the set directly, because getParameterValue gives no value for an instance parameter,
    // as the check for Err_NoValue shows.
    const auto startValue = [&] {  // the initial value of new instances
        ParamStorage value;
        type->getParams().getParam(&doc, FURNITURE_HEIGHT, &value);
        return value.getDbl();
    };
    // With false, the width goes from 2 to 7, while the height keeps its 5, being an instance
    // parameter. The second call passes true, and the height becomes 8 as well.
    change([&] { type->assignParams(other, false); });
    EXPECT_DOUBLE_EQ(number(FURNITURE_WIDTH), 7.0);
    EXPECT_DOUBLE_EQ(startValue(), 5.0);
    EXPECT_EQ(reason(FURNITURE_HEIGHT), Err_NoValue);
    change([&] { type->assignParams(other, true); });
    EXPECT_DOUBLE_EQ(startValue(), 8.0);
}

TEST_F(TypeTest, SlavesFollowTheirMastersValuesAndName) {
    makeType(OST_Furniture);
    addParam(FURNITURE_WIDTH, 2.0);
    FamilySymbol* slave = nullptr;
    change([&] { slave = add(new FamilySymbol(family, type->getId(), false, false)); });
    ASSERT_TRUE(slave->isASlave());
    // The values are passed on to the slaves after the master has its new one. In the other order
    // they would still get 2.0.
    change([&] {
        type->setName("Large");
        const DoubleParameterValue value(4.0);
        type->setParameterValue(FURNITURE_WIDTH, &value);
        type->updateSlavesParams();
    });
    AString name;
    EXPECT_EQ(slave->getName(&name), "Large");
    ParamStorage width;
    EXPECT_EQ(slave->getParams().getParam(&doc, FURNITURE_WIDTH, &width), Err_Success);
    EXPECT_DOUBLE_EQ(width.getDbl(), 4.0);
    EXPECT_EQ(slave->getMasterSymbol(), type);
    const DoubleParameterValue cost(250);
    // Setting a value on the slave must reach the master too, so both give 250 afterwards.
    change([&] { EXPECT_EQ(slave->setParameterValue(ALL_MODEL_COST, &cost), Err_Success); });
    for (const FamilySymbol* each : {type, slave})
        EXPECT_DOUBLE_EQ(each->getParameterValue(ALL_MODEL_COST)->asDouble(), 250) << "also what the family lacks";
    // A slave takes its name from its master, so renaming it by itself is refused.
    change([&] { EXPECT_EQ(NamingHelper::createHelper(slave)->setName(&doc, "Small"), Err_NotApplicable); });
}

TEST_F(TypeTest, ThermalValuesApplyOnceAConstructionIsSelected) {
    makeType(OST_Windows);
    Arr<ElementId> ids;
    ASSERT_EQ(type->listParams(&ids), Err_Success);
    // The comparison below takes the last five entries, so the list must have at least that many.
    ASSERT_GE(ids.size(), 5);
    // The thermal parameters stand at the end of the list, in exactly this order.
    EXPECT_EQ(Arr<ElementId>(ids.end() - 5, ids.end()),
              (Arr<ElementId>{ANALYTIC_CONSTRUCTION_LOOKUP_TABLE, ANALYTICAL_HEAT_TRANSFER_COEFFICIENT,
                              ANALYTICAL_THERMAL_RESISTANCE, ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT,
                              ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE}));
    EXPECT_FALSE(type->getThermalProperties());
    // Until a construction is selected, the type has no thermal data, and reading one of its
    // values gives Err_NotFound rather than 0.
    EXPECT_EQ(reason(ANALYTICAL_THERMAL_RESISTANCE), Err_NotFound);

    FamilyThermalProperties glass;
    glass.setAnalyticConstructionName("Double glazing");
    glass.setAnalyticConstructionTypeId("G2");
    glass.setHeatTransferCoefficient(2.0);
    glass.setSolarHeatGainCoefficient(0.7);
    EXPECT_EQ(change([&] { type->setThermalProperties(&glass); }), Err_Success);
    const Owner<FamilyThermalProperties> read = type->getThermalProperties();
    ASSERT_TRUE(read);
    EXPECT_EQ(read->getAnalyticConstructionName(), "Double glazing");
    EXPECT_EQ(read->getAnalyticConstructionTypeId(), "G2");
    EXPECT_DOUBLE_EQ(read->getSolarHeatGainCoefficient(), 0.7);
    // The resistance was not set. It is the reciprocal of the heat transfer coefficient: 1 / 2.0 =
    // 0.5.
    EXPECT_DOUBLE_EQ(number(ANALYTICAL_THERMAL_RESISTANCE), 0.5);
    AString text;
    EXPECT_TRUE(getParamDef(&doc, ANALYTICAL_THERMAL_RESISTANCE)->formatString(&doc, ParamStorage(0.5), &text));
    // The resistance must not be shown as a length.
    EXPECT_FALSE(text.contains("mm")) << text.c_str();

    // Properties without the name of a construction are refused.
    const FamilyThermalProperties unnamed;
    EXPECT_THROW(type->setThermalProperties(&unnamed), ArgumentException);
    EXPECT_THROW(type->setThermalProperties(&glass), InvalidOperationException) << "outside of a transaction";

    // Null removes the thermal data, and the type is again without a construction.
    change([&] { type->setThermalProperties(nullptr); });
    EXPECT_FALSE(type->getThermalProperties());

    makeType(OST_GenericModel);
    EXPECT_THROW(type->setThermalProperties(&glass), InvalidOperationException);
}

TEST_F(TypeTest, ColumnTypeStoresItsStructuralSection) {
    makeType(OST_StructuralColumns);
    // Fifteen different values, so two that are mixed up on the way into the type or back show up
    // in the loop below.
    const StructuralSectionAnalysisParams values(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
    PlateSection plate(&values);
    plate.setSectionNameKey("PL 20");
    EXPECT_THROW(type->setStructuralSection(&plate), InvalidOperationException) << "the family has no section shape";
    // The family gets its section shape first, because the type refuses a section as long as the
    // family has none.
    change([&] {
        family->setStructuralSectionShape(StructuralSectionShape::Other);
        type->setStructuralSection(&plate);
    });
    EXPECT_THROW(type->setStructuralSection(&plate), ApplicationException) << "outside a change";
    // This is a copy of its own. The plate's area is changed to 0.5 and then to 0 below, yet the
    // loop still reads 2 from this one.
    const Owner<StructuralSection> kept = type->getStructuralSection();
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->getSectionNameKey(), "PL 20");
    EXPECT_EQ(kept->getStructuralSectionGeneralShape(), StructuralSectionGeneralShape::Rectangular);
    EXPECT_DOUBLE_EQ(kept->getBoundarySize().u, 2);
    Owner<StructuralSectionAnalysisParams> light(new StructuralSectionAnalysisParams);
    light->setSectionArea(0.5);
    // The plate takes the values over and leaves the caller's pointer empty. Null removes them,
    // and the area is then 0.
    plate.acquireAnalysisParams(&light);
    EXPECT_FALSE(light);
    EXPECT_DOUBLE_EQ(plate.getSectionArea(), 0.5);
    plate.acquireAnalysisParams(nullptr);
    EXPECT_DOUBLE_EQ(plate.getSectionArea(), 0);
    // Follows the order of the constructor's arguments, so entry i must be i + 1.
    const double read[] = {kept->getPrincipalAxesAngle(),
                           kept->getSectionArea(),
                           kept->getPerimeter(),
                           kept->getNominalWeight(),
                           kept->getMomentOfInertiaStrongAxis(),
                           kept->getMomentOfInertiaWeakAxis(),
                           kept->getElasticModulusStrongAxis(),
                           kept->getElasticModulusWeakAxis(),
                           kept->getPlasticModulusStrongAxis(),
                           kept->getPlasticModulusWeakAxis(),
                           kept->getTorsionalMomentOfInertia(),
                           kept->getTorsionalModulus(),
                           kept->getWarpingConstant(),
                           kept->getShearAreaStrongAxis(),
                           kept->getShearAreaWeakAxis()};
    for (int i = 0; i < 15; ++i)
        EXPECT_EQ(read[i], i + 1);
    // Shape and section were set in one change, so one undo removes both.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(type->getStructuralSection());
}

TEST_F(TypeTest, FittingLossMethodDeterminesTheEditableValue) {
    makeType(OST_PipeFitting);
    addParam(HYL_PIPE_TYPE_FITTING_LOSS_METHOD_PARAM, 0);
    addParam(HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM, 0.5);
    addParam(HYL_PIPE_TYPE_FITTING_LOSS_TABLE_PARAM, AString("Elbows"));
    // Method 1 opens the table for editing and method 2 the K factor. With 0 and 3 both stay
    // closed, and they are never open together.
    for (int method : {0, 1, 2, 3}) {
        write(HYL_PIPE_TYPE_FITTING_LOSS_METHOD_PARAM, IntegerParameterValue(method));
        EXPECT_EQ(type->isParameterModifiable(HYL_PIPE_TYPE_FITTING_LOSS_TABLE_PARAM), method == 1) << method;
        EXPECT_EQ(type->isParameterModifiable(HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM), method == 2) << method;
    }
}

TEST_F(TypeTest, PipePartParametersAreOrderedAndPartlyReadOnly) {
    makeType(OST_PipeFitting);
    // The type carries a cell with its part data, which must agree with the family's category and
    // part type.
    const auto* part = type->getCells().getUniqueCell<PartTypeBaseCell>();
    ASSERT_TRUE(part);
    EXPECT_EQ(part->getCategory(), OST_PipeFitting);
    EXPECT_EQ(part->getPartType(), family->partType());
    Arr<ElementId> params{ElementId(7), PIPING_GENDER_TYPE, HYL_PART_TYPE};
    // Doors have no order for these parameters, so the first entry stays where it is.
    PartTypeFamily::orderParameters(OST_Doors, &params);
    EXPECT_EQ(params[0], ElementId(7));
    // For pipe fittings the part type comes first, then the gender. An id without a place in the
    // order, here 7, goes behind them.
    DLLAccess_Tarnhold::getInstance()->orderParameters(OST_PipeFitting, &params);
    EXPECT_EQ(params, (Arr<ElementId>{HYL_PART_TYPE, PIPING_GENDER_TYPE, ElementId(7)}));
    EXPECT_THROW(PartTypeFamily::orderParameters(OST_PipeFitting, nullptr), ArgumentNullException);
    for (const ElementId id : {PIPING_CONNECTION_TYPE, PIPING_GENDER_TYPE})
        addParam(id, ParamStorage(AString("Flanged")));
    EXPECT_FALSE(type->isParameterModifiable(PIPING_GENDER_TYPE));
}

// The type stores the content and name of a photometric file, but never its path.
TEST_F(TypeTest, PhotometricFileIsStoredOrCleared) {
    makeType(OST_LightingFixtures);
    addParam(QRZ_LIGHT_PHOTOMETRIC_FILE, AString());
    // Old content that has to be replaced by the first write and must not come back after the
    // second.
    addParam(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE, AString("old"));
    const TempFile file;
    const std::filesystem::path path = std::filesystem::path(file.folder) / "TypeTest.ies";
    std::ofstream(path) << "IESNA91";
    // Writing a full path makes the type read the file. It keeps the file name in one parameter
    // and the content in the other.
    write(QRZ_LIGHT_PHOTOMETRIC_FILE, StringParameterValue(AString(path.string())));
    EXPECT_EQ(text(QRZ_LIGHT_PHOTOMETRIC_FILE), "TypeTest.ies");
    EXPECT_EQ(text(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE), "IESNA91");
    std::filesystem::remove(path);
    // The same path no longer leads to a file, so both parameters are emptied instead of keeping
    // the earlier content.
    write(QRZ_LIGHT_PHOTOMETRIC_FILE, StringParameterValue(AString(path.string())));
    EXPECT_EQ(text(QRZ_LIGHT_PHOTOMETRIC_FILE), "");
    EXPECT_EQ(text(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE), "");
}

TEST_F(TypeTest, TypeWithoutItsFamilyReturnsNoValues) {
    makeType(OST_Furniture);
    // No family has this id, so the type has lost its family and with it the way to its document.
    change([&] { type->setFamily(ElementId(4711)); });
    EXPECT_EQ(type->getSymbolFamily(), nullptr);
    EXPECT_EQ(type->getADocument(), nullptr);
    EXPECT_FALSE(type->getParameterValue(SYMBOL_FAMILY_NAME_PARAM));
    const DoubleParameterValue value(1.0);
    // Writing fails with an error code instead of an exception.
    EXPECT_EQ(type->setParameterValue(FURNITURE_WIDTH, &value), Err_Failure);
    // Two reports have the same text, and each has to be claimed by a call of its own.
    EXPECT_TRUE(claimReport("No family") && claimReport("No family"));
    // Questions that need the family still get an answer: -1 for the part type, and false for the
    // section.
    EXPECT_EQ(type->partType(), -1);
    EXPECT_FALSE(type->canHaveStructuralSection());
}

TEST(OldType, OldTypeDataIsConvertedAndRepaired) {
    ADocument doc;
    ObjectReader reader(&doc);
    const Owner<FamilySymbol> type = reader.read<FamilySymbol>(
        R"({"@class":"FamilySymbol","@v":12,"m_userParams":["","oak"],"m_cost":3.5,"m_typeId":"T1","m_surrogateId":-1,)"
        R"("m_pParams":null,"m_pMoveRestrictions":null,"m_refFaces":[],"m_controlIconTags":[1,2],"m_complexCutRefIds":[4]})");
    // Reading restores the stored members, and the upgrade then converts them to the present form.
    // The checks below need both steps.
    reader.upgrade();
    const auto valueOf = [&](ElementId id) {
        const Owner<ParameterValue> value = type->getParameterValue(id);
        return value ? value->asStorage() : ParamStorage();
    };
    // The ids of user parameters count downwards. "oak" is the second of the old texts, so it is
    // found one below the first id.
    EXPECT_EQ(valueOf(ElementId(SYMBOL_USER_PARAM_FIRST.getInt() - 1)), ParamStorage(AString("oak")));
    EXPECT_NE(valueOf(UNIFORMAT_CODE), ParamStorage(AString("oak")));
    EXPECT_EQ(valueOf(ALL_MODEL_COST), ParamStorage(3.5));
    EXPECT_EQ(valueOf(ALL_MODEL_TYPE_MARK), ParamStorage(AString("T1")));
    // Members stored as null are replaced: the type has an empty parameter set and its move
    // restrictions. The empty list of reference faces is filled up to nine, and the old cut is
    // dropped.
    EXPECT_EQ(type->getParams().getNumNamedParams(), 0);
    EXPECT_NE(&type->getMoveRestrictions(), nullptr);
    EXPECT_EQ(type->getNumRefFaces(), 9);
    EXPECT_EQ(type->getNumComplexCuts(), 0);
}

// Floor tags used to show the thickness with a different parameter.
TEST(OldType, OldFloorTagsUseTheCurrentThicknessParameter) {
    const kvo::Set<GUIDvalue> nothingDone;
    ObjectReader reader(nullptr, &nothingDone);
    const Owner<FamilySymbol> type = reader.read<FamilySymbol>(
        R"({"@class":"FamilySymbol","@v":27,"m_tagNoteData":[{"@class":"TagNoteData","@v":1,"m_formatting":)"
        R"([{"@v":1,"m_paramId":-1001902,"m_prefix":"t = "},{"@v":1,"m_paramId":17}]},null]})");
    // The stored list of tags also holds a null, which the upgrade has to pass over.
    reader.upgrade();
    const Arr<ParamFormatting>& shown = type->getTagNotes()[0]->getParamFormattingArr();
    ASSERT_EQ(shown.size(), 2);
    // Just the id of the thickness parameter is replaced. Its prefix stays, and so does the other
    // entry with id 17.
    EXPECT_EQ(shown[0].m_paramId, ElementId(-1001557));
    EXPECT_EQ(shown[0].m_prefix, "t = ");
    EXPECT_EQ(shown[1].m_paramId, ElementId(17));
}

TEST(ReferenceIndex, LowestReferenceIndexIsFoundByName) {
    FamilyReferenceIdxMgr index;
    index.setReference(7, FamilyInstanceReferenceType::Left, "Left");
    index.setReference(3, FamilyInstanceReferenceType::StrongReference, "Edge");
    index.setReference(5, FamilyInstanceReferenceType::StrongReference, "Edge");
    // Two references are named "Edge", at 3 and 5, and the lower index is returned. A name that is
    // not there gives -1.
    EXPECT_EQ(index.findIndexByName("Edge"), 3);
    EXPECT_EQ(index.findIndexByName("Right"), -1);
    // Nothing was set at 4, which lies between used indices, so it counts as no reference.
    EXPECT_EQ(index.getReferenceType(4), FamilyInstanceReferenceType::NotAReference);
    Arr<int> indices;
    index.getIndicesOfType(FamilyInstanceReferenceType::StrongReference, &indices);
    // The indices come in ascending order, and 7 is left out because its type is Left.
    EXPECT_EQ(indices, (Arr<int>{3, 5}));
}

}  // namespace
