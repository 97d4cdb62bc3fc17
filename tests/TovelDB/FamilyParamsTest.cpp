#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <gtest/gtest.h>

namespace {

constexpr ElementId w{-9300001}, h{-9300002}, n{-9300003}, x{-9300004}, otherW{-9300005};

Err defineParams(ParamTable* table) {
    struct Row {
        ElementId m_id;
        const char* m_name;
    };
    for (const Row& row : {Row{w, "w"}, Row{h, "h"}, Row{n, "n"}, Row{x, "x"}, Row{otherW, "w"}}) {
        auto* definition = new ParamDefValue(row.m_id, UnitType::Number);
        definition->setName_(row.m_name);
        table->addParam(definition);
    }
    return Err_Success;
}
const ParamTableInit kDefinitions(defineParams);

FamilyParams makeSet(std::initializer_list<std::pair<ElementId, double>> values) {
    FamilyParams params;
    for (const auto& [id, value] : values)
        params.addParam(nullptr, id, ParamStorage(value));
    params.setInstanceParam(h, true);
    return params;
}

double get(const FamilyParams& params, ElementId id) {
    ParamStorage value;
    return params.getParam(nullptr, id, &value) == Err_Success ? value.getDbl() : -1.0;
}

TEST(FamilyParams, TypeAdoptsFamilyParametersAndKeepsItsValues) {
    const FamilyParams defaults = makeSet({{w, 1}, {h, 2}, {n, 3}});
    FamilyParams type = makeSet({{h, 9}, {x, 5}, {w, 4}});
    EXPECT_FALSE(type.areParamsSimilar(defaults));
    type.makeParamsSimilar(nullptr, defaults);
    EXPECT_TRUE(type.areParamsSimilar(defaults));
    ASSERT_EQ(3, type.getNumNamedParams());
    EXPECT_EQ(w, type.getNamedParam(0));
    EXPECT_EQ(h, type.getNamedParam(1));
    EXPECT_EQ(n, type.getNamedParam(2));
    EXPECT_EQ(4.0, get(type, w));
    EXPECT_EQ(9.0, get(type, h));
    EXPECT_EQ(3.0, get(type, n));

    FamilyParams other = type;
    other.setParam(h, ParamStorage(8.0));
    EXPECT_TRUE(type.areParamsEqual(nullptr, other, true, false));
    EXPECT_FALSE(type.areParamsEqual(nullptr, other, false, false));
    EXPECT_NE(0, type.compare(nullptr, other));
    other.sortLike(makeSet({{n, 0}, {x, 0}, {w, 0}}));
    EXPECT_EQ(n, other.getNamedParam(0));
    EXPECT_EQ(h, other.getNamedParam(2));
    other.setParam(h, ParamStorage(9.0));
    EXPECT_EQ(0, type.compare(nullptr, other));
}

TEST(FamilyParams, ParameterValuesAndNamesAreValidated) {
    FamilyParams params = makeSet({{w, 1}, {h, 2}});
    EXPECT_EQ(13, params.addParam(nullptr, otherW, ParamStorage(0.0), enIgnoreDuplicateNamesWarning::Warn));
    EXPECT_EQ(0, params.addParam(nullptr, otherW, ParamStorage(0.0), enIgnoreDuplicateNamesWarning::Ignore));
    EXPECT_EQ(13, params.addParam(nullptr, otherW, ParamStorage(0.0), enIgnoreDuplicateNamesWarning::Ignore));
    EXPECT_EQ(w, params.lookup_(nullptr, "w"));

    EXPECT_EQ(11, params.setParam(x, ParamStorage(1.0)));
    EXPECT_EQ(5, params.addParam(nullptr, x, ParamStorage("1")));
    for (const ParamStorage& bad :
         {ParamStorage(1), ParamStorage("1"), ParamStorage(0.0 / 0.0), ParamStorage(1.0 / 0.0)})
        EXPECT_EQ(5, params.setParam(w, bad));
    EXPECT_EQ(1.0, get(params, w));

    bool isInstance = false;
    params.addParam(nullptr, n, ParamStorage());
    EXPECT_EQ(39, params.getParam(nullptr, n, nullptr));
    EXPECT_EQ(11, params.getParam(nullptr, x, nullptr));
    EXPECT_EQ(0, params.getParam(nullptr, h, nullptr, &isInstance));
    EXPECT_TRUE(isInstance);
}

TEST(FamilyParams, ReplacedParameterKeepsItsPosition) {
    FamilyParams params = makeSet({{w, 1}, {h, 2}, {n, 3}});
    EXPECT_EQ(13, params.replaceParamImpl(nullptr, w, n));
    EXPECT_EQ(0, params.replaceParamImpl(nullptr, x, otherW));
    EXPECT_EQ(0, params.replaceParamImpl(nullptr, h, x));
    EXPECT_EQ(x, params.getNamedParam(1));
    EXPECT_EQ(2.0, get(params, x));
    EXPECT_TRUE(params.isInstanceParam(x));
    EXPECT_FALSE(params.lookup(h));
}

TEST(FamilyParams, DeletedValuesFallBackToDefaults) {
    constexpr ElementId total{19}, count{20}, material{21}, oak{30}, elm{31};
    FamilyParams defaults, type;
    for (FamilyParams* params : {&defaults, &type}) {
        params->addParam(nullptr, total, ParamStorage(1.0));
        params->addParam(nullptr, count, ParamStorage(2.0));
        params->addParam(nullptr, material, ParamStorage(params == &type ? oak : elm));
        const ParameterExpression formula(count);
        ASSERT_EQ(Err_Success, params->setExpression(total, &formula));
    }
    const kvo::Closure1<ElementId, bool> isDeleted = [&](ElementId id) { return id == oak || id == count; };
    EXPECT_TRUE(type.addDeletionParentsOrCheck(nullptr, &isDeleted));
    type.updateForDeletionAndTouch(nullptr, isDeleted, Atom(), &defaults);
    ParamStorage value;
    EXPECT_EQ(Err_Success, type.getParam(nullptr, material, &value));
    EXPECT_EQ(ParamStorage(elm), value);
    EXPECT_FALSE(type.lookup(count));
    EXPECT_EQ(nullptr, type.getExpression(total));
    EXPECT_EQ(1.0, get(type, total));

    defaults.updateForDeletionAndTouch(
        nullptr, [&](ElementId id) { return id == elm || id == count; }, Atom(), nullptr);
    EXPECT_EQ(Err_Success, defaults.getParam(nullptr, material, &value));
    EXPECT_EQ(ParamStorage(ElementId()), value);
}

TEST(FamilyParams, CopiedFormulasAndHandlesUseRemappedIds) {
    constexpr ElementId a{20}, b{21};
    FamilyParams params;
    params.addParam(nullptr, a, ParamStorage(2.0));
    params.addParam(nullptr, b, ParamStorage(0.0));
    const ParameterExpression formula(a);
    ASSERT_EQ(Err_Success, params.setExpression(b, &formula));
    FamilyParams copy = params;
    remapElementIds(&copy, FamilyParams::s_GetARunTimeClass(), {{a, b}, {b, a}}, nullptr);
    EXPECT_EQ(2.0, get(copy, b));
    EXPECT_EQ(Err_Success, copy.updateParamsForFormulas(nullptr, b, ElementId(), nullptr));
    EXPECT_EQ(2.0, get(copy, a));
    EXPECT_TRUE(copy.getExpression(a)->usesParam(b));
    EXPECT_TRUE(params.getExpression(b)->usesParam(a)) << "the original shares nothing that changed";

    // Old files refer to members by -index, current ones by ~index.
    params.setGeomRefHandle(GeomRef(ElementId(-3), 1), 0.5);
    params.shiftElemIdxInGeomShapeHandles();
    double offset = 0.0;
    EXPECT_TRUE(params.getGeomRefHandle(GeomRef(ElementId(~3), 1), &offset));
    EXPECT_EQ(0.5, offset);
    EXPECT_FALSE(params.areGeomRefHandlesEqual(copy));
    EXPECT_TRUE(params.areParamsSimilar(FamilyParams(params)));
}

TEST(FamilyParams, ParametersMappedToOneIdAreMerged) {
    FamilyParams params;
    for (int id : {1, 2, 3})
        params.addParam(nullptr, ElementId(id), ParamStorage(1.0 * id));
    ElementIdRemapperStrictOptions options;
    options.setSignatureId(x);
    remapElementIdsStrict(&params, FamilyParams::s_GetARunTimeClass(), {{ElementId(3), ElementId(7)}}, options);
    EXPECT_TRUE(claimReport(": no counterpart for 1 2"));
    EXPECT_EQ(2, params.getNumNamedParams());
    EXPECT_EQ(1.0, get(params, x));
    EXPECT_EQ(3.0, get(params, ElementId(7)));
}

}  // namespace
