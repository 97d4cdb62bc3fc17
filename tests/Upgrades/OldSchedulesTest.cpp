// Older schedules show the current parameters of their components.
#include "Annora/DBViewSchedule.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/OldDocument.h"

namespace {

struct OldSchedulesTest : FurnishedProject {
    DBViewSchedule* schedule(ElementId category, std::initializer_list<ElementId> params) {
        ScheduleSchema schema("Old");
        schema.setCategoryId(category);
        for (ElementId id : params)
            schema.addField(&doc, id);
        DBViewSchedule* made = nullptr;
        change([&] { made = draw(new DBViewSchedule(ElementId(), &doc, schema)); });
        return made;
    }
    // The schedule is used only for its id and is looked up again in `in`, so a pointer from the
    // current document also serves for the opened one. Parameters come back in column order, and a
    // schedule without fields gives an empty vector.
    static std::vector<ElementId> paramsOf(const ADocument* in, const DBViewSchedule* schedule) {
        const ScheduleSchema& schema = in->getElementAs<DBViewSchedule>(schedule->getId())->getSchema_();
        std::vector<ElementId> params;
        for (int i = 0; i < schema.getFieldCount(); ++i)
            params.push_back(schema.getField(i).getParameterId());
        return params;
    }
};

TEST_F(OldSchedulesTest, OldScheduleColumnsAreRemovedOrReplaced) {
    // The first column is replaced in place: BEAM_V_JUSTIFICATION_OTHER_VALUE is expected to turn
    // into Z_OFFSET_VALUE, while DOOR_HEIGHT stays second.
    const DBViewSchedule* beams = schedule(OST_StructuralFraming, {BEAM_V_JUSTIFICATION_OTHER_VALUE, DOOR_HEIGHT});
    const DBViewSchedule* footings = schedule(OST_StructuralFoundation, {INSTANCE_FREE_HOST_OFFSET_PARAM});
    const DBViewSchedule* lamps = schedule(OST_LightingFixtures, {DOOR_HEIGHT, QRZ_LIGHT_BALLAST_LOSS_OOPS});
    const std::vector<ElementId> all = paramsOf(&doc, lamps), rest{DOOR_HEIGHT}, ofBeams{Z_OFFSET_VALUE, DOOR_HEIGHT};
    // Only the lamps depend on the number: from 1800 both of their columns survive, from 1900 the
    // ballast column goes and DOOR_HEIGHT remains. Beams and footings must come out the same for
    // both.
    for (const bool hadLosses : {false, true}) {
        OldDocument old(doc, hadLosses ? 1900 : 1800);
        const ADocument* opened = old.open();
        EXPECT_EQ(paramsOf(opened, beams), ofBeams);
        EXPECT_TRUE(paramsOf(opened, footings).empty());
        EXPECT_EQ(paramsOf(opened, lamps), hadLosses ? rest : all);
    }
}

TEST_F(OldSchedulesTest, OldSchedulesKeepFormulasAndHeadings) {
    const FamilySymbol* chair = addFamily("Chair", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 2.0);
        addBlock({0, 0, 0}, {1, 1, 1});
    });
    place(chair, {5, 5, 0});
    DBViewSchedule* list = schedule(OST_Furniture, {FURNITURE_WIDTH});
    DBViewSchedule* given = nullptr;
    change([&] {
        // The edits go to a copy, so the schedule itself does not change until setSchema.
        ScheduleSchema schema = list->getSchema_();
        EXPECT_TRUE(schema.addFormula(&doc, "Area", "Width * Width", UnitType::Area));
        // Field 1 is the formula just added behind the width column. Its expression is swapped for
        // a list of tokens that stands for field 0 times field 0.
        Owner<Formula> formula(new Formula);
        formula->append(new FormulaTokenScheduleField(schema.getFieldId(0)));
        formula->append(new FormulaToken("*"));
        formula->append(new FormulaTokenScheduleField(schema.getFieldId(0)));
        schema.getField(1).setExpression(Owner<Expression>(new FormulaUpgradeHackExpression(std::move(formula))));
        list->setSchema(schema);
        given = draw(new DBViewSchedule(ElementId(), &doc, ScheduleSchema("Revisions")));
    });
    // The cell is blank in the current document, so the 4 expected below, 2.0 times 2.0, has to
    // come from opening the old one.
    EXPECT_EQ(list->getScheduleData().getRows()[0][1], "");
    OldDocument old(doc, 1000);
    old.rewrite(given->getId(), "\"@v\":2,\"m_title\":\"Revisions\"",
                "\"@v\":1,\"m_title\":\"Revisions\",\"m_headings\":[\"No.\"]");
    const ADocument* opened = old.open();
    EXPECT_EQ(opened->getElementAs<DBViewSchedule>(list->getId())->getScheduleData().getRows()[0][1],
              doc.getAUnits_()->format(UnitType::Area, 4));
    EXPECT_EQ(opened->getElementAs<DBViewSchedule>(given->getId())->getSchema_().getHeadings(), Arr<AString>{"No."});
}

}  // namespace
