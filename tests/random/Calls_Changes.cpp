// The calls that change a building. Each reads what it needs when it is made, since earlier ones may have changed it.
#include "Calls.h"

#include "Components.h"
#include "Ductory/MEPCurve.h"
#include "Family/Family.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Mullara/CurtainGridLine.h"
#include "Pictal/GCurve.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"

#include <algorithm>

namespace {

using Targets = std::vector<Target>;

// The values are passed on as they are, so their types have to match the text: a double for %g, an
// int for %d, a const char* for %s.
template <class... Values>
std::string format(const char* text, Values... values) {
    return AString::format(text, values...).c_str();
}

// Changes an element of this class. If it is in a group, the group is modified.
template <class T, class Work>
Call change(const Target& target, const std::string& what, Work work) {
    // The call keeps the name and not the element, because it is made several times in a trial,
    // and the element may have been deleted or drawn anew since. A name that is unknown or belongs
    // to another class makes the call not applicable.
    return {target.name + ": " + what, [=, name = target.name](Site& site) {
                return site.get<T>(name) ? edit(site, name, [&] { return work(site, site.get<T>(name)); })
                                         : Err_NotApplicable;
            }};
}
template <class T>
Call setValue(const Target& target, const char* what, ElementId param, double value) {
    // The value is part of the call's name, such as "sill at 1.5", so that a reported series tells
    // what was set.
    return change<T>(target, format("%s %g", what, value),
                     [=](Site&, Element* element) { return setNumber(element, param, value); });
}

// ---- Whatever it is
constexpr double kSteps[] = {-3, -2, -1, -0.5, 0.5, 1, 2, 3};

Call slide(Dice* dice, const Target& target, Targets*) {
    // Connected pipes that are moved one after another by the same vector count as moved together.
    const double step = dice->pick(kSteps) + (target.kind == Thing::Pipe ? 0.001 * dice->roll(400) : 0);
    const XYZ way = dice->flip() ? XYZ(step, 0, 0) : XYZ(0, step, 0);
    return change<Element>(target, format("moved by (%g %g)", way.x, way.y), [=](Site& site, Element* element) {
        return transformElements(site.doc.get(), {element->getId()}, Trf::translation(way));
    });
}
Call moveAnywhere(Dice* dice, const Target& target, Targets*) {
    // Rolled here and not within the call, as with the other options: a trial makes the same call
    // again and again, and it has to do the same each time.
    const Motion motion = Motion::roll(dice, 20);
    return change<Element>(target, motion.getName(), [=](Site& site, Element* element) {
        return motion.apply(site.doc.get(), {element->getId()});
    });
}
Call moveTogether(Dice* dice, const Target& target, Targets* targets) {
    const Motion motion = Motion::roll(dice, 20);
    // The two others are picked from all targets, so a name may occur twice.
    Names names{target.name};
    for (int i = 0; i < 2; ++i)
        names.push_back(dice->pick(*targets).name);
    return {names[0] + ", " + names[1] + ", " + names[2] + ": " + motion.getName(), [=](Site& site) {
                // Elements that don't exist at this time are left out, and the rest are moved.
                // Only if none is left is the call not applicable.
                std::vector<ElementId> ids;
                for (const std::string& name : names)
                    if (const Element* element = site.get(name))
                        ids.push_back(element->getId());
                return ids.empty() ? Err_NotApplicable : motion.apply(site.doc.get(), ids);
            }};
}
// Always refused, because walls can't be so far away.
Call moveOutOfReach(Dice* dice, const Target& target, Targets*) {
    Motion motion = Motion::roll(dice, 20);
    // Replaced before getName is called below, so the name of the call shows the point that is
    // really used.
    motion.point = {50000, 70000, 0};
    return {target.name + " and a wall: " + motion.getName(), [=, name = target.name](Site& site) {
                // Looked up first, because ids[] would add an entry for a name that it doesn't
                // know.
                return site.get(name) && site.get("north wall")
                           ? motion.apply(site.doc.get(), {site.ids[name], site.ids["north wall"]})
                           : Err_NotApplicable;
            }};
}
Call copy(Dice* dice, const Target& target, Targets* targets) {
    const Motion motion = Motion::roll(dice, 40);
    // Copying the same target twice gives the same name twice. It then stands for the newer copy.
    const std::string copy = target.name + " copy";
    // Added when the call is rolled, so that later calls can pick the copy. If it isn't there when
    // they are made, they are not applicable.
    targets->push_back({copy, target.kind});
    return {target.name + ": copy " + motion.getName(), [=, name = target.name](Site& site) {
                if (!site.get(name))
                    return Err_NotApplicable;
                const auto copies = motion.applyToCopies(site.doc.get(), {site.ids[name]});
                if (copies.empty())
                    return Err_Failure;
                site.ids[copy] = copies[0];
                return Err_Success;
            }};
}
Call pasteUpstairs(Dice*, const Target& target, Targets* targets) {
    const std::string copy = target.name + " upstairs";
    targets->push_back({copy, target.kind});
    return {target.name + ": pasted upstairs", [=, name = target.name](Site& site) {
                if (!site.get(name))
                    return Err_NotApplicable;
                EarlierCalls::settle(site.doc.get());  // levels are read
                const auto getElevation = [&](const char* level) { return site.get<Level>(level)->getElevation(); };
                PasteOptions options;
                options.levelId = site.ids["level 1"];
                // The distance between the levels as they are now: with level 0 raised to 0.5 and
                // level 1 at 10 the copy goes up by 9.5.
                options.trf = Trf::translation({0, 0, getElevation("level 1") - getElevation("level 0")});
                Err err = copyToClipboard(site.doc.get(), nullptr, {site.ids[name]});
                Arr<ElementId> pasted;
                if (!err)
                    err = pasteFromClipboard(site.doc.get(), nullptr, options, &pasted);
                // Pasting may succeed without giving any element. The name is then left as it was.
                if (!err && !pasted.empty())
                    site.ids[copy] = pasted[0];
                return err;
            }};
}
Call repeat(Dice* dice, const Target& target, Targets* targets) {
    Repetition repetition = Repetition::roll(dice, 10, 3);
    // Without a step in y the row runs along x, so inserts in a wall of that direction don't leave
    // it.
    if (repetition.isRow && dice->flip())
        repetition.step.point.y = 0;  // may stay on its wall
    // All three names are added whatever the repetition turns out to make. Calls that pick one
    // that doesn't exist are not applicable.
    targets->push_back({"row of " + target.name, Thing::Row});
    targets->push_back({"group of " + target.name, Thing::Group});
    targets->push_back({"copied group of " + target.name, Thing::Group});
    return {target.name + ": " + repetition.getName(), [=, name = target.name](Site& site) {
                // A repetition that gives nothing counts as failed, unlike a target that isn't
                // there.
                return !site.get(name)                                          ? Err_NotApplicable
                       : repetition.apply(site, name, {site.ids[name]}).empty() ? Err_Failure
                                                                                : Err_Success;
            }};
}
Call remove(Dice*, const Target& target, Targets*) {
    return change<Element>(target, "deleted", [](Site& site, Element* element) {
        return site.doc->deleteElementAndChildren(element->getId());
    });
}

// ---- Components
Call exchangeType(Dice* dice, const Target& target, Targets*) {
    const char* type = dice->flip() ? "Large" : "Small";
    return change<FamilyInstance>(target, type, [=](Site& site, FamilyInstance* component) {
        // The type is searched for in the component's own family, which need not have one of this
        // name.
        const ElementType* other = Drawing(site.doc.get()).findType(component->getFamInstFamily()->getName(), type);
        return other ? changeType(component, other) : Err_NotApplicable;
    });
}
Call giveHeight(Dice* dice, const Target& target, Targets*) {
    // From 1 to 3.5 in steps of 0.5.
    const double height = 1 + 0.5 * dice->roll(6);
    return change<FamilyInstance>(target, format("height %g", height), [=](Site& site, FamilyInstance* component) {
        return setNamedValue(site, component, "Height", height);
    });
}
// The offset may be 0, which puts a component back on its host after an earlier call has lifted
// it.
Call liftOff(Dice* dice, const Target& target, Targets*) {
    return setValue<FamilyInstance>(target, "off its host by", INSTANCE_FREE_HOST_OFFSET_PARAM, 0.25 * dice->roll(5));
}
Call flip(Dice* dice, const Target& target, Targets*) {
    const bool isX = dice->flip();
    return change<FamilyInstance>(target, isX ? "hinges flipped" : "flipped", [=](Site&, FamilyInstance* component) {
        isX ? component->flipX() : component->flipY();
        return Err_Success;
    });
}
Call raiseSill(Dice* dice, const Target& target, Targets*) {
    return setValue<FamilyInstance>(target, "sill at", INSTANCE_SILL_HEIGHT_PARAM, 0.5 * dice->roll(6));
}
Call changeHost(Dice* dice, const Target& target, Targets* targets) {
    // Any target may be picked here. Whether it is a wall that can take the component is only
    // decided when the call is made.
    const std::string host = dice->pick(*targets).name;
    const XYZ point(dice->roll(20), dice->roll(16), 0);
    return change<FamilyInstance>(target, "into " + host, [=](Site& site, FamilyInstance* component) {
        // The wall may have been moved or lengthened earlier in the same transaction, and its
        // curve is read below.
        EarlierCalls::settle(site.doc.get());
        const auto* wall = site.get<VWall>(host);
        const auto* type = wall ? site.doc->getElementAs<HostObjAttr>(wall->getTypeId()) : nullptr;
        if (!type || type->hasCurtainGrid())
            return Err_NotApplicable;
        // The random point need not be on the wall. It only selects a place along it, the one
        // closest to the point.
        double param = 0;
        wall->getCurve()->closestPoint(point, nullptr, &param);
        component->changeHost(wall->getId(), param);
        return Err_Success;
    });
}

// ---- Members and walls
Call moveEnd(Dice* dice, const Target& target, Targets*) {
    const int end = dice->roll(2);
    // From -4 to 4, so the end may also be drawn in or stay where it is.
    const double growth = dice->roll(9) - 4;
    return change<Element>(target, format("end %d longer by %g", end, growth), [=](Site& site, Element* element) {
        EarlierCalls::settle(site.doc.get());
        CurveDriver* driver = element->getCurveDriverForWrite();
        const GCurve* curve = driver ? driver->getCurve() : nullptr;
        if (!curve)
            return Err_NotApplicable;
        // The direction leads from the other end to this one, so a positive growth lengthens at
        // either end. For a line from x = 0 to x = 10, a growth of 3 takes end 0 to -3 and end 1
        // to 13. A growth of -4 takes end 1 of a line that is 3 long past its start, to -1.
        const XYZ tip = curve->getEnd(end), way = (tip - curve->getEnd(1 - end)).unit();
        return driver->setLineEnd(element, end, tip + growth * way);
    });
}
Call raiseEnd(Dice* dice, const Target& target, Targets*) {
    return setValue<FamilyInstance>(target, "start at", STRUCTURAL_BEAM_END0_ELEVATION, 0.5 * dice->roll(4));
}
Call raiseTop(Dice* dice, const Target& target, Targets*) {
    // From -1.5 to 1.5, so the top may be above or below its level.
    return setValue<FamilyInstance>(target, "top at", FAMILY_TOP_LEVEL_OFFSET_PARAM, 0.5 * (dice->roll(7) - 3));
}
Call thicken(Dice* dice, const Target& target, Targets*) {
    // Thick in two of three cases. The name of the type is also its key in the site's ids.
    const char* type = dice->roll(3) ? "thick" : "thin";
    return change<HostObj>(target, type,
                           [=](Site& site, HostObj* host) { return Drawing::changeType(host, site.ids[type]); });
}
Call giveWallHeight(Dice* dice, const Target& target, Targets*) {
    const double height = 8 + dice->roll(5);
    return change<VWall>(target, format("height %g", height),
                         [=](Site&, VWall* wall) { return wall->setHeight(height); });
}
Call flipWall(Dice*, const Target& target, Targets*) {
    return change<VWall>(target, "flipped", [=](Site& site, VWall* wall) {
        wall->flip_(site.doc.get());
        return Err_Success;
    });
}
Call raiseHost(Dice* dice, const Target& target, Targets*) {
    const double height = 0.5 * dice->roll(5);
    return change<HostObj>(target, format("raised to %g", height), [=](Site&, HostObj* host) {
        // What isn't a SketchedHost is taken for a wall. So this may only be offered for walls and
        // slabs, as in kOptions.
        if (auto* slab = asKindOf<SketchedHost>(host))
            return slab->setHeightAboveLevel(height);
        asKindOf<VWall>(host)->setHeightAboveLevel(height);
        return Err_Success;
    });
}

Call moveEdge(Dice* dice, const Target& target, Targets*) {
    // Edges 1 and 3 are moved along x, 0 and 2 along y. In a rectangle whose edge 0 runs along x,
    // each is thus moved at right angles to itself.
    const int edge = dice->roll(4);
    const double way = dice->pick(kSteps);
    return change<SketchedHost>(target, format("edge %d moved by %g", edge, way), [=](Site&, SketchedHost* host) {
        auto* sketch = asKindOf<VarSketch>(host->getSketch());
        return !sketch ? Err_NotApplicable
                       : Drawing::move(sketch->getCurveElem(edge), edge % 2 ? XYZ(way, 0, 0) : XYZ(0, way, 0));
    });
}

// ---- Pipes, glass and rooms
Call lengthenPipe(Dice* dice, const Target& target, Targets*) {
    const double growth = dice->pick(kSteps);
    return change<MEPCurve>(target, format("longer by %g", growth), [=](Site& site, MEPCurve* pipe) {
        // The ends are read next, and earlier calls in the transaction may still have to move
        // them.
        EarlierCalls::settle(site.doc.get());
        const XYZ start = pipe->getEnd(0), end = pipe->getEnd(1);
        // Only the second end moves, along the pipe: from x = 0 to x = 10 with a growth of -3 it
        // ends at 7.
        pipe->setEnds(start, end + growth * (end - start).unit());
        return Err_Success;
    });
}
Call moveGridLine(Dice* dice, const Target& target, Targets*) {
    const double distance = 1 + dice->roll(7);
    return change<CurtainGridLine>(target, format("at %g", distance),
                                   [=](Site&, CurtainGridLine* line) { return line->setDistance(distance); });
}
Call giveRoomHeight(Dice* dice, const Target& target, Targets*) {
    const double height = 7 + dice->roll(4);
    return change<RoomElem>(target, format("height %g", height),
                            [=](Site&, RoomElem* room) { return room->setHeight(height); });
}

// ---- Levels, phases and types
Call changeLevel(Dice* dice, const Target& target, Targets*) {
    // One of levels 0 to 2, possibly the one the component is already on.
    const std::string level = "level " + std::to_string(dice->roll(3));
    return change<FamilyInstance>(target, "to " + level, [=](Site& site, FamilyInstance* component) {
        const ElementIdParameterValue id(site.ids[level]);
        // Checked first, so that a component whose level can't be set counts as not applicable and
        // not as refused.
        return component->isParameterModifiable(FAMILY_LEVEL_PARAM)
                   ? component->setParameterValue(FAMILY_LEVEL_PARAM, &id)
                   : Err_NotApplicable;
    });
}
Call demolish(Dice*, const Target& target, Targets*) {
    return change<Element>(target, "demolished", [](Site& site, Element* element) {
        element->setPhaseDemolished_(site.ids["later phase"]);
        return Err_Success;
    });
}
Call moveToOption(Dice* dice, const Target& target, Targets*) {
    const char* option = dice->flip() ? "built option" : "other option";
    return change<Element>(target, std::string("to the ") + option, [=](Site& site, Element* element) {
        element->setDesignOptionId(site.ids[option]);
        return Err_Success;
    });
}
Call widenType(Dice* dice, const Target& target, Targets*) {
    const double width = 2 + 0.5 * dice->roll(5);
    return change<FamilyInstance>(target, format("width of its type %g", width),
                                  [=](Site& site, FamilyInstance* component) {
                                      // The width is set on the type that the component has at
                                      // this time, so it concerns other components of that type as
                                      // well.
                                      return setNamedValue(site, component->getMasterFamilySymbol(), "Width", width);
                                  });
}
Call thickenLayers(Dice* dice, const Target& target, Targets*) {
    const double width = 0.4 + 0.2 * dice->roll(4);
    return change<HostObj>(target, format("layers of its type %g", width), [=](Site& site, HostObj* host) {
        auto* type = site.doc->getElementAs<HostObjAttr>(host->getTypeId());
        // A copy of the layers is changed. Nothing happens to the type until it is set below, and
        // that may be refused.
        CompoundStructure layers = type->getCompoundStructure();
        if (layers.getLayersForWrite().empty())
            return Err_NotApplicable;
        layers.getLayersForWrite()[0].m_width = width;
        return type->setCompoundStructure(layers);
    });
}

// ---- Rows and groups
Call giveCount(Dice* dice, const Target& target, Targets*) {
    // From 2 to 5 members, so a row may grow, shrink or keep its count.
    const int count = 2 + dice->roll(4);
    return change<BaseArray>(target, format("%d members", count),
                             [=](Site&, BaseArray* row) { return row->setCount(count); });
}
Call giveSpacing(Dice* dice, const Target& target, Targets*) {
    return setValue<BaseArray>(target, "spacing", ARRAY_DISTANCE, 1 + dice->roll(6));
}
Call placeAgain(Dice* dice, const Target& target, Targets* targets) {
    const Motion motion = Motion::roll(dice, 40);
    const std::string copy = target.name + " again";
    // The new group is a target like the first one, so it can be moved, deleted or placed again
    // itself.
    targets->push_back({copy, Thing::Group});
    return {target.name + ": placed again, " + motion.getName(), [=, name = target.name](Site& site) {
                auto* group = site.get<ElementGroup>(name);
                if (!group)
                    return Err_NotApplicable;
                // The place of the new group comes from the motion's transform, while the first
                // group stays where it is.
                const ElementGroup* other = group->place(motion.getTransform());
                site.note(copy, other);
                return other ? Err_Success : Err_Failure;
            }};
}

struct Option {
    std::set<Thing::Kind> kinds;  // for all if empty
    Call (*roll)(Dice*, const Target&, Targets*);
};
// Each entry that fits has the same chance, so slide is listed twice to come up twice as often.
// Seven entries fit all kinds. A tag, which is in no other entry, slides in 2 of 7 cases.
const Option kOptions[] = {
    {{}, slide},
    {{}, slide},
    {{}, moveAnywhere},
    {{}, moveTogether},
    {{}, moveOutOfReach},
    {{}, copy},
    {{}, remove},
    {{Thing::Wall, Thing::Insert, Thing::Slab, Thing::Component, Thing::Member, Thing::Pipe, Thing::Other}, repeat},
    {{Thing::Wall, Thing::Insert, Thing::Slab, Thing::Component, Thing::Pipe, Thing::Other}, pasteUpstairs},
    {{Thing::Insert, Thing::Component}, exchangeType},
    {{Thing::Insert, Thing::Component}, giveHeight},
    {{Thing::Component}, liftOff},
    {{Thing::Insert}, flip},
    {{Thing::Insert}, raiseSill},
    {{Thing::Insert}, changeHost},
    {{Thing::Wall, Thing::Member}, moveEnd},
    {{Thing::Member}, raiseEnd},
    {{Thing::Member}, raiseTop},
    {{Thing::Wall, Thing::Slab}, thicken},
    {{Thing::Wall, Thing::Slab}, raiseHost},
    {{Thing::Wall}, giveWallHeight},
    {{Thing::Wall}, flipWall},
    {{Thing::Slab}, moveEdge},
    {{Thing::Pipe}, lengthenPipe},
    {{Thing::GridLine}, moveGridLine},
    {{Thing::Room}, giveRoomHeight},
    {{Thing::Component}, changeLevel},
    {{Thing::Wall, Thing::Insert, Thing::Component, Thing::Member}, demolish},
    {{Thing::Wall, Thing::Slab, Thing::Component, Thing::Member, Thing::Pipe}, moveToOption},
    {{Thing::Insert, Thing::Component}, widenType},
    {{Thing::Wall, Thing::Slab}, thickenLayers},
    {{Thing::Row}, giveCount},
    {{Thing::Row}, giveSpacing},
    {{Thing::Group}, placeAgain},
};

Call loadNewVersion() {
    return {"new version of the desks", [](Site& site) { return Drawing(site.doc.get()).load(site.pathOf("Desk")); }};
}
Call rollLevelHeight(Dice* dice) {
    const int level = dice->roll(3);
    // Up to 1.5 above or below 10 times the number: level 2 gets 18.5 to 21.5. Neighbors that are
    // set here stay at least 7 apart, as with 1.5 and 8.5, so they can't change places.
    const double height = 10 * level + 0.5 * (dice->roll(7) - 3);
    return {format("level %d to %g", level, height), [=](Site& site) { return raiseLevel(site, level, height); }};
}

}  // namespace

Call rollCall(Dice* dice, Targets* targets) {
    // Calls without a target come first: one in ten changes a level, and of the rest one in twenty
    // loads the family again, then one in twenty joins. About 81 of 100 calls are left for the
    // targets.
    if (dice->roll(10) == 0)
        return rollLevelHeight(dice);
    if (dice->roll(20) == 0)
        return loadNewVersion();
    if (dice->roll(20) == 0)
        return {"joined", [](Site& site) { return autoJoin(site.doc.get(), true, {}); }};
    // A copy and not a reference, because options such as copy add to the targets while they still
    // read this one, and the vector may move its elements then.
    const Target target = dice->pick(*targets);
    std::vector<const Option*> fitting;
    for (const Option& option : kOptions)
        if (option.kinds.empty() || option.kinds.contains(target.kind))
            fitting.push_back(&option);
    // There is something to pick for every kind, since some options fit all of them.
    return dice->pick(fitting)->roll(dice, target, targets);
}
