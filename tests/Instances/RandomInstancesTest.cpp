// Places, assembles, changes, moves, rotates, mirrors, copies, splits and deletes furniture, a window, a beam, a column
// and reinforcing bars at random, with and without their hosts. Positions and values must be the same after undo, after
// reopening and after recomputing everything. To add a kind of edit, add a row to `edits`; more seeds cover more
// combinations.
#include "Annora/DBViewSchedule.h"
#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Gathra/ElementGroup.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kitwise/Assembly.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Views/Presence.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BarFamily.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/Phases.h"
#include "tests/support/RandomEdits.h"

namespace {

// Runs random edits on a small furnished building and checks that the model stays consistent. The
// constructor builds the starting state, and edits lists the possible steps; each step picks its
// elements and values by rolling when it runs, so the seed in the test parameter decides the
// sequence. After the run the document is saved, reopened and recomputed, and the results are
// compared. RandomRebuildingTest builds on the same fixture, adds phases, design options, groups
// and rooms, and compares what a plan shows before and after reopening.
struct RandomInstancesTest : FurnishedProject, testing::WithParamInterface<int>, RandomEdits {
    const FamilySymbol *desks = nullptr, *windows = nullptr, *columns = nullptr, *tables = nullptr, *sockets = nullptr;
    const DBViewSchedule* furniture = nullptr;
    BarFamily bars;

    // RandomEdits gets the address of doc and the seed. FurnishedProject comes first among the
    // bases, so doc is already constructed at this point.
    RandomInstancesTest() : RandomEdits(&doc, GetParam()) {
        VWall* wall = nullptr;
        const Level* upper = nullptr;
        change([&] {
            const ElementId layers = addLayers(0.3);
            wall = addWall({0, 0, 0}, {12, 0, 0}, layers);
            addWall({12, 0, 0}, {12, 9, 0}, layers);
            addSlab({0, 0, 0}, {12, 9, 0}, layers, floor);
            upper = addLevel(3);
        });
        desks = addStretchedFamily("Desk", OST_Furniture);
        place(desks, {2, 3, 0});
        place(desks, {6, 5, 0}, {0, 1, 0});
        tables = addTableWithChairs();
        place(tables, {9, 2, 0});
        sockets = addSocketFamily();
        // The wall runs along y = 0 and its layers are 0.3 thick, so y = 0.15 puts the socket
        // exactly on the side face.
        placeOn(sockets, wall, wall->getSideFaceId(0, true), {6, 0.15, 1}, {1, 0, 0});
        windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
        placeIn(windows, {3, 0, 1}, wall);
        const FamilySymbol* beams = BeamFamily().load(&doc);
        columns = ColumnFamily().load(&doc);
        change([&] {
            draw(FamilyInstance::create(&doc, new GLine(XYZ(0, 4, 3), XYZ(8, 4, 3)), beams->getId(),
                                        StructuralType::Beam));
            // The column stands on the ground floor and ends at the upper level, so later edits to
            // either level can affect it.
            ColumnFamily::place(this, columns, {9, 7, 0}, floor, upper);
            ScheduleSchema schema("Furniture");
            schema.setCategoryId(OST_Furniture);
            // The schedule lists furniture by category, not by type, so tables and chairs count as
            // well as desks. checkDesks relies on this.
            schema.addField(&doc, FURNITURE_WIDTH);
            furniture = addSchedule(schema);
        });
    }

