// A type is updated when an element that it refers to is deleted.
#include "Ductory/MEPCurve.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ReportSinks.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Regeneration/LoadedBoard.h"

#include <functional>

namespace {

// Checks what becomes of types, instances and arrays when a material, a type or a family that they
// depend on is deleted. LoadedBoard supplies the document, the table family with its types small
// and large, and the board. The constructor adds an oak material and a Finish parameter that
// refers to it. The tests delete inside a change, look at what is left, and mostly undo the
// deletion to see that the former state returns.
struct TypeDeletionTest : LoadedBoard {
    ElementId oak, finish;

    // The parameter is defined and added to the family in one change, and small gets its value in
    // a second one, when the first is complete.
    TypeDeletionTest() {
        change([&] {
            oak = draw(new MaterialElem(&doc, "Oak"))->getId();
            auto* param = draw(new ParamElemFamily(&doc, table->getId(), false));
            finish = param->getId();
            auto* definition = new ParamDefMaterialBrowse(finish);
            definition->setName_("Finish");
            param->acquireParamDef(definition);
            table->addUserParam(finish, ElementId());
        });
        change([&] { small->getParamsForWrite()->setParam(finish, oak); });
    }
    // A cleared material still counts as a successful read: the parameter stays in the set and its
    // value is an invalid id.
    ElementId finishOf(const FamilySymbol* type) const {
        ParamStorage value;
        EXPECT_EQ(type->getParams().getParam(&doc, finish, &value), Err_Success);
        return value.getElemId();
    }
};

TEST_F(TypeDeletionTest, DeletingAMaterialRemovesItFromTheTypesGeometry) {
    change([&] {
        // The type is marked as touched after the board has got its material, so that its geometry
        // takes up oak by the end of the change.
        doc.getElementAs<ExtrusionElem>(boardId)->setMaterialId(oak);
        small->markTouchedAfterParamChange();
    });
    // Looks the type up by its id in the given document, because a reopened document has objects
    // of its own and small belongs to the first one.
    const auto countOak = [&](const ADocument& document) {
        const auto& materials = document.getElementAs<FamilySymbol>(small->getId())->getGeomTag2MaterialIdMap();
        return std::count_if(materials.begin(), materials.end(),
                             [&](const auto& entry) { return entry.second == oak; });
    };
    EXPECT_EQ(countOak(doc), 1);
    change([&] { doc.deleteElementAndChildren(oak); });
    // The type itself has to survive. Its number of oak entries goes from 1 to 0 and back to 1
    // with the undo, and the reopened document must agree each time.
    ASSERT_TRUE(doc.isElementValid(small->getId()));
    EXPECT_EQ(countOak(doc), 0);
    EXPECT_TRUE(small->getGeometry());
    EXPECT_EQ(countOak(*reopen()), 0);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(countOak(doc), 1);
    EXPECT_EQ(countOak(*reopen()), 1);
}

TEST_F(TypeDeletionTest, DeletingAMaterialClearsTheTypesParameter) {
    ASSERT_EQ(finishOf(small), oak);
    change([&] { doc.deleteElementAndChildren(oak); });
    ASSERT_TRUE(doc.isElementValid(small->getId()));
    // Deleting the material empties the reference but keeps the type and its parameter. Undo
    // brings back the same id.
    EXPECT_FALSE(finishOf(small).isValid());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(finishOf(small), oak);
}

TEST_F(TypeDeletionTest, HiddenTypesAreDeletedWithTheirMaster) {
    FamilySymbol* hidden = nullptr;
    FamilyInstance* instance = nullptr;
    change([&] {
        // The third argument names small as the master, which makes this a hidden type. The
        // instance is created from the master, not from the hidden type.
        hidden = addType("", 900 * kMm, small->getId());
        XYZ at;
        instance = draw(FamilyInstance::create(&doc, at.data(), small->getId()));
    });
    // The order of the ids gives the digits below their meaning: small, hidden, instance, large.
    // Ids are kept because the objects may be gone when they are asked for.
    const ElementId ids[] = {small->getId(), hidden->getId(), instance->getId(), large->getId()};
    // Takes one digit for each id, with '1' for an element that is still there. "1011" says that
    // the hidden type alone is gone, so each text needs four digits.
    const auto expectLeft = [&](const char* left) {
        for (int i = 0; i < 4; ++i)
            EXPECT_EQ(doc.isElementValid(ids[i]), left[i] == '1') << i;
    };
    change([&] { doc.deleteElementAndChildren(ids[1]); });
    expectLeft("1011");
    ASSERT_TRUE(doc.getTransactions().undo());
    expectLeft("1111");
    // Deleting the master takes its hidden type and its instance along, while the other type of
    // the family stays.
    change([&] { doc.deleteElementAndChildren(ids[0]); });
    expectLeft("0001");
    ASSERT_TRUE(doc.getTransactions().undo());
    expectLeft("1111");
    change([&] { doc.deleteElementAndChildren(table->getId()); });
    expectLeft("0000");
}

// The first member of an array gets another type, and its former type is deleted, as when a library is tidied up.
TEST_F(TypeDeletionTest, ArrayTypeCanBeReplacedAndDeletedTogether) {
    Instance* first = nullptr;
    BaseArray* row = nullptr;
    MEPCurve* pipe = nullptr;
    change([&] {
        // The array is made from the first member's id, with three members 9 apart along x. The
        // pipe lies away from them at y = 50.
        first = place(small, {0, 0, 0});
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation({9, 0, 0}), 3);
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 50, 0}, {9, 50, 0}));
    });
    const ElementId firstId = first->getId(), rowId = row->getId();
    // The function in each row runs after the type is replaced and before the deletion, within the
    // same change.
    const struct {
        const char* name;
        std::function<void()> between;
        Arr<ElementId> deleted;
    } rows[] = {
        {"at once", [] {}, {small->getId()}},
        {"after a call that has brought everything else up to date",
         [&] { EXPECT_EQ(copyToClipboard(&doc, nullptr, {pipe->getId()}), Err_Success); },
         {small->getId()}},
        {"with a pipe", [] {}, {small->getId(), pipe->getId()}},
    };
    for (const auto& [name, between, deleted] : rows) {
        SCOPED_TRACE(name);
        change([&] {
            // The first member alone is given the new type. The last member, with index 2, must
            // have it too when the change ends, although the former type is deleted.
            EXPECT_EQ(Drawing::changeType(doc.getElement(firstId), large->getId()), Err_Success);
            between();
            EXPECT_EQ(doc.deleteElementsAndChildren(deleted), Err_Success);
        });
        const auto* left = doc.getElementAs<BaseArray>(rowId);
        ASSERT_TRUE(left);
        ASSERT_EQ(left->getCount(), 3);
        EXPECT_EQ(doc.getElement(left->getMember(2)[0])->getTypeId(), large->getId());
        // Brings back the former type and, after the last row, the pipe, so each row starts from
        // the same state.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

}  // namespace
