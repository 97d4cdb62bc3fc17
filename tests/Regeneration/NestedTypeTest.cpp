// A cupboard with a handle, whose type and length are chosen by the cupboard's types.
#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "Regeneration/RefToFamSymFSDO.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Regeneration/LoadedBoard.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// Content that reports dependencies of the family's types, as nested instances do.
class NestedThing : public Element, FamilyHelper {
    A_CLASS(NestedThing)
public:
    NestedThing() = default;
    NestedThing(ADocument* doc, ElementId typeId) : Element(doc), m_typeId(typeId) {}
    // FamilyHelper is a private base, so other code reaches it only through these two getters.
    FamilyHelper* getFamilyHelper() override { return this; }
    const FamilyHelper* getFamilyHelper() const override { return this; }
    OwnerArr<FamSymDepObj> getFamSymDepObjs() const override {
        OwnerArr<FamSymDepObj> objects;
        // An invalid type still gives one entry, a null one. MissingDependencyIsIgnored relies on
        // this.
        objects.append(m_typeId.isValid() ? new RefToFamSymFSDO(m_typeId, FamilyParams(), {}) : nullptr);
        return objects;
    }

private:
    ElementId m_typeId;
};
A_CLASS_DEF(NestedThing, Element, A_CREATE)
A_FIELDS(NestedThing, 1, A_F(m_typeId))

namespace {

// The cupboard is the family from FamilyWorld, and the handle is a second family with two types.
// No handle is really placed: the tests build the dependency object themselves and ask it which
// type and which values follow from given parameters of the cupboard.
struct NestedTypeTest : testing::Test, FamilyWorld {
    // A member rather than a local, so that it is in force from before the constructor's change
    // until the end of the test.
    const RegenStepRepository::NoSteps isOnlyAsked{doc.getRegenStepRepository()};
    Family* handle = nullptr;
    FamilySymbol* round = nullptr;
    FamilySymbol* square = nullptr;
    ElementId choice, length;  // parameters of the cupboard