    // ---- Edits
    template <class T>
    void set(Element* element, ElementId param, const T& value) {
        // Edits hit random elements, so a null element or a parameter that cannot be changed there
        // is simply passed over.
        if (element && element->isParameterModifiable(param))
            element->setParameterValue(param, &value);
    }
    void setHeight(FamilyInstance* instance) {
        // Few instances have all of these parameters; set skips the ones that do not apply. The
        // values run from 0 to 1.5 in steps of 0.5.
        constexpr ElementId heights[] = {INSTANCE_FREE_HOST_OFFSET_PARAM, INSTANCE_SILL_HEIGHT_PARAM,
                                         INSTANCE_HEAD_HEIGHT_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM,
                                         STRUCTURAL_BEAM_END1_ELEVATION};
        set(instance, heights[roll(5)], DoubleParameterValue(0.5 * roll(4)));
    }
    template <class T>
    void addAny(kvo::Set<ElementId>* ids) {
        // There may be no element of this kind left after deletions, in which case the set stays
        // as it is.
        if (const T* one = any<T>())
            ids->insert(one->getId());
    }
    // Some instances, sometimes with walls, floors and levels.
    kvo::Set<ElementId> choose() {
        kvo::Set<ElementId> ids;
        // Draws one to four times. The same instance can be drawn twice and is then held once, so
        // the set may be smaller than the number of draws.
        for (int i = roll(4); i >= 0; --i)
            addAny<FamilyInstance>(&ids);
        if (roll(3) == 0)
            addAny<Rebar>(&ids);
        if (roll(3) == 0)
            addAny<Assembly>(&ids);
        if (roll(3) == 0)
            addAny<HostObj>(&ids);
        if (roll(6) == 0)
            ids.insert(floor->getId());
        return ids;
    }
    void moveSome() {
        const kvo::Set<ElementId> ids = choose();
        // Moves by -2 to 2 in x and y and by 0, 0.5 or 1 upwards. The result is not checked, since
        // a random choice may be one that cannot be moved.
        transformElements(&doc, ids, Trf::translation({roll(5) - 2.0, roll(5) - 2.0, 0.5 * roll(3)}));
    }
    void turnSome() {
        const kvo::Set<ElementId> ids = choose();
        const XYZ centre{double(roll(9)), double(roll(9)), 0};
        // Turns about a vertical axis by 45 to 315 degrees. Adding 1 to the roll leaves out a turn
        // by zero.
        rotateElements(&doc, ids, GLine(centre, centre + XYZ(0, 0, 1)), M_PI / 4 * (1 + roll(7)));
    }
    void mirrorSome() {
        const kvo::Set<ElementId> ids = choose();
        // The mirror plane is always vertical, so instances are never turned upside down.
        const XYZ normal = roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0);
        mirrorElements(&doc, ids, Plane(normal, {double(roll(9)), double(roll(9)), 0}));
    }
    // Moves the copies horizontally or upwards, rotates them, or pastes them to another level.
    void copySome() {
        const kvo::Set<ElementId> ids = choose();
        PasteOptions options;
        // Rolls of 0 to 3 all give no rotation, and 4 to 6 give 90, 180 or 270 degrees, so plain
        // copies are the most common case.
        options.trf.setToRotationAtPoint({4, 4, 0}, {0, 0, 1}, M_PI / 2 * std::max(0, roll(7) - 3));
        // The height works in the same way: 0 for rolls up to 3, then 1.5 or 3, which is the
        // height of a storey.
        options.trf = Trf::translation({roll(9) - 4.0, roll(9) - 4.0, 1.5 * std::max(0, roll(6) - 3)}) * options.trf;
        if (roll(4) == 0)
            options.levelId = any<Level>()->getId();
        // Success counts as zero here, so pasting happens only if something was copied.
        if (!copyToClipboard(&doc, nullptr, Arr<ElementId>(ids.begin(), ids.end())))
            pasteFromClipboard(&doc, nullptr, options);
        // Cleared whether or not the copy worked, so that no later step pastes what this one left
        // behind.
        clearClipboards();
    }
    void placeOne() {
        const FamilySymbol* types[] = {desks, tables, columns};
        const int kind = roll(4);
        XYZ at{double(roll(12)), double(roll(9)), 0};
        // Kind 3 is a window, which needs a wall as its host. It has to be dealt with before types
        // is indexed, because that array has only three entries.
        if (kind == 3) {
            at.z = 0.5 * roll(6);
            if (const VWall* wall = any<VWall>())
                draw(FamilyInstance::create(&doc, at.data(), windows->getId(), nullptr, wall->getId(), floor->getId()));
            return;
        }
        FreeInstCreator creator(&doc, nullptr, types[kind]->getId(), true);
        creator.initialize();
        creator.setInsertionPoint(at);
        FamilyInstance* made = nullptr;
        // Free placement at a valid point has no reason to be refused, so errors count as failures
        // here, unlike in most other edits.
        EXPECT_EQ(creator.createFamilyInstance(&made, FreeInstCreator::Permanent), Err_Success);
        EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, made, FreeInstCreator::Permanent, false), Err_Success);
    }
    // Places a component on the side of a wall or on a slab.
    void placeOnFace() {
        const HostObj* host = any<HostObj>();
        Arr<int> faces;
        // A wall offers one of its two sides, another host its top or bottom. Without a host, on
        // an error or with an empty list there is nothing to place on.
        if (const auto* wall = asKindOf<const VWall>(host))
            faces.push_back(wall->getSideFaceId(roll(2), true));
        else if (!host || host->getTopOrBottomFaces(true, &faces) || faces.empty())
            return;
        const auto* face = asKindOf<Face>(host->getGeometryFromId(faces[0]));
        Pick pick;
        XYZ at;
        FamilyInstance* made = nullptr;
        // The conditions also do the work: the first call fills at and the second fills pick, each
        // returning zero on success. The instance is created only if both are filled.
        if (face && !face->evaluateAtCenterOfEnvelope(&at) &&
            !host->convertGeomRefToPick(host->getGeomRefForGeomTag(faces[0]), &pick))
            FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, sockets->getId(), pick, at, {1, 0, 0},
                                                            floor->getId(), &made, false);
    }
    // Drags an end of a wall or an edge of a slab.
    void dragOne() {
        const XYZ way(roll(5) - 2.0, roll(5) - 2.0, 0);
        // Half of the rolls try a wall. If there is none, or on the other rolls, a slab is tried
        // instead.
        if (VWall* wall = roll(2) ? any<VWall>() : nullptr) {
            const int end = roll(2);
            wall->getCurveDriverForWrite()->setLineEnd(wall, end, wall->getCurve()->getEnd(end) + way);
        } else if (const Floor* slab = any<Floor>()) {
            // Moving one curve of the slab's sketch reshapes its outline; the roll picks one of
            // the first four.
            move(slab->getSketch()->getCurveElem(roll(4)), way);
        }
    }
    void splitOne() {
        ElementId made;
        // Splits at a quarter, half or three quarters of the length. Instances that cannot be
        // split are left alone.
        if (auto* instance = any<FamilyInstance>(); instance && instance->canSplit())
            instance->split(&doc, 0.25 * (1 + roll(3)), &made);
    }
    void deleteOne() {
        // Three deletions in four take an instance and the rest take a host, so that walls and
        // slabs do not run out too soon. The cast gives both branches a common type.
        const Element* one = roll(4) ? static_cast<Element*>(any<FamilyInstance>()) : any<HostObj>();
        if (one)
            deletePicks(&doc, {Pick(one->getId())});
    }
    void assembleSome() {
        const kvo::Set<ElementId> ids = choose();
        Arr<ElementId> members;
        // choose can return levels and other elements that do not belong in an assembly, so each
        // is asked first. The list may end up empty.
        for (const ElementId id : ids)
            if (Assembly::canBeMember(&doc, id))
                members.append(id);
        Assembly::create(&doc, members);
    }
    // Loads the family for the first time, or reloads it with changes.
    void placeBar() {
        bars.draw(2 + roll(3), roll(2));
        EXPECT_EQ(load(bars.path), Err_Success);
        addBar("Hook", 0.1, Trf::translation({double(roll(9)), 0, 1}));
    }
    void flip(FamilyInstance* instance) {
        if (instance)
            roll(2) ? instance->flipX() : instance->flipY();
    }
    // Each row captures this and rolls when it is called, so one row gives many different edits.
    // set and flip accept a null instance, which any returns when none is left.
    const std::vector<Kind> edits = {
        {"value", [&] { set(any<FamilyInstance>(), FURNITURE_WIDTH, DoubleParameterValue(1.0 + roll(4))); }},
        {"height", [&] { setHeight(any<FamilyInstance>()); }},
        {"level",
         [&] { set(any<FamilyInstance>(), FAMILY_LEVEL_PARAM, ElementIdParameterValue(any<Level>()->getId())); }},
        {"move", [&] { moveSome(); }},
        {"turn", [&] { turnSome(); }},
        {"mirror", [&] { mirrorSome(); }},
        {"copy", [&] { copySome(); }},
        {"flip", [&] { flip(any<FamilyInstance>()); }},
        {"place", [&] { placeOne(); }},
        {"face", [&] { placeOnFace(); }},
        {"drag", [&] { dragOne(); }},
        {"split", [&] { splitOne(); }},
        {"assemble", [&] { assembleSome(); }},
        {"bar", [&] { placeBar(); }},
        {"delete", [&] { deleteOne(); }},
    };

    void checkDesks() {
        int count = 0;
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* desk = doc.getElementAs<FamilyInstance>(id);
                desk && !desk->isInAFamily() && desk->getCategoryId() == OST_Furniture) {
                // Counted before the type is tested, because the schedule lists all furniture and
                // not just desks.
                ++count;
                if (desk->getTypeId() != desks->getId())
                    continue;
                // A desk stretches with its width while its section has area 1, so its volume
                // equals its width. A desk 3 wide must have a volume of 3.
                const double width = desk->getParameterValue(FURNITURE_WIDTH)->asDouble();
                EXPECT_NEAR(volumeOfAll(desk->getComputedSymbol()), width, 1e-6) << id.getInt();
            }
        EXPECT_EQ(doc.getElementAs<DBViewSchedule>(furniture->getId())->getListedIds().size(), count);
    }
    static std::vector<std::pair<ElementId, double>> measureHosts(const ADocument& in) {
        std::vector<std::pair<ElementId, double>> volumes;
        // Hosts without geometry are left out, so the list can be shorter than the number of
        // hosts.
        for (const ElementId id : in.getElementTable().getIds(HostObj::s_GetARunTimeClass()))
            if (const Geometry* solid = in.getElement(id)->getGeometry())
                volumes.emplace_back(id, solid->computeVolume());
        return volumes;
    }
    // Recomputing must not change how walls and slabs are cut.
    static void expectSameHostsAnew(ADocument* in) {
        const auto before = measureHosts(*in);
        // Marking everything as touched forces a full recompute, instead of one limited to what
        // the last edit affected.
        World::changeIn(in, [&] { markAllAtomsTouched(in); });
        const auto now = measureHosts(*in);
        // The lists are compared by position. A difference in length must stop the check, or the
        // loop could read past the end of before.
        ASSERT_EQ(now.size(), before.size());
        for (size_t i = 0; i < now.size(); ++i)
            EXPECT_NEAR(now[i].second, before[i].second, 1e-6) << now[i].first.getInt();
    }
};

