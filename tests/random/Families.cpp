// Random families: in their own document, and loaded into a building, where their components have their own values and
// are moved, turned, mirrored and copied.
#include "Components.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Text3dElem.h"
#include "NestedParts.h"
#include "Subjects.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>
#include <fstream>

namespace {

// These names are shared by the expected state and the documents. `kOtherFamily` is no key of
// `State::types`: in `Component::type` it marks a component that has left the drawn family, and
// `exchangeType` also passes it to `findNestedPart`.
constexpr const char *kFirstType = "First", *kSecondType = "Second", *kOtherFamily = "Part";

// What is expected of one named component in the building. The repetition comes from `Repeated`,
// and `listRepeated` turns it into single components that have their own `place`.
struct Component : Repeated {
    std::string type = kFirstType;  // `kOtherFamily` if it was given one from there
    Trf place;
    std::map<int, double> own;  // values that can differ from component to component

    bool isOfOtherFamily() const { return type == kOtherFamily; }
    // The motion is multiplied from the left, so it acts in the coordinates of the building, after
    // whatever had placed the component before.
    bool transform(const Motion& motion) {
        place = motion.getTransform() * place;
        return true;
    }
};
// The expected side of a story: the first function of a change updates it, the second does the
// same to the real document, and the findings of both are compared by name.
struct State {
    std::map<std::string, Values> types;
    std::string current;                          // type, in the family
    std::map<std::string, Component> components;  // in a building
    std::set<int> pieces;                         // the constructions that were drawn
};

// Layers the values: first those of the type, then the component's own over them, then whatever
// the family calculates from both. The component must not be of the other family, because `at`
// throws for a type that isn't in `state.types`.
Values valuesOf(const RandomFamily& family, const State& state, const Component& component) {
    Values values = state.types.at(component.type);
    for (const auto& [parameter, value] : component.own)
        values.all[parameter] = value;
    family.calculate(&values);
    // A negative determinant means an odd number of mirrorings. Two mirrorings cancel each other
    // out and leave a turned component that isn't mirrored.
    values.isMirrored = component.place.det() < 0;
    return values;
}

// Appends, so that several constructions, nested parts or repeated copies can add to the findings
// of the same owner.
void addTo(Findings* expected, const std::string& owner, const ExpectedShape& shape) {
    std::ranges::copy(shape.solids, std::back_inserter(expected->solids[owner]));
    std::ranges::copy(shape.outlets, std::back_inserter(expected->outlets[owner]));
}

// The constructions as pieces of a story. `family` must outlive it.
RandomStory<State> makeStory(const RandomFamily& family, bool isLoaded) {
    RandomStory<State> story;
    story.start.current = kFirstType;
    // This is a copy, so setting `isLoaded` leaves `family.drawn` as it was rolled.
    Values& values = story.start.types[kFirstType] = family.drawn;
    values.isLoaded = isLoaded;
    story.begin = [&](Site& site) { site.change([&] { family.begin(site); }); };
    for (const Construction& construction : family.constructions) {
        auto& piece = story.pieces.emplace_back();
        piece.name = construction.name;
        piece.needs = construction.needs;
        // The index of the piece is also the index of its construction, since the loop adds one
        // piece per construction. `loadNewVersion` relies on this when it looks up
        // `family.constructions[piece]`.
        piece.enter = [piece = static_cast<int>(story.pieces.size()) - 1](State* state) {
            state->pieces.insert(piece);
        };
        piece.draw = [&](Site& site) {
            Sheet sheet(site);
            construction.draw(sheet);
        };
        // A construction must be possible with all types, not just the current one, because a
        // later change can choose another type. In a building it must also be possible with the
        // own values of the components.
        piece.fits = [&](const State& state) {
            return std::ranges::all_of(state.types, [&](const auto& type) { return construction.fits(type.second); }) &&
                   std::ranges::all_of(state.components, [&](const auto& component) {
                       return component.second.isOfOtherFamily() ||
                              construction.fits(valuesOf(family, state, component.second));
                   });
        };
        // `isLoaded` is captured by value because it is a parameter of `makeStory`, which has
        // returned by the time this runs. The references to the family and its construction remain
        // valid as long as the family does.
        piece.expect = [&, isLoaded](const State& state, Findings* expected) {
            if (!isLoaded)
                addTo(expected, "family", construction.expect(state.types.at(state.current)));
            // Components of the other family show nothing of these constructions. `tryInBuilding`
            // adds their shape in `story.expect`.
            for (const auto& [name, component] : state.components) {
                if (component.isOfOtherFamily())
                    continue;
                ExpectedShape shape;
                // The values are worked out for each repeated copy and not once for the component,
                // since `valuesOf` takes the mirroring from the copy's own place.
                for (const Component& each : listRepeated(state, component, kNoFace))
                    shape.add(construction.expect(valuesOf(family, state, each)), each.place);
                addTo(expected, name, shape);
            }
        };
    }
    return story;
}

// Changes expected values. The family calculates again even if `changed` is empty, so dependent
// values match afterwards. The overload further down sets the values in a document.
void setValues(const RandomFamily& family, Values* values, const std::map<int, double>& changed) {
    for (const auto& [parameter, value] : changed)
        values->all[parameter] = value;
    family.calculate(values);
}

// For the names of changes and for faults: the values 2.5 and 1 of parameters A and B become "A =
// 2.5, B = 1". The keys are indices into `family.parameters`.
std::string say(const RandomFamily& family, const std::map<int, double>& values) {
    std::string text;
    for (const auto& [parameter, value] : values)
        text += AString::format("%s%s = %g", text.empty() ? "" : ", ", family.parameters[parameter].name.c_str(), value)
                    .c_str();
    return text;
}

// ---- In the family --------------------------------------------------------------------------------------------------
Findings lookAtFamily(const Site& site) {
    Findings found;
    ExpectedShape shape;
    for (const ElementId id : site.doc->getAllElementIds()) {
        const Element* element = site.doc->getElement(id);
        // A sweep counts if it is solid and stands alone. One that belongs to a combination is
        // left out, because the combination is counted itself and its solids would otherwise be
        // found twice. For other elements, the kind decides.
        const auto* form = asKindOf<GenSweep>(element);
        if (element->getFamilyId() == site.doc->getOwnerFamilyId() &&
            (form ? !form->isVoid() && !form->getCombinationId().isValid()
                  : asKindOf<GeomCombination>(element) || asKindOf<Text3dElem>(element) ||
                        asKindOf<FamilyInstance>(element)))
            std::ranges::copy(findSolids(element), std::back_inserter(shape.solids));
        // Outlets are collected from all elements, including those whose solids were passed over
        // above.
        std::ranges::copy(findOutlets(element), std::back_inserter(shape.outlets));
    }
    addTo(&found, "family", shape);
    return found;
}

// Values of the current type.
RandomStory<State>::Change changeFamily(const RandomFamily& family, const std::map<int, double>& values) {
    // The functions keep a copy of the values but a reference to the family, which must therefore
    // outlive the change. An empty set of values makes the first function return false, as there
    // is nothing to change.
    return {say(family, values),
            [=, &family](State* state) {
                setValues(family, &state->types[state->current], values);
                return !values.empty();
            },
            [=, &family](Site& site, const State&) {
                return site.doc->getOwnerFamilyBase()->setValues(family.store(Sheet(site), values));
            }};
}
// It starts with the values of the current one.
RandomStory<State>::Change addType(const std::string& name) {
    return {"add " + name,
            [=](State* state) {
                // Inserting into a `std::map` leaves references to its other entries valid, so the
                // copy can be made in one statement. `current` may change only afterwards, because
                // it names the type that is copied.
                state->types[name] = state->types[state->current];
                state->current = name;
                return true;
            },
            [=](Site& site, const State&) { return site.doc->getOwnerFamilyBase()->addType(name.c_str()); }};
}
RandomStory<State>::Change chooseType(const std::string& name) {
    return {"choose " + name,
            [=](State* state) {
                // `types` may lack the name if the change that adds the type has not been applied.
                // The result is then false, although `current` has already been set.
                state->current = name;
                return state->types.contains(name);
            },
            [=](Site& site, const State&) {
                FamilyBase* family = site.doc->getOwnerFamilyBase();
                int index = -1;
                family->getFamilyTypeTable()->exists(name.c_str(), &index);
                return family->setCurrentType(index);
            }};
}

// Rolls the drag at once, so that the state and the document get the same one. `dragged` refers to
// an entry of `family->draggables`, which must stay in place until the story has been tried.
RandomStory<State>::Change rollDrag(RandomFamily* family) {
    constexpr double kWays[] = {0.5, 1, -0.5, 2, -0.25};
    Dice& dice = family->dice;
    const Draggable& dragged = dice.pick(family->draggables);
    XYZ way;
    // A single axis gets a way that isn't zero, without rolling for it. With several axes, each is
    // left at zero one time in three, so drags along one axis and diagonal ones both occur.
    for (const int axis : dragged.axes)
        way[axis] = dragged.axes.size() == 1 || dice.roll(3) ? dice.pick(kWays) : 0;
    return {AString::format("drag %s by %g %g %g", dragged.name.c_str(), way.x, way.y, way.z).c_str(),
            [=, &dragged](State* state) {
                // What is dragged exists only once its construction has been drawn.
                if (!state->pieces.contains(dragged.piece))
                    return false;
                // The check also carries out the drag: `follow` changes the values of a type and
                // tells whether there was room. All types must have room, and `follow` is told
                // which one is current. It stops at the first type without room, so after a false
                // some types may have been changed and others not.
                return std::ranges::all_of(state->types, [&](auto& type) {
                    const bool hasRoom = dragged.follow(way, state->pieces, type.first == state->current, &type.second);
                    family->calculate(&type.second);
                    return hasRoom;
                });
            },
            [=, &dragged](Site& site, const State&) { return Drawing::move(site.get(dragged.name), way); }};
}

// Gives all nested parts the type of another family, which looks the same.
void exchangeParts(Site& site, Drawing* author, const std::string& name) {
    const ElementType* other = findNestedPart(site, author, name);
    for (const ElementId id : author->paper->getAllElementIds()) {
        auto* part = author->paper->getElementAs<FamilyInstance>(id);
        // Parts inside other parts have a super instance. They are left alone, and only those
        // placed directly in the family are exchanged.
        const bool isOwn = part && !part->getSuperInstanceId().isValid();
        const auto* type = isOwn ? author->paper->getElementAs<ElementType>(part->getTypeId()) : nullptr;
        // Reads `type` without a check, so it must be called after the test for null in the
        // condition below.
        const auto isAlike = [&](const char* known) { return type->getSymbolFamilyBase()->getName() == known; };
        if (type && part->getFamilyId() == author->paper->getOwnerFamilyId() &&
            std::ranges::any_of(kPartNames, isAlike))
            site.expect(changeType(part, other), "changeType");
    }
}
// The expected state stays the same, since the other parts look like the ones they replace. Any
// difference that is found afterwards comes from the exchange.
RandomStory<State>::Change exchangeParts(const std::string& name) {
    return makeSetting<State>(
        "all parts become " + name, [](State*) {},
        [=](Site& site) {
            Drawing author(site.doc.get());
            exchangeParts(site, &author, name);
            return Err_Success;
        });
}

// ---- In a building --------------------------------------------------------------------------------------------------
Findings lookAtComponents(const Site& site) {
    Findings found;
    // `listRepeated` also gives the repeated copies of a component. Their solids and outlets go
    // under the component's name, just as `piece.expect` gathers them. Named elements that are no
    // family instances are skipped.
    for (const auto& [name, id] : site.ids)
        for (const ElementId each : listRepeated(site, name))
            if (const auto* component = site.doc->getElementAs<FamilyInstance>(each)) {
                Arr<const FamilyInstance*> all;  // with its shared parts
                component->addAllInstances(nullptr, &all);
                for (const FamilyInstance* part : all)
                    addTo(&found, name, {findSolids(part), findOutlets(part)});
            }
    return found;
}

// A catalogue with all values that differ from type to type.
void writeCatalog(const RandomFamily& family, const State& state, const AString& path) {
    // The heading and the rows go through the same `writeRow`, so the choice of columns is made in
    // one place and the cells stay below their headings.
    std::ofstream catalog(path.c_str());
    const auto writeRow = [&](const std::string& name, const auto& writeCell) {
        catalog << name;
        for (size_t i = 0; i < family.parameters.size(); ++i)
            if (const Parameter& parameter = family.parameters[i];
                !parameter.formula && !parameter.isOfInstance && parameter.kind != Parameter::Choice)
                catalog << "," << writeCell(parameter, static_cast<int>(i));
        catalog << "\n";
    };
    // A heading names the kind and unit after the parameter: a length called Width becomes "Width
    // [length mm]". Switches and other kinds have the bare name.
    writeRow("Name", [](const Parameter& parameter, int) {
        return parameter.name + (parameter.kind == Parameter::Length  ? " [length mm]"
                                 : parameter.kind == Parameter::Angle ? " [angle °]"
                                                                      : "");
    });
    for (const auto& [name, values] : state.types)
        writeRow(name, [&](const Parameter& parameter, int index) {
            // Lengths are kept in feet and the heading promises millimetres, so 0.5 is written as
            // 152.4. Angles and numbers are written as they are.
            const double value = values[index] * (parameter.kind == Parameter::Length ? 304.8 : 1);
            // The formatted text is a temporary object. Making a `std::string` here copies it
            // before it is gone.
            return std::string(parameter.kind == Parameter::Switch ? value ? "Yes" : "No"
                                                                   : AString::format("%.10g", value).c_str());
        });
}

// The path of the catalogue may be empty.
void placeInBuilding(Site& site, const XYZ& point, const AString& catalog) {
    // The family must be saved before its document is replaced, since the building loads it from
    // this file. `loadNewVersion` opens the same file again later.
    site.expect(DocumentFile::saveAs(site.doc.get(), site.pathOf("Random")), "saveAs");
    site.doc.reset(new ADocument);
    // The noted ids belong to the family document and would mean other elements in the new one.
    site.ids.clear();
    // Made after the reset, because it works on the document it is given here.
    Drawing drawing(site.doc.get());
    site.change([&] {
        initStyleSettings(site.doc.get(), UnitSystem::Metric);
        drawing.addLevel(0);
    });
    const AString path = site.pathOf("Random");
    site.expect(catalog.isEmpty() ? drawing.load(path) : drawing.loadWithCatalog(path, catalog), "load");
    // The name must be the key that `tryInBuilding` uses in `story.start.components`, as the
    // findings are compared under it.
    site.change([&] { site.note("component", drawing.place(drawing.findType("Random", kFirstType), point)); });
}

// Sets values in a document. `element` receives them, while `type` serves to find the parameters
// and the family: for values of a type both are the same element, for a component's own values
// they differ. It stops at the first error and returns it.
Err setValues(const RandomFamily& family, Drawing* drawing, Element* element, const ElementType* type,
              const std::map<int, double>& values) {
    for (const auto& [parameter, value] : values) {
        const Parameter& changed = family.parameters[parameter];
        const ParamStorage stored = changed.store(value, *drawing->paper, type->getSymbolFamilyBase());
        if (const Err err = element->setParameterValue(drawing->findParameter(type, changed.name.c_str()),
                                                       ParameterValue::create(stored).get()))
            return err;
    }
    return Err_Success;
}
bool isOfType(const Parameter& parameter) { return !parameter.isOfInstance; }
bool isOfComponent(const Parameter& parameter) { return parameter.isOfInstance; }

// For another type of the drawn family. All constructions can exist with them.
std::map<int, double> rollTypeValues(RandomFamily* family, bool hasChoices) {
    constexpr int kNumTries = 20;
    for (int i = 0; i < kNumTries; ++i) {
        const std::map<int, double> values = family->rollValues([=](const Parameter& parameter) {
            return isOfType(parameter) && (hasChoices || parameter.kind != Parameter::Choice);
        });
        Values all = family->drawn;
        setValues(*family, &all, values);
        if (std::ranges::all_of(family->constructions,
                                [&](const Construction& construction) { return construction.fits(all); }))
            return values;
    }
    return {};
}
RandomStory<State>::Change changeTypeValues(const RandomFamily& family, const std::string& name,
                                            const std::map<int, double>& values) {
    return {name + ": " + say(family, values),
            [=, &family](State* state) {
                setValues(family, &state->types[name], values);
                return !values.empty();
            },
            [=, &family](Site& site, const State&) {
                Drawing drawing(site.doc.get());
                ElementType* type = drawing.findType("Random", name.c_str());
                // The type is both the element to change and the place to look up its parameters.
                return setValues(family, &drawing, type, type, values);
            },
            values.size() == 1};
}
RandomStory<State>::Change changeOwnValues(const RandomFamily& family, const std::string& name,
                                           const std::map<int, double>& values) {
    // Components of the other family lack these parameters, so the change returns false for them,
    // as it does if there are no values.
    auto change = changeComponent<State>(
        name, say(family, values),
        [=](const State&, Component* component) {
            for (const auto& [parameter, value] : values)
                component->own[parameter] = value;
            return !values.empty() && !component->isOfOtherFamily();
        },
        [=, &family](Site& site, const State& state) {
            Drawing drawing(site.doc.get());
            // This change doesn't alter the type, so the state names the right one for looking up
            // the parameters.
            const ElementType* type = drawing.findType("Random", state.components.at(name).type.c_str());
            return setValues(family, &drawing, site.get(name), type, values);
        });
    change.isOneCall = values.size() == 1;
    return change;
}
// The point by which components are placed.
XYZ getOrigin(const State& state, const Component& component) {
    // The origin of the first type stands for all types, and `loadNewVersion` gives them all the
    // same one. Its height is ignored. The other family is placed by its own zero point.
    const XYZ& origin = state.types.at(kFirstType).origin;
    return component.isOfOtherFamily() ? XYZ() : XYZ(origin.x, origin.y, 0);
}
// The point at which the component was placed stays where it is, even if the two families have
// different origins.
RandomStory<State>::Change exchangeType(const std::string& name, const std::string& type) {
    return changeComponent<State>(
        name, "becomes " + type,
        [=](const State& state, Component* component) {
            const bool wasOther = component->isOfOtherFamily();
            // Must be read before the type changes, because `getOrigin` depends on it.
            const XYZ formerOrigin = getOrigin(state, *component);
            component->type = type;
            // Shifts in the component's own coordinates, so it also works if the component is
            // turned or mirrored. With a former origin of (2, 0, 0), a new one of zero and a place
            // moved by 10 along x, the new place is moved by 12: the origin was at 10 + 2 and is
            // now at 12 + 0.
            component->place = component->place * Trf::translation(formerOrigin - getOrigin(state, *component));
            // Own values belong to the parameters of one family. They are dropped on the way to
            // the other family and on the way back, but survive a change between the first and
            // second type.
            if (wasOther != component->isOfOtherFamily())
                component->own.clear();
            return true;
        },
        [=](Site& site, const State&) {
            Drawing drawing(site.doc.get());
            return changeType(site.get(name), type == kOtherFamily ? findNestedPart(site, &drawing, type)
                                                                   : drawing.findType("Random", type.c_str()));
        });
}
// A new version of the family has one more parameter and plane, and other values of the first type. It may also have
// another origin, and free planes that were moved.
struct Version {
    // Names the folder of the version, so it must differ between the versions of a story.
    int number;
    // For the first type, by the index of the parameter. The other types in the file keep their
    // values.
    std::map<int, double> values;
    // The answer given when the family is loaded again: whether the types in the building take the
    // values from the file.
    bool overwritesValues;
    int originAxis = -1, originPlane = 0;  // an axis of -1 keeps the origin
    // One distance for each axis. Zero leaves the free planes of that axis alone.
    XYZ wayOfFree = {};
    std::string parts = {};  // the family that all nested parts get instead of theirs
};
Version rollVersion(RandomFamily* family, int number) {
    Dice& dice = family->dice;
    Version version{number, rollTypeValues(family, true), dice.flip()};
    // One version in three gets another origin. It can be only a plane that is tied to the first
    // one with the drawn values.
    if (dice.roll(3) == 0) {
        version.originAxis = dice.roll(3);
        const auto& planes = family->getPlanes(version.originAxis);
        std::vector<int> tiedToFirst;
        for (size_t i = 0; i < planes.size(); ++i)
            if (planes[i].isTiedToFirst(family->drawn))
                tiedToFirst.push_back(static_cast<int>(i));
        version.originPlane = dice.pick(tiedToFirst);
    }
    if (dice.roll(3) == 0)
        version.wayOfFree = XYZ(0.5 * dice.roll(5), 0.5 * dice.roll(5), 0.5 * dice.roll(5)) - XYZ(1, 1, 1);
    if (family->canExchangeParts && dice.flip())
        version.parts = dice.pick(kPartNames);
    return version;
}
// Edits the opened family file and must run inside a change of that document. The order matters:
// the free planes move while the types still have their former values, and the first type gets its
// new values after that. `loadNewVersion` checks both situations beforehand.
void drawVersion(const RandomFamily& family, const Version& version, Drawing* author, Site& site) {
    const ADocument& doc = *author->paper;
    // The two planes are 1 apart, which is also the value of the new parameter, so the dimension
    // agrees with it from the start.
    const ElementId size = author->addParameter("Extra", 1);
    author->addDimension(author->addPlane(0, 100), author->addPlane(0, 101), {1, 0, 0})
        ->setSegParamId(author->evaluator, 0, size);
    for (const int axis : {0, 1, 2})
        for (const PlaneAt& plane : family.getPlanes(axis))
            if (RefPlane* free = plane.isFree && version.wayOfFree[axis] ? plane.find(doc) : nullptr)
                site.expect(Drawing::move(free, version.wayOfFree[axis] * vecGetBasis(axis)), "move");
    if (!version.parts.empty())
        exchangeParts(site, author, version.parts);
    FamilyBase* edited = doc.getOwnerFamilyBase();
    int first = -1;
    edited->getFamilyTypeTable()->exists(kFirstType, &first);
    // `setValues` below works on the current type, so the first type must be chosen before.
    site.expect(edited->setCurrentType(first), "setCurrentType");
    kvo::Map<ElementId, ParamStorage> stored;
    for (const auto& [parameter, value] : version.values)
        stored[edited->getDefaultParams()->lookup_(&doc, family.parameters[parameter].name.c_str())] =
            family.parameters[parameter].store(value, doc, edited);
    site.expect(edited->setValues(stored), "setValues");
}
// `typesInFile` holds the types as the family file was saved, not as they are in the building by
// now. The functions keep copies of it and of the version, but refer to the family and its plane.
RandomStory<State>::Change loadNewVersion(const RandomFamily& family, const Version& version,
                                          const std::map<std::string, Values>& typesInFile) {
    const PlaneAt* origin =
        version.originAxis < 0 ? nullptr : &family.getPlanes(version.originAxis)[version.originPlane];
    std::string name = "load again, " + (version.overwritesValues ? "First has " + say(family, version.values)
                                                                  : "types keep their values");
    if (origin)
        name += ", the origin is at " + origin->name + " while " + say(family, version.values);
    if (!version.parts.empty())
        name += ", all parts are " + version.parts;
    if (const XYZ& way = version.wayOfFree; !vecIsNull(way))
        name += AString::format(", free planes are moved by %g %g %g", way.x, way.y, way.z).c_str();
    return {name,
            [=, &family](State* state) {
                // The plane of the new origin exists only if its construction was drawn.
                if (origin && !state->pieces.contains(origin->piece))
                    return false;
                // Kept because the former origins are needed further down, after the types have
                // changed.
                const State former = *state;
                // Starts from the file and not from the building, because that is what the new
                // version is made of. The origin is set last, just as the document gets it in a
                // change of its own after `drawVersion`.
                Values first = typesInFile.at(kFirstType);
                first.wayOfFree = version.wayOfFree;
                setValues(family, &first, version.values);
                if (origin)
                    family.setOrigin(version.originAxis, version.originPlane, &first);
                // Only constructions that were drawn count here, whereas `rollTypeValues` asks for
                // all of them.
                const auto fits = [&](const Values& values) {
                    return std::ranges::all_of(state->pieces,
                                               [&](int piece) { return family.constructions[piece].fits(values); });
                };
                // Free planes are moved while the types in the file still have their former values.
                const auto fitsWhenMoved = [&](const auto& type) {
                    Values moved = type.second;
                    moved.wayOfFree = version.wayOfFree;
                    family.calculate(&moved);
                    return fits(moved);
                };
                // Up to here nothing in `state` has changed, so a version that doesn't fit leaves
                // it as it was.
                if (!fits(first) || !std::ranges::all_of(typesInFile, fitsWhenMoved))
                    return false;
                // If values are overwritten, changes made to the types in the building are lost:
                // all types come from the file, and the first has the values of the version.
                // Otherwise the types keep what they have in the building.
                if (version.overwritesValues) {
                    state->types = typesInFile;
                    state->types[kFirstType] = first;
                }
                // The moved planes and the origin belong to the family and not to its types, so
                // they apply even if the types keep their values. They replace those of an earlier
                // version instead of adding to them, as each version is made from the first file.
                for (auto& [type, values] : state->types) {
                    values.wayOfFree = first.wayOfFree;
                    values.origin = first.origin;
                    values.originPlanes = first.originPlanes;
                    family.calculate(&values);
                }
                // A new origin must not move the points at which components were placed, so the
                // places make up for the difference, as in `exchangeType`. This has to come after
                // the types have their new origin. Components of the other family get a shift of
                // zero.
                for (auto& [component, placed] : state->components)
                    placed.place =
                        placed.place * Trf::translation(getOrigin(former, placed) - getOrigin(*state, placed));
                return true;
            },
            [=, &family](Site& site, const State&) {
                // Opens the file written by `placeInBuilding`. Versions are saved to folders of
                // their own, so this file stays unchanged and later versions start from it too.
                const Owner<ADocument> file = DocumentFile::open(site.pathOf("Random")).document;
                Drawing author(file.get());
                site.change([&] { drawVersion(family, version, &author, site); }, file.get());
                if (origin)
                    site.change([&] { origin->makeOrigin(*file); }, file.get());
                const std::string folder = "version " + std::to_string(version.number);
                std::filesystem::create_directory(site.pathOf(folder).c_str());
                // The file is still called Random, the name by which `findType` looks for the
                // family.
                site.expect(DocumentFile::saveAs(file.get(), site.pathOf(folder + "/Random")), "saveAs");
                // The answer must be set before loading, which is when it is needed.
                setFamilyReloadAnswer({true, version.overwritesValues, false});
                return Drawing(site.doc.get()).load(site.pathOf(folder + "/Random"));
            }};
}
// Adds the values the family was drawn with to a fault, since the names of the changes tell only
// what was altered later.
TrialOutcome tryOut(const RandomFamily& family, const RandomStory<State>& story, int seed) {
    TrialOutcome outcome = tryOut(story, seed);
    std::map<int, double> drawn;
    for (size_t i = 0; i < family.parameters.size(); ++i)
        drawn[static_cast<int>(i)] = family.drawn[static_cast<int>(i)];
    if (!outcome.fault.empty())
        outcome.fault += "  drawn with " + say(family, drawn) + "\n";
    return outcome;
}

}  // namespace