    NestedTypeTest() {
        change([&] {
            handle = add(new Family(&doc));
            handle->setName("Handle");
            // The handle's default of 96 differs from the values used for the cupboard, so a value
            // that was not passed on can be told apart.
            handle->addUserParam(FURNITURE_WIDTH, 96.0);
            round = addType("Round");
            square = addType("Square");
            choice = addParam("Which handle", new ParamDefFamType(ElementId(), OST_Furniture));
            length = addParam("Length", new ParamDefValue);
            // The type Round has to exist by now, because its id is the default choice.
            family->addUserParam(choice, round->getId());
            family->addUserParam(length, 128.0);
        });
    }
    FamilySymbol* addType(const char* name) {
        FamilySymbol* type = add(handle->createSymbol());
        type->setName(name);
        return type;
    }
    // The parameter element is made for the cupboard's family whichever family uses it later.
    // Adding it to a family's parameters is left to the caller.
    ElementId addParam(const char* name, ParamDef* definition) {
        auto* param = add(new ParamElemFamily(&doc, family->getId(), false));
        definition->setName_(name);
        param->acquireParamDef(definition);
        return param->getId();
    }
    // Copies the defaults and replaces two values, so the family itself stays as it is.
    FamilyParams cupboard(ElementId handleType, double handleLength) const {
        FamilyParams params(*family->getDefaultParams());
        params.setParam(choice, handleType);
        params.setParam(length, handleLength);
        return params;
    }
    // Each pair names something of the handle first and then the cupboard's parameter that drives
    // it. The id of the type itself stands for the choice of type, so Round is replaced by
    // whatever choice holds, and the handle's width comes from length.
    RefToFamSymFSDO makeDependency() const {
        return RefToFamSymFSDO(round->getId(), FamilyParams(), {{round->getId(), choice}, {FURNITURE_WIDTH, length}});
    }
};

TEST_F(NestedTypeTest, OuterTypeWaitsForItsNestedType) {
    const RefToFamSymFSDO dependency = makeDependency();
    for (const FamilySymbol* used : {round, square}) {
        const FamilyParams params = cupboard(used->getId(), 192);
        Arr<Atom> parents;
        EXPECT_FALSE(dependency.addParentAtoms(&doc, params, &parents, nullptr, nullptr));
        // Only the chosen type is waited for. With Square chosen, Round must not appear although
        // the dependency was made with it.
        EXPECT_THAT(parents, testing::ElementsAre(used->getFirstGStepAtom()));
        FamilyParams nested;
        dependency.computeFamSymParams(&doc, params, &nested);
        ParamStorage value;
        EXPECT_EQ(nested.getParam(&doc, FURNITURE_WIDTH, &value), Err_Success);
        // 192 comes from the cupboard's length, not from the handle's default of 96.
        EXPECT_EQ(value.getDbl(), 192);
    }
    // Without any parameters there is no choice to read, so the dependency falls back on the type
    // it was made with and reports that.
    FamilyParams unknown;
    EXPECT_EQ(dependency.findFamSym(&doc, unknown), round);
    EXPECT_TRUE(claimReport("Type-driving param not found"));
}

// Values are passed to parameters of the same name in the other family's handle. If two names differ only in case, the
// exact match is used.
TEST_F(NestedTypeTest, ReplacedNestedFamilyGetsValuesByName) {
    const FamilySymbol* grip = nullptr;
    ElementId reach, same, inOtherLetters;
    change([&] {
        reach = addParam("Reach", new ParamDefValue);
        auto* other = add(new Family(&doc));
        other->setName("Grip");
        same = addParam("Reach", new ParamDefValue);
        inOtherLetters = addParam("reach", new ParamDefValue);
        // Both start at 1, so the one that ends up with 5 is the one that was matched.
        for (const ElementId id : {same, inOtherLetters})
            other->addUserParam(id, 1.0);
        grip = add(other->createSymbol());
    });
    FamilyParams own, nested;
    // The value is stored under the first Reach, an id that the other family doesn't have. Only
    // the name can lead to its counterpart.
    own.addParam(&doc, reach, 5.0);
    // The pair lets choice replace Round with the type of the other family. There is no pair for
    // the value, which has to come from own.
    RefToFamSymFSDO(round->getId(), own, {{round->getId(), choice}})
        .computeFamSymParams(&doc, cupboard(grip->getId(), 1), &nested);
    for (const auto& [id, expected] : {std::pair(same, 5.0), std::pair(inOtherLetters, 1.0)}) {
        ParamStorage value;
        EXPECT_EQ(nested.getParam(&doc, id, &value), Err_Success);
        EXPECT_EQ(value.getDbl(), expected);
    }
}

TEST_F(NestedTypeTest, MutuallyNestedFamiliesDoNotLoopForever) {
    FamilySymbol* cupboardType = nullptr;
    change([&] {
        cupboardType = add(family->createSymbol());
        // Closes the circle: the handle contains a cupboard, and the cupboard contains a round
        // handle.
        for (const auto& [outer, inner] : {std::pair(handle, cupboardType), std::pair(family, round)}) {
            addNewElementToFamily(&doc, outer, add(new NestedThing(&doc, inner->getId()))->getId());
            // The list of dependencies is computed again after the content was added, so that it
            // includes the new thing.
            outer->computeFamSymDepObjs();
        }
    });
    const RefToFamSymFSDO dependency(round->getId(), FamilyParams(), {});
    Arr<Atom> parents;
    dependency.addParentAtoms(&doc, FamilyParams(), &parents, nullptr, nullptr);
    // The search goes from Round to the cupboard and back to Round, where it stops. Round is
    // therefore listed twice, but its content isn't followed a second time.
    EXPECT_THAT(parents, testing::ElementsAre(round->getFirstGStepAtom(), cupboardType->getFirstGStepAtom(),
                                              round->getFirstGStepAtom()));
}

TEST_F(LoadedBoard, MissingDependencyIsIgnored) {
    change([&] {
        // The invalid id makes the thing hand over a null dependency.
        addNewElementToFamily(&doc, table, draw(new NestedThing(&doc, ElementId()))->getId());
        table->computeFamSymDepObjs();
    });
    Arr<Atom> parents;
    small->addParentAtoms(&parents);
    // The null entry must not cost the type its other parents.
    EXPECT_FALSE(parents.empty());
    for (const char* report : {"Where is this FSDO?", "Where did this FSDO go?"}) {
        // Each report has to appear at least once. The loop after it then claims the repeats,
        // however many there are.
        EXPECT_TRUE(claimReport(report));
        while (claimReport(report)) {
        }  // evaluated again in each regeneration
    }
}

// A family that was moved to its own document must still report what its types depend on.
TEST_F(LoadedBoard, SeparatedFamilyStillWaitsForNestedTypes) {
    FamilySymbol* round = nullptr;
    change([&] {
        Family* handle = addSharedFamily("Handle");
        handle->setFamDocGUID(GUIDvalue::createNew());
        round = draw(handle->createSymbol());
        round->setName("Round");
        addNewElementToFamily(&doc, table, draw(new NestedThing(&doc, round->getId()))->getId());
        table->computeFamSymDepObjs();
    });
    // Run before and after the separation, so that a failure shows whether the dependency was
    // missing from the start or got lost on the way.
    const auto expectNamed = [&] {
        Arr<Atom> parents;
        small->addParentAtoms(&parents);
        EXPECT_THAT(parents, testing::Contains(round->getFirstGStepAtom()));
    };
    expectNamed();
    separate();
    // separate has already claimed one report about the view, so the last one here is a further
    // one.
    for (const char* report : {"should have been separated by now", "No UnitsElem in family!",
                               "Uugh - could not find a preview-worthy view"})
        EXPECT_TRUE(claimReport(report)) << "the handle is an empty family";
    expectNamed();
}

}  // namespace
