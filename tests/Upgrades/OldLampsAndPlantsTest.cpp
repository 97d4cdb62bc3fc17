// Lamps of older documents keep their brightness, and plants their height.
#include "Kernova/FamilyContent/ImposterContent.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Pictal/GImposter.h"
#include "Pictal/GRep.h"
#include "Pictal/RenderFileNames.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "tests/Upgrades/UpgradeRows.h"

namespace {

// Builds lamps, candles, plants and figures with parameters as older documents stored them, opens
// the document as an older one, and checks what became of the values. Tests make their families
// through addKind, which also draws the shapes, and then use OldDocument or expectUpgrades to open
// them. The types in doc serve as keys: the helpers take their ids to find the same types in the
// opened document. Shapes inside a family are found in its separate content document.
struct OldLampsAndPlants : FamilyProject {
    // Runs the caller's draw callback before adding the values, so the callback works on a family
    // that doesn't have them yet. A rejected value fails the test but doesn't stop the others.
    FamilySymbol* addKind(const char* name, ElementId category, const kvo::Map<ElementId, ParamStorage>& values,
                          const std::function<void(Family*)>& draw) {
        return addFamily(name, category, [&](Family* family) {
            addBlock({0, 0, 0}, {1, 1, 1});
            draw(family);
            for (const auto& [id, value] : values)
                EXPECT_EQ(family->addUserParam(id, value), Err_Success);
        });
    }
    static double numberIn(const ADocument& in, const FamilySymbol* type, ElementId id) {
        ParamStorage value;
        EXPECT_EQ(in.getElementAs<FamilySymbol>(type->getId())->getParams().getParam_(id, &value), Err_Success)
            << id.getInt();
        return value.getDbl();
    }
    // Unlike numberIn, this doesn't expect the lookup to succeed, so a comparison with an empty
    // text doesn't prove that the parameter still exists.
    static AString textIn(const ADocument& in, const FamilySymbol* type, ElementId id) {
        ParamStorage value;
        in.getElementAs<FamilySymbol>(type->getId())->getParams().getParam_(id, &value);
        return value.getStr();
    }
    // A parameter counts as kept if either the type or the defaults of its family have it, so
    // false means that it is gone from both.
    static bool has(const ADocument& in, const FamilySymbol* type, ElementId id) {
        const auto* opened = in.getElementAs<FamilySymbol>(type->getId());
        return opened->getParams().lookup(id) || opened->getSymbolFamily()->getDefaultParams()->lookup(id);
    }
    // Finds an element in the family's separate document.
    template <class T>
    static const T* findContent(const ADocument& in, const FamilySymbol* type) {
        const FamilyBase* family = in.getElementAs<FamilySymbol>(type->getId())->getSymbolFamily();
        // This can be null. The loop then runs over an empty list, and the caller gets null as if
        // the element didn't exist.
        const ADocument* content = in.getContentTable()->findOpenDocument(family->getFamilyDocument()->getGUID());
        for (ElementId id :
             content ? content->getElementTable().getIds(T::s_GetARunTimeClass()) : std::vector<ElementId>())
            return content->getElementAs<T>(id);
        return nullptr;
    }
};

TEST_F(OldLampsAndPlants, OldLampsKeepTheirLightSettings) {
    // The flux is spread over the full sphere: 1000 / (4 * pi) = 79.5775. The two loss factors
    // become one: 0.9 * 0.8 = 0.72. With the other ballast loss of 0.5 it would be 0.4, so the
    // expected value also shows which of the two counts. The color name and the 2800 degrees
    // disagree, and 6500 shows that the name wins.
    const FamilySymbol* lamp = addKind("Lamp", OST_LightingFixtures,
                                       {{QRZ_LIGHT_LIMUNOUS_FLUX, 1000.0},
                                        {QRZ_LIGHT_BALLAST_LOSS, 0.9},
                                        {QRZ_LIGHT_TOTAL_LIGHT_LOSS, 0.8},
                                        {QRZ_LIGHT_INITIAL_COLOR_NAME, 6},
                                        {QRZ_LIGHT_INITIAL_COLOR_TEMPERATURE, 2800.0},
                                        {QRZ_LIGHT_BALLAST_LOSS_OOPS, 0.5},
                                        {QRZ_LIGHT_SPOT_BEAM_ANGLE_OOPS, 0.4},
                                        {QRZ_LIGHT_SPOT_FIELD_ANGLE_OOPS, 0.5},
                                        {QRZ_LIGHT_SPOT_TILT_ANGLE_OOPS, 0.6},
                                        {QRZ_LIGHT_EMIT_SHAPE_VISIBLE, 1},
                                        {QRZ_LIGHT_X_ROTATION_OFFSET_OOPS, 0.1},
                                        {QRZ_LIGHT_Y_ROTATION_OFFSET_OOPS, 0.1},
                                        {QRZ_LIGHT_Z_ROTATION_OFFSET_OOPS, 0.1}},
                                       [&](Family* family) {
                                           draw(new ImposterLight(&doc, 3, Trf::translation({0.5, 0.5, 0.5})));
                                           family->setLightSource(true);
                                       });
    FamilySymbol* candle = addKind("Candle", OST_LightingFixtures, {}, [](Family*) {});
    // Here the flux is in the type's own list of doubles instead of the family's parameters. It
    // has to be converted as well, 500 / (4 * pi) = 39.7887, and the list has to be empty
    // afterwards.
    change([&] { candle->addParamDouble(QRZ_LIGHT_LIMUNOUS_FLUX, 500); });
    OldDocument old(doc, 2031);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const std::pair<ElementId, double> expected[] = {
        {QRZ_LIGHT_LIMUNOUS_INTENSITY, 79.5775},     {QRZ_LIGHT_TOTAL_LIGHT_LOSS, 0.72},
        {QRZ_LIGHT_INITIAL_COLOR_TEMPERATURE, 6500}, {QRZ_LIGHT_SPOT_BEAM_ANGLE, 0.4},
        {QRZ_LIGHT_SPOT_FIELD_ANGLE, 0.5},           {QRZ_LIGHT_SPOT_TILT_ANGLE, 0.6}};
    // The tolerance matches the expected intensity, which is rounded to four decimals.
    for (const auto& [id, value] : expected)
        EXPECT_NEAR(numberIn(*opened, lamp, id), value, 1e-4) << id.getInt();
    for (const ElementId id :
         {QRZ_LIGHT_BALLAST_LOSS_OOPS, QRZ_LIGHT_SPOT_BEAM_ANGLE_OOPS, QRZ_LIGHT_EMIT_SHAPE_VISIBLE,
          QRZ_LIGHT_X_ROTATION_OFFSET_OOPS, QRZ_LIGHT_Z_ROTATION_OFFSET_OOPS})
        EXPECT_FALSE(has(*opened, lamp, id)) << id.getInt();
    EXPECT_NEAR(numberIn(*opened, candle, QRZ_LIGHT_LIMUNOUS_INTENSITY), 39.7887, 1e-4);
    EXPECT_TRUE(opened->getElementAs<FamilySymbol>(candle->getId())->getDoubleParams().isEmpty());

    const auto* light = findContent<ImposterLight>(*opened, lamp);
    ASSERT_TRUE(light);
    ElementId angle;
    // The shape in the content document must be bound to the new id too, or a later change of the
    // beam angle in the type wouldn't reach the light.
    EXPECT_TRUE(PEP::isBoundProp(light, QRZ_LIGHT_SPOT_BEAM_ANGLE, &angle));
    EXPECT_EQ(angle, QRZ_LIGHT_SPOT_BEAM_ANGLE);
    old.expectDone();
}

TEST_F(OldLampsAndPlants, OnlyLampsKeepLightSources) {
    const auto block = [](Family*) {};
    FamilySymbol *lamp = addKind("Lamp", OST_LightingFixtures, {}, block),
                 *chair = addKind("Chair", OST_Furniture, {}, block);
    const Trf above = Trf::translation({0, 0, 3});
    expectUpgrades(
        doc, OldDocument::kLastNumber,
        {
            {"FamInstLightSourceTrfs2",
             [&] {
                 // The chair gets a stored light position that must be dropped. The lamp gets
                 // none, only an imposter in its graphics, from which its single position has to
                 // be found.
                 chair->getImposterLightTrfsFW().append(above);
                 const_cast<GRep*>(lamp->getGRep())
                     ->attachSubNode(
                         Owner<GNode>(new GImposter(ElementId(), above, Outline(XYZ(0, 0, 0), XYZ(1, 1, 1)))));
             },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(opened.getElementAs<FamilySymbol>(chair->getId())->getImposterLightTrfs().empty());
                 const Arr<Trf>& lights = opened.getElementAs<FamilySymbol>(lamp->getId())->getImposterLightTrfs();
                 ASSERT_EQ(lights.size(), 1);
                 EXPECT_TRUE(lights[0].isEqual(above, 1e-9));
             }},
        });
}