// Tries the family in its own document, with changes rolled beforehand from the family's dice.
// They go into the story in the order in which they must happen, as some need the types that
// earlier ones add.
TrialOutcome tryInOwnDocument(RandomFamily* drawn, int seed) {
    RandomFamily& family = *drawn;
    Dice& dice = family.dice;
    RandomStory<State> story = makeStory(family, false);
    // The expected state has had this type from the start, but the document gets it only here.
    story.finish = [](Site& site) { site.expect(Drawing(site.doc.get()).addType(kFirstType), "addType"); };
    std::vector<std::string> types{kFirstType};
    for (int i = 0; i < 8; ++i) {
        // Dragging is tried first, one time in three if there is anything to drag. Otherwise 0
        // adds a type, 1 chooses one and 2 exchanges the parts. The rest change values, and so
        // does 2 if the parts can't be exchanged.
        const int what = dice.roll(8);
        if (!family.draggables.empty() && dice.roll(3) == 0) {
            story.changes.push_back(rollDrag(&family));
        } else if (what == 2 && family.canExchangeParts) {
            story.changes.push_back(exchangeParts(dice.pick(kPartNames)));
        } else if (what == 0) {
            // The number of the round keeps the names apart, though they may have gaps: "Type 0"
            // can be followed by "Type 3".
            types.push_back("Type " + std::to_string(i));
            story.changes.push_back(addType(types.back()));
        } else {
            story.changes.push_back(
                what == 1 ? chooseType(dice.pick(types))
                          : changeFamily(family, family.rollValues([](const Parameter&) { return true; })));
        }
    }
    story.look = lookAtFamily;
    return tryOut(family, story, seed);
}