TEST_P(RandomInstancesTest, InstancesAreCorrectAfterRandomEdits) {
    const TempFile file;
    // Gives the document a file before the edits start, so that the save after them updates a file
    // that already exists.
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    run(40, edits, [&] { checkDesks(); });
    // Adds the steps of this run to the messages of the checks that follow, so that a failure can
    // be reproduced and narrowed down.
    SCOPED_TRACE(steps);
    ASSERT_EQ(DocumentFile::save(&doc), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // Compared with EXPECT_TRUE so that a failure does not print both whole documents.
    EXPECT_TRUE(textOf(*opened) == textOf(doc)) << "a save writes what has changed";
    expectSamePlacesInFile(doc);
    // Comes last because it recomputes the opened document, which would disturb the comparison
    // with the saved text.
    expectSameHostsAnew(opened.get());
}
// The end of the range is not included, so the seeds are 1 to 6.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomInstancesTest, testing::Range(1, 7));

// The same edits in a building with phases, design options, and rooms on both storeys.
struct RandomRebuildingTest : RandomInstancesTest {
    ElementId kitchenId;  // the set of options
    DBViewPlan* plan = nullptr;

    RandomRebuildingTest() {
        change([&] {
            // The building made by the base constructor is put into this first phase below, which
            // leaves the other two phases for the edits.
            const ElementId existing = addPhase(&doc, "Existing");
            for (const char* name : {"New", "Later"})
                addPhase(&doc, name);
            auto* kitchens = draw(new DesignOptionSet(&doc, "Kitchens"));
            kitchenId = kitchens->getId();
            for (const char* name : {"Small", "Large"})
                kitchens->addOption(name);
            plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
            plan->setCutPlaneOffset(1);
            for (const ElementId id : doc.getAllElementIds())
                if (Element* element = doc.getElement(id);
                    asKindOf<HostObj>(element) || asKindOf<FamilyInstance>(element))
                    if (!element->isInAFamily())
                        element->setPhaseCreated_(existing);
        });
    }
    ElementId anyPhase() {
        const Arr<ElementId>& ids = AllProjectPhases::get(&doc)->getPhaseIds();
        return ids[roll(ids.size())];
    }
    // Null stands for no option and comes up once in three rolls. idOf turns it into the id that
    // the caller needs for that case.
    const DesignOption* anyOption() { return roll(3) ? any<DesignOption>() : nullptr; }
    static ElementId idOf(const Element* element, ElementId otherwise = ElementId()) {
        return element ? element->getId() : otherwise;
    }
    Element* anyPart() { return roll(2) ? static_cast<Element*>(any<FamilyInstance>()) : any<HostObj>(); }
    void drawRoom() {
        // Rooms are 5 by 4 and start at height 0 or 3, the levels of the two storeys. They can
        // overlap walls and each other.
        const double x = roll(9), y = roll(6), z = 3 * roll(2);
        RoomElem::create(&doc, makePolygon({{x, y, z}, {x + 5, y, z}, {x + 5, y + 4, z}, {x, y + 4, z}}), 2 + roll(3),
                         anyPhase());
    }
    // Adds a new phase first to replace it.
    void deletePhase() {
        addPhase(&doc);
        // The phase is rolled after the new one has been added, so the new one may be deleted
        // again. Either way the number of phases stays the same.
        doc.deleteElementAndChildren(anyPhase());
    }
    // Deleting an option must not delete elements outside it.
    void deleteOption() {
        const ElementId option = any<DesignOption>()->getId();
        // Collected before the deletion, because afterwards a missing element can no longer tell
        // which option it belonged to.
        Arr<ElementId> others;
        for (const ElementId id : doc.getAllElementIds())
            if (const Element* element = doc.getElement(id);
                element->getDesignOptionId() != option && !element->isInAFamily() &&
                (asKindOf<HostObj>(element) || asKindOf<FamilyInstance>(element) || asKindOf<FamilyBase>(element) ||
                 asKindOf<RoomElem>(element)))
                others.push_back(id);
        // Added before the deletion, so that the set always keeps an option. Edits that use
        // any<DesignOption> without a test for null depend on this.
        doc.getElementAs<DesignOptionSet>(kitchenId)->addOption("Other");
        doc.deleteElementAndChildren(option);
        for (const ElementId id : others)
            EXPECT_TRUE(doc.getElement(id)) << id.getInt() << " went with option " << option.getInt();
    }
    void groupSome() {
        const kvo::Set<ElementId> ids = choose();
        // Half of the rolls place an existing group again. If there is none yet, or on the other
        // rolls, the chosen elements form a new group.
        if (ElementGroup* group = roll(2) ? any<ElementGroup>() : nullptr)
            group->place(Trf::translation({roll(9) - 4.0, roll(9) - 4.0, 3.0 * roll(2)}));
        else
            ElementGroup::create(&doc, Arr<ElementId>(ids.begin(), ids.end()), "Group");
    }
    // Parts must be in the option of their component and be deleted with it. Shared elements belong to no option.
    void checkBelonging() {
        for (const ElementId id : doc.getAllElementIds()) {
            const Element* element = doc.getElement(id);
            const auto* part = asKindOf<FamilyInstance>(element);
            // Null for anything but a component nested in another instance; the first check then
            // passes at once.
            const Element* whole = part ? part->getSuperInstance() : nullptr;
            const ElementId option = element->getDesignOptionId();
            // A nested component must match its whole in option and in both phases. Components
            // inside a family definition are exempt.
            EXPECT_TRUE(!whole || part->isInAFamily() ||
                        (whole->getDesignOptionId() == option &&
                         whole->getCreatedPhaseId() == part->getCreatedPhaseId() &&
                         whole->getDemolishedPhaseId() == part->getDemolishedPhaseId()))
                << id.getInt();
            // A valid option id must lead to an option that still exists, so this also finds ids
            // left over from a deleted option.
            EXPECT_TRUE(!option.isValid() ||
                        (doc.getElementAs<DesignOption>(option) && !asKindOf<ElementType>(element)))
                << id.getInt();
        }
    }
    std::vector<Kind> getEdits() {
        std::vector<Kind> all = edits;
        // Starts from a copy of the inherited edits, so both kinds are mixed in one run. An empty
        // phase id in "keep" takes back a demolition.
        for (const Kind& more : std::initializer_list<Kind>{
                 {"build", [&] { set(anyPart(), PHASE_CREATED, ElementIdParameterValue(anyPhase())); }},
                 {"demolish", [&] { set(anyPart(), PHASE_DEMOLISHED, ElementIdParameterValue(anyPhase())); }},
                 {"keep", [&] { set(anyPart(), PHASE_DEMOLISHED, ElementIdParameterValue(ElementId())); }},
                 {"look", [&] { plan->setViewPhaseId(anyPhase()); }},
                 {"option",
                  [&] {
                      if (Element* part = anyPart())
                          part->setDesignOptionId(idOf(anyOption()));
                  }},
                 {"show", [&] { showOption(plan, any<DesignOption>()->getId()); }},
                 {"work on",
                  [&] {
                      // Working outside the options is asked for by kMainModel here, whereas an
                      // element outside them has an empty option id.
                      DesignOptionMgr::getOrCreate(&doc)->setActiveOption(
                          idOf(anyOption(), DesignOptionMgr::kMainModel));
                  }},
                 {"delete option", [&] { deleteOption(); }},
                 {"delete phase", [&] { deletePhase(); }},
                 {"group", [&] { groupSome(); }},
                 {"room", [&] { drawRoom(); }}})
            all.push_back(more);
        return all;
    }
};

// What a plan shows of each phase and option depends only on the model, not on the order of the edits.
TEST_P(RandomRebuildingTest, EachPlanShowsItsPhaseAndOption) {
    run(40, getEdits(), [&] { checkBelonging(); });
    SCOPED_TRACE(steps);
    const Owner<ADocument> opened = reopen();
    // The opened document is recomputed from the model alone, while doc holds the state reached
    // step by step. Results that depend on the order of edits show up as a difference.
    World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
    // The plan is looked up again by id, because the pointer held by the fixture belongs to doc
    // and not to the opened document.
    EXPECT_NEAR(ViewPicture(opened->getElementAs<DBView>(plan->getId())).getCutArea(), ViewPicture(plan).getCutArea(),
                1e-6);
}
// Runs with seeds 1 to 3.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomRebuildingTest, testing::Range(1, 4));

}  // namespace