TEST_F(OldLampsAndPlants, OldPlantsKeepTheirHeight) {
    // An empty result means that there is no new name for the file, which is the case for
    // "elm.old".
    RenderFileNames::s_conversion = [](const AString& name) { return AString(name == "oak.old" ? "oak.new" : ""); };
    const FamilySymbol* oak =
        addKind("Oak", OST_Planting, {{RENDER_PLANT_NAME, AString("Oak")}, {RENDER_PLANT_TRIM_HEIGHT, 3.0}},
                [&](Family* family) {
                    family->setRenderModelType(RenderModelType::PlantByName);
                    // The height comes from a family parameter that merely shares the name of the
                    // built-in one. Its 12 must end up under RENDER_PLANT_HEIGHT, while the trim
                    // height of 3 is dropped.
                    Owner<ParamDef> height(new ParamDefValue);
                    height->setName_(getParamDef(&doc, RENDER_PLANT_HEIGHT)->getName());
                    EXPECT_TRUE(family->createParam(std::move(height), 12.0).isValid());
                    draw(new ImposterContent(&doc, Trf()));
                });
    const auto addFigure = [&](const char* name, const char* file) {
        return addKind(name, OST_Entourage,
                       {{RENDER_RPC_FILENAME, AString(file)}, {RENDER_RPC_PROPERTIES, AString("tall")}},
                       [&](Family* family) { family->setRenderModelType(RenderModelType::FileWithProperties); });
    };
    const FamilySymbol *known = addFigure("Known", "oak.old"), *unknown = addFigure("Unknown", "elm.old");
    OldDocument old(doc, 2047);
    const ADocument* opened = old.open();
    // The conversion is static, so it is reset before the first assertion that can leave the test.
    // Otherwise it would stay set for later tests.
    RenderFileNames::s_conversion = nullptr;
    ASSERT_TRUE(opened);
    const auto modelOf = [&](const FamilySymbol* type) {
        return opened->getElementAs<FamilySymbol>(type->getId())->getSymbolFamily()->getRenderModelType();
    };
    EXPECT_EQ(modelOf(oak), RenderModelType::PlantHeight);
    EXPECT_NEAR(numberIn(*opened, oak, RENDER_PLANT_HEIGHT), 12, 1e-9);
    EXPECT_FALSE(has(*opened, oak, RENDER_PLANT_NAME) || has(*opened, oak, RENDER_PLANT_TRIM_HEIGHT));
    const auto* content = findContent<ImposterContent>(*opened, oak);
    ASSERT_TRUE(content);
    EXPECT_NEAR(content->getHeight(), 12, 1e-9);
    EXPECT_TRUE(PEP::isBoundProp(content, RENDER_PLANT_HEIGHT));

    EXPECT_EQ(modelOf(known), RenderModelType::RenderFile);
    EXPECT_EQ(textIn(*opened, known, RENDER_RPC_FILENAME), "oak.new");
    // Without a new name the family is marked as unconverted and keeps its old file name, but the
    // properties are gone.
    EXPECT_EQ(modelOf(unknown), RenderModelType::Unconverted);
    EXPECT_EQ(textIn(*opened, unknown, RENDER_RPC_FILENAME), "elm.old");
    EXPECT_EQ(textIn(*opened, unknown, RENDER_RPC_PROPERTIES), "");
    old.expectDone();
}

}  // namespace