// Draws the family, loads it into a building and changes its components there. The second type
// comes either from the family itself or from a catalogue beside it, and the expected state is the
// same for both.
TrialOutcome tryInBuilding(RandomFamily* drawn, int seed) {
    RandomFamily& family = *drawn;
    Dice& dice = family.dice;
    RandomStory<State> story = makeStory(family, true);
    const XYZ point(20 + dice.roll(9), 30 + dice.roll(9), 0);
    Component& component = story.start.components["component"];
    // Puts the origin of the family on the point: with an origin of (2, 1) and the point (25, 33),
    // the component is moved by (23, 32).
    component.place = Trf::translation(point - getOrigin(story.start, component));

    const bool hasCatalog = dice.roll(3) == 0;
    const std::map<int, double> values = rollTypeValues(&family, !hasCatalog);
    // The second type starts as a copy of the first, including `isLoaded`, and then gets its
    // rolled values.
    Values& second = story.start.types[kSecondType] = story.start.types[kFirstType];
    setValues(family, &second, values);
    // Refers to the story, the family and `hasCatalog` in this function, so the story must be
    // tried before the function returns, as it is below.
    story.finish = [&, values, point](Site& site) {
        AString catalog;
        if (hasCatalog) {
            // Here the family gets no types of its own. Both are rows of the catalogue, written
            // from the expected state at the start.
            catalog = site.pathOf("Types");
            writeCatalog(family, story.start, catalog);
        } else {
            Sheet sheet(site);
            site.expect(sheet.addType(kFirstType), "addType");
            site.expect(sheet.addType(kSecondType, family.store(sheet, values)), "addType");
        }
        placeInBuilding(site, point, catalog);
    };

    const std::array types{kFirstType, kSecondType};
    // Grows with the copies, so that later changes can also pick a copy and copy it again.
    std::vector<std::string> components{"component"};
    for (int i = 0; i < 8; ++i) {
        const std::string name = dice.pick(components), copy = "copy " + std::to_string(i);
        switch (dice.roll(10)) {
            case 0:
                // A new version needs the types to be in the family file, where `drawVersion`
                // looks for the first one. With a catalogue they aren't, so this round adds no
                // change.
                if (!hasCatalog)
                    story.changes.push_back(loadNewVersion(family, rollVersion(&family, i), story.start.types));
                break;
            case 1:
                // One time in four the component goes to the other family. Picking its current
                // type is possible too.
                story.changes.push_back(exchangeType(name, dice.roll(4) ? dice.pick(types) : kOtherFamily));
                break;
            case 2:
            case 3:
                story.changes.push_back(changeOwnValues(family, name, family.rollValues(isOfComponent)));
                break;
            case 4:
                // The same name twice moves the component itself, while the next case names a copy
                // as the target.
                story.changes.push_back(moveComponent<State>(name, name, Motion::roll(&dice), kNoFace));
                break;
            case 5:
                story.changes.push_back(moveComponent<State>(name, copy, Motion::roll(&dice), kNoFace));
                components.push_back(copy);
                break;
            case 6:
                story.changes.push_back(rollRepetition<State>(&dice, name, kNoFace));
                break;
            // The remaining three of ten rolls change the values of a type, which affects all of
            // its components except where they have own values.
            default:
                story.changes.push_back(changeTypeValues(family, dice.pick(types), family.rollValues(isOfType)));
        }
    }
    story.look = lookAtComponents;
    // Adds what the pieces leave out: components of the other family have the shape of a nested
    // part, whatever was drawn in the family. Their repeated copies count as well.
    story.expect = [](const State& state) {
        Findings expected;
        for (const auto& [name, component] : state.components)
            if (component.isOfOtherFamily()) {
                ExpectedShape shape;
                for (const Component& each : listRepeated(state, component, kNoFace))
                    shape.add(getPartShape(kPartSize), each.place);
                addTo(&expected, name, shape);
            }
        return expected;
    };
    return tryOut(family, story, seed);
}

// The seed determines both the family and the course of the trial, so the same seed repeats a
// fault. The family lives here because the story refers to it until the trial is over.
TrialOutcome tryFamilies(int seed) {
    RandomFamily family(seed);
    return tryInOwnDocument(&family, seed);
}
TrialOutcome tryLoadedFamilies(int seed) {
    RandomFamily family(seed);
    return tryInBuilding(&family, seed);
}
