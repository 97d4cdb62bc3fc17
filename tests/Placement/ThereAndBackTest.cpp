// A change followed by the opposite change in the next transaction restores everything.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

namespace {

// The constructor builds a small furnished plan and records the ids of the things to edit under
// readable names. The test edits them one at a time, there and back, and compares two results of
// describe().
struct ThereAndBackTest : FurnishedProject {
    kvo::Map<AString, ElementId> things;
    ElementId today, later, option;

    ThereAndBackTest() {
        const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
        const FamilySymbol* desks = addStretchedFamily("Desk", OST_Furniture);
        const VWall* wall = nullptr;
        const Floor* slab = nullptr;
        change([&] {
            // This phase is added before anything is drawn. Undoing the "built later" edit sets
            // this phase again, which restores a thing only if it was created in it.
            today = addPhase(&doc);
            const ElementId layers = addLayers(0.3);
            wall = addWall({0, 0, 0}, {20, 0, 0}, layers);
            things["wall"] = wall->getId();
            things["partition"] = addWall({10, 0, 0}, {10, 12, 0}, layers)->getId();
            slab = addSlab({0, 0, 0}, {20, 12, 0}, layers, floor);
        });
        // Joining runs in a change of its own, once the walls and the slab exist.
        change([&] { autoJoin(&doc, true, {}); });
        things["door"] = placeIn(doors, {4, 0, 0}, wall)->getId();
        things["desk"] = placeIn(desks, {2, 4, 0}, slab)->getId();
        // These two desks are placed directly, without the wall or slab passed as a host. One
        // becomes the start of an array and the other the member of a group, so edits also reach
        // elements that are tied to others.
        const ElementId first = place(desks, {12, 4, 0})->getId(), member = place(desks, {12, 8, 0})->getId();
        change([&] {
            things["first of a row"] = first;
            BaseArray::create(&doc, {first}, Trf::translation({2.5, 0, 0}), 3);
            ElementGroup* group = ElementGroup::create(&doc, {member}, "Place");
            things["group"] = group->getId();
            group->place(Trf::translation({3, 0, 0}));
        });
        change([&] {
            later = addPhase(&doc);
            option = draw(new DesignOptionSet(&doc, "Set"))->addOption("Option")->getId();
        });
    }
    // Positions, hosts and volumes.
    std::vector<double> describe() {
        // The result is one flat list: six numbers for each host or component, namely five ids and
        // a volume, and twelve more for a component's transform. A component therefore takes 18
        // entries and a wall 6.
        std::vector<double> all;
        for (const ElementId id : doc.getAllElementIds()) {
            Element* element = doc.getElement(id);
            const auto* instance = asKindOf<FamilyInstance>(element);
            // Elements that are neither components nor hosts are left out, so changes in them go
            // unnoticed here.
            if (!instance && !asKindOf<HostObj>(element))
                continue;
            // The element's own id comes first, so an element replaced by an equal one with a new
            // id also counts as a difference.
            for (const ElementId known : {id, element->getAssocLevelId(), element->getCreatedPhaseId(),
                                          element->getDemolishedPhaseId(), element->getDesignOptionId()})
                all.push_back(known.getInt());
            all.push_back(volumeOfAll(element));
            if (instance)
                all.insert(all.end(), instance->getTrf().data(), instance->getTrf().data() + 12);
        }
        return all;
    }
};

TEST_F(ThereAndBackTest, OppositeEditsCancelOut) {
    using Edit = std::function<void(Element*, bool isBack)>;
    // `way` is captured by value because the returned function outlives the argument, which is a
    // temporary in the table below. The way back applies the negated vector, so {1.5, 0, 0} is
    // followed by {-1.5, 0, 0}.
    const auto moveBy = [&](const XYZ& way) -> Edit {
        return [this, way](Element* element, bool isBack) {
            EXPECT_EQ(transformElements(&doc, {element->getId()}, Trf::translation((isBack ? -1.0 : 1.0) * way)),
                      Err_Success);
        };
    };
    const std::pair<const char*, Edit> edits[] = {
        {"along", moveBy({1.5, 0, 0})},
        {"across", moveBy({0, 1, 0})},
        {"built later", [&](Element* element, bool isBack) { element->setPhaseCreated_(isBack ? today : later); }},
        {"demolished",
         [&](Element* element, bool isBack) { element->setPhaseDemolished_(isBack ? ElementId() : later); }},
        {"in an option",
         [&](Element* element, bool isBack) { element->setDesignOptionId(isBack ? ElementId() : option); }},
    };
    // All 30 pairs of six things and five edits run on the same document without a reset, so each
    // pair starts from what the previous one left. The assertions stop the test at the first
    // difference, before it can spread to later pairs.
    for (const auto& [name, id] : things)
        for (const auto& [what, edit] : edits) {
            const std::vector<double> before = describe();
            for (const bool isBack : {false, true})
                change([&] { edit(doc.getElement(id), isBack); });  // a door that would leave its wall stays in place
            const std::vector<double> after = describe();
            // The sizes are compared first, because the loop below indexes both lists by the same
            // position. The tolerance there also suits the ids: they are whole numbers, so two
            // different ones are at least 1 apart.
            ASSERT_EQ(after.size(), before.size()) << name.c_str() << ' ' << what;
            for (size_t i = 0; i < before.size(); ++i)
                ASSERT_NEAR(after[i], before[i], 1e-6) << name.c_str() << ' ' << what << ", value " << i;
        }
}

}  // namespace
