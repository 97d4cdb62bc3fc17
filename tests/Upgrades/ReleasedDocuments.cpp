/*
 * Draws a set of small families and projects and saves each of them into one folder. Every
 * document is built on its own, and the drawing functions hand nothing to each other but the saved
 * files, which later ones load by path. That makes the order in drawReleasedDocuments binding: a
 * family must be saved before the first document that loads it. Drawing goes through `change`, one
 * transaction per step, while families are loaded between those steps. Any failed step ends the
 * program through `require`, so no document is saved after a failure in it.
 */
#include "ReleasedDocuments.h"

#include "Annora/IndependentTag.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPCurve.h"
#include "Family/Family.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "app/house/FrameFamilies.h"
#include "app/house/InsertFamily.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <functional>

namespace {

// Takes true for success. Many of the calls checked here return an error code that is zero on
// success, so callers negate them, while a placed element is passed as it is. The process is
// aborted at once, without unwinding or saving.
void require(bool isDone, const char* what) {
    if (isDone)
        return;
    std::fprintf(stderr, "%s failed\n", what);
    std::abort();
}
// Pointers and ids that later steps need are declared outside `work` and assigned within it.
void change(ADocument* doc, const std::function<void()>& work) {
    Transaction transaction({"Released", 0}, doc, "Draw");
    work();
    AString reason;
    require(!transaction.commit(&reason), reason.c_str());
}
void save(ADocument* doc, const std::string& path) { require(!DocumentFile::saveAs(doc, path.c_str()), path.c_str()); }

// Comes first in the first transaction of a family, before any parameter or plane. The project
// documents call initStyleSettings alone, as they have no owner family to set up.
void begin(ADocument* doc, ElementId category) {
    initStyleSettings(doc, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), category);
}

// A block of 1 x 1 x 1. Each part can have its own width, and types differ in height.
void drawBlock(const std::string& path) {
    ADocument doc;
    Drawing drawing(&doc);
    ElementId height;
    change(&doc, [&] {
        begin(&doc, OST_Furniture);
        const ElementId width = drawing.addParameter("Width", 1);
        height = drawing.addParameter("Height", 1);
        // Width belongs to the single instance, unlike Height. The shelf in the rack and the wide
        // desk in the flats depend on this.
        doc.getOwnerFamilyBase()->setInstanceParam(width, true);
        RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, 1);
        // These names are what sideOf later looks up on placed blocks. Without them the rack could
        // not constrain its parts.
        left->setReferenceName(FamilyPredefRef::Left);
        right->setReferenceName(FamilyPredefRef::Right);
        // The dimension ties the distance between the planes to Width, so a new value moves the
        // planes.
        drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
        VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                               {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
        // The outline runs through its corners in order, so curve 3 leads from (0, 1) back to (0,
        // 0) on the left, and curve 1 is the side at x = 1. Tying both to the planes makes the
        // block follow Width.
        drawing.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        drawing.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        ExtrusionElem* form = ExtrusionElem::create(&doc, outline, 0, 1);
        require(!PEP::bindProp(form, FORM_END_OFFSET, height), "bindProp");
        drawing.addType("Low");
        // "High" sets the height to 2.0, which moves the end of the extrusion. "Low" gives no
        // value of its own.
        drawing.addType("High", {{height, ParamStorage(2.0)}});
    });
    save(&doc, path);
}

// Uses the first reference of that kind, so the family of the part must have at least one. The
// result refers to the placed part and not to its family, as constraints between parts need.
GeomRef sideOf(const FamilyInstance* part, FamilyInstanceReferenceType::Enum side) {
    GeomRef ref;
    require(part->convertPickToGeomRef(*part->getReferences(side)[0], &ref), "getReferences");
    return ref;
}

// A plate from plane to plane, 9 apart. Two posts on it are spaced evenly, with a shelf that fits between them, a sign
// that keeps its distance from the second post, and a row of cups behind them.
void drawRack(const std::string& folder) {
    ADocument doc;
    Drawing drawing(&doc);
    // The id and the planes are needed again in the second transaction, after the block is loaded.
    ElementId cups;
    RefPlane *left = nullptr, *right = nullptr;
    change(&doc, [&] {
        begin(&doc, OST_Furniture);
        const ElementId width = drawing.addParameter("Width", 9);
        cups = drawing.addParameter("Cups", Owner<ParamDef>(new ParamDefInt), ParamStorage(3));
        left = drawing.addPlane(0, 0), right = drawing.addPlane(0, 9);
        drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
    });
    require(!drawing.load((folder + "/Block").c_str()), "load");
    // Creates a constraint along x between two references and locks its only segment. Without a
    // sketch the constraint gets an empty id for it. Lines of an outline are locked with their
    // sketch given, parts without one.
    const auto lock = [&](const GeomRef& from, const GeomRef& to, const Sketch* sketch = nullptr) {
        LinearConstraint::create(&doc, {from, to}, {1, 0, 0}, {0, 0, 1}, sketch ? sketch->getId() : ElementId())
            ->setSegLocked(drawing.evaluator, 0, true);
    };
    constexpr auto kLeft = FamilyInstanceReferenceType::Left, kRight = FamilyInstanceReferenceType::Right;
    change(&doc, [&] {
        const SketchPlane* floor = drawing.addSketchPlane(drawing.addPlane(2, 0));
        // Corners go from the front left round to the back left, so curve 1 is the side at `to`
        // and curve 3 the side at `from`. The locks below depend on this order.
        const auto addOutline = [&](double from, double to, double front) {
            return drawing.addSketch(floor,
                                     {{from, front, 0}, {to, front, 0}, {to, front + 1, 0}, {from, front + 1, 0}});
        };
        VarSketch* plate = addOutline(0, 9, 0);
        lock(Drawing::refTo(left), Drawing::refTo(plate->getCurveElem(3)), plate);
        lock(Drawing::refTo(right), Drawing::refTo(plate->getCurveElem(1)), plate);
        // The plate reaches from -0.5 up to 0, so parts placed at height 0 stand on top of it.
        ExtrusionElem::create(&doc, plate, -0.5, 0);
        const auto place = [&](const XYZ& point) {
            return asKindOf<FamilyInstance>(drawing.place(drawing.findType("Block", "Low"), point));
        };
        const FamilyInstance *post = place({3, 0, 0}), *secondPost = place({6, 0, 0}), *shelf = place({4, 0, 0});
        // The references lie at 0, 3, 6 and 9, which makes three equal segments of 3. With a width
        // of 12 the posts would have to move to 4 and 8.
        LinearConstraint::create(
            &doc, {Drawing::refTo(left), sideOf(post, kLeft), sideOf(secondPost, kLeft), Drawing::refTo(right)},
            {1, 0, 0}, {0, 0, 1})
            ->setSegsEqual(true);
        // The first post starts at 3 and is 1 wide, so the shelf placed at 4 touches it. Being
        // held at both ends, the shelf has to change its own width when the posts move apart.
        lock(sideOf(post, kRight), sideOf(shelf, kLeft));
        lock(sideOf(secondPost, kLeft), sideOf(shelf, kRight));
        // The second post ends at 7, so the sides of the sign are 0.5 and 1.5 away from it.
        // Locking both keeps the sign's width of 1 as well as its distance.
        VarSketch* sign = addOutline(7.5, 8.5, -1);
        for (const int line : {3, 1})
            lock(sideOf(secondPost, kRight), Drawing::refTo(sign->getCurveElem(line)), sign);
        ExtrusionElem::create(&doc, sign, 0, 1);
        // At 8 with a width of 1, the cup ends exactly at the right plane and is locked there.
        const FamilyInstance* cup = place({8, 1, 0});
        lock(Drawing::refTo(right), sideOf(cup, kRight));
        // The array starts with 3 members, the same as the default of the parameter that drives
        // its count.
        BaseArray::create(&doc, {cup->getId()}, Trf::translation({0, 2, 0}), 3)->setCountParam(cups);
        drawing.addType("Rack");
    });
    save(&doc, folder + "/Rack");
}

void drawWindow(const std::string& path) {
    ADocument doc;
    change(&doc, [&] { InsertFamily(&doc, OST_Windows, 2, 3, 3, 0.25).addType("Window"); });
    save(&doc, path);
}

// A flat is a wall with a window, and a desk. It is repeated upstairs, mirrored, and without its window. A window and a
// desk at the long wall are a group, too, whose copy was moved off the wall. In the row of desks and in that of
// windows, some have values, a type or a wall of their own.
void drawFlats(const std::string& folder) {
    ADocument doc;
    Drawing drawing(&doc);
    Level* level = nullptr;
    change(&doc, [&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        level = drawing.addLevel(0);
        drawing.addLevel(10);
    });
    for (const char* family : {"/Block", "/Rack", "/Window"})
        require(!drawing.load((folder + family).c_str()), family);
    // The host is optional: windows are given their wall, desks stand free. The result is checked
    // before the cast, so a failure is reported with the family's name.
    const auto place = [&](const char* family, const char* type, const XYZ& point, const Element* host = nullptr) {
        Instance* placed = drawing.place(drawing.findType(family, type), point, host);
        require(placed, family);
        return asKindOf<FamilyInstance>(placed);
    };
    // addWall captures this by reference, so the wall type must be drawn before the first call.
    ElementId layers;
    const auto addWall = [&](const XYZ& from, const XYZ& to) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, level->getId(), 8);
    };
    ElementGroup* withoutWindow = nullptr;
    const FamilyInstance* window = nullptr;
    change(&doc, [&] {
        layers = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        const VWall* wall = addWall({0, 0, 0}, {8, 0, 0});
        window = place("Window", "Window", {4, 0, 0}, wall);
        // The window and its host wall are in the same group, so each copy of the flat has a wall
        // of its own for its window.
        ElementGroup* flat = ElementGroup::create(
            &doc, {wall->getId(), window->getId(), place("Block", "Low", {1, -3, 0})->getId()}, "Flat");
        // The shift of 10 is the height of the second level.
        flat->place(Trf::translation({0, 0, 10}));
        Trf mirror;
        // The mirror plane stands at y = -10, so the wall at y = 0 lands at -20 and the origin of
        // the desk at -3 lands at -17.
        mirror.setMirrorTrf({0, -10, 0}, {0, 1, 0});
        flat->place(mirror);
        withoutWindow = flat->place(Trf::translation({20, 0, 0}));
    });
    change(&doc, [&] {
        // Members of a group and of its copy correspond by index. The index of the original window
        // therefore finds its counterpart in the copy at x = 20, and only that one is deleted.
        const auto* group = doc.getElementAs<ElementGroup>(window->getGroupId());
        doc.deleteElementAndChildren(withoutWindow->getGroupHelper()->getMemberIdFromIndex(
            group->getGroupHelper()->getMemberIndex(window->getId())));
    });
    ElementGroup* moved = nullptr;
    const VWall* longWall = nullptr;
    change(&doc, [&] {
        longWall = addWall({0, 40, 0}, {30, 40, 0});
        const FamilyInstance* bay = place("Window", "Window", {4, 40, 0}, longWall);
        // Only the window and the desk are grouped, not the long wall. The copy lies 10 further
        // along the same wall.
        moved = ElementGroup::create(&doc, {bay->getId(), place("Block", "Low", {3, 37, 0})->getId()}, "Bay")
                    ->place(Trf::translation({10, 0, 0}));
    });
    change(&doc, [&] {  // earlier releases have left the window in its wall
        doc.deleteElementAndChildren(moved->getMembers().begin()->second);
        // This window is in no group and stands where the copy had its own, at 4 + 10 = 14. The
        // group is moved by -5 only afterwards, so the window stays in the wall while the desk
        // leaves it.
        place("Window", "Window", {14, 40, 0}, longWall);
        require(!transformElements(&doc, {moved->getId()}, Trf::translation({0, -5, 0})), "transformElements");
    });
    BaseArray *desks = nullptr, *windows = nullptr;
    VWall* other = nullptr;
    change(&doc, [&] {
        desks = BaseArray::create(&doc, {place("Block", "Low", {50, 0, 0})->getId()}, Trf::translation({0, 3, 0}), 4);
        const VWall* wall = addWall({50, 40, 0}, {70, 40, 0});
        other = addWall({50, 50, 0}, {70, 50, 0});
        windows = BaseArray::create(&doc, {place("Window", "Window", {52, 40, 0}, wall)->getId()},
                                    Trf::translation({4, 0, 0}), 4);
        place("Rack", "Rack", {80, 0, 0});
    });
    // The rows are complete and committed before single members are changed, so the changes are
    // exceptions within a row and not part of what was repeated.
    change(&doc, [&] {
        const auto get = [&](const BaseArray* row, int index) {
            // Both rows repeat a single element, so the first entry of a member is the whole
            // member.
            return doc.getElementAs<FamilyInstance>(row->getMember(index)[0]);
        };
        FamilyInstance* wide = get(desks, 1);
        // The parameter is looked up by name in this project, because the id from drawBlock
        // belongs to another document.
        const ElementId width = drawing.findParameter(drawing.findType("Block", "Low"), "Width");
        require(!wide->setParameterValue(width, ParameterValue::create(ParamStorage(2.5)).get()), "setParameterValue");
        get(desks, 2)->changeTypeIdInternal(drawing.findType("Block", "High")->getId(), nullptr, false);
        get(windows, 3)->changeHost(other->getId(), 12);
    });
    save(&doc, folder + "/Flats");
}

// Runs `draw` in the same transaction as the setup, after the category is set. The single type
// gets the name "Type", by which the hall finds it.
void drawFrameFamily(const std::string& path, ElementId category, const std::function<void(ADocument*)>& draw) {
    ADocument doc;
    change(&doc, [&] {
        begin(&doc, category);
        draw(&doc);
        Drawing(&doc).addType("Type");
    });
    save(&doc, path);
}
void drawElbow(const std::string& path) {
    ADocument doc;
    Drawing drawing(&doc);
    change(&doc, [&] {
        begin(&doc, OST_PipeFitting);
        ExtrusionElem::create(&doc,
                              drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                {{-0.5, -0.5, 0}, {0.5, -0.5, 0}, {0.5, 0.5, 0}, {-0.5, 0.5, 0}}),
                              -0.5, 0.5);
        // The order matters, as the hall addresses connectors by index: 0 faces -x and 1 faces +y.
        // Half of each direction puts them on the faces of the cube, at (-0.5, 0, 0) and (0, 0.5,
        // 0).
        for (const XYZ& side : {XYZ(-1, 0, 0), XYZ(0, 1, 0)})
            ConnectorElem::create(&doc, 0.5 * side, side, ConnectorDomainType::Piping);
        FamilyBase* family = doc.getOwnerFamilyBase();
        // Has to follow the loop, since it works from the connectors that exist by then.
        ConnectorElem::computeAndSetFamilyData(family, family);
        drawing.addType("Type");
    });
    save(&doc, path);
}

// Two posts from level to level with a beam between them, and a joist from the middle of that to a third post. Pipes
// meet at an elbow. A plan has a dimension between the outer posts, and a tag at the first one.
void drawHall(const std::string& folder) {
    ADocument doc;
    Drawing drawing(&doc);
    Level *ground = nullptr, *upper = nullptr;
    change(&doc, [&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        ground = drawing.addLevel(0);
        upper = drawing.addLevel(10);
    });
    for (const char* family : {"/Post", "/Beam", "/Elbow"})
        require(!drawing.load((folder + family).c_str()), family);
    const auto placePost = [&](const XYZ& point) {
        auto* post = asKindOf<FamilyInstance>(drawing.place(drawing.findType("Post", "Type"), point));
        // Both levels are given, lower one first, so the post spans from 0 to 10 and reaches the
        // height of the beams.
        post->setRefIds({ground->getId(), upper->getId()});
        return post;
    };
    const auto placeBeam = [&](const XYZ& from, const XYZ& to) {
        return drawing.placeAlong(drawing.findType("Beam", "Type"), from, to)->getId();
    };
    const FamilyInstance *post = nullptr, *other = nullptr;
    change(&doc, [&] {
        post = placePost({0, 0, 0}), other = placePost({20, 0, 0});
        const ElementId third = placePost({10, 15, 0})->getId();
        // Entries in braces are evaluated from left to right, so the beam exists before the joist
        // that starts at its middle, (10, 0, 10). All five are joined in one call, after the posts
        // have their levels.
        require(!autoJoin(&doc, false,
                          {post->getId(), other->getId(), third, placeBeam({0, 0, 10}, {20, 0, 10}),
                           placeBeam({10, 0, 10}, {10, 15, 10})}),
                "autoJoin");
    });
    change(&doc, [&] {
        const auto* elbow = asKindOf<FamilyInstance>(drawing.place(drawing.findType("Elbow", "Type"), {5, 5, 3}));
        // `end` is the end of the pipe that touches the elbow, and `connector` is the index on the
        // elbow.
        const auto connect = [&](const XYZ& from, const XYZ& to, int end, int connector) {
            auto* pipe = drawing.draw(new MEPCurve(&doc, ConnectorDomainType::Piping, from, to));
            pipe->getEndConnector(end)->addRef(elbow->getConnectorManager()->getAt(connector));
        };
        // The elbow sits at (5, 5, 3). The first pipe ends at x = 4.5, on its connector 0, and the
        // second starts at y = 5.5, on its connector 1. The end points have to match these faces.
        connect({-4, 5, 3}, {4.5, 5, 3}, 1, 0);
        connect({5, 5.5, 3}, {5, 12, 3}, 0, 1);
    });
    change(&doc, [&] {
        const auto* plan = drawing.draw(new DBViewPlan(&doc, ElementId(), ground->getId()));
        constexpr auto kCentre = FamilyInstanceReferenceType::CenterLeftRight;
        // The constraint belongs to the plan and to no sketch. None of its segments is locked, so
        // it shows the distance of 20 without holding the posts.
        LinearConstraint::create(&doc, {sideOf(post, kCentre), sideOf(other, kCentre)}, {1, 0, 0}, {0, 0, 1},
                                 ElementId(), plan->getId());
        drawing.draw(new IndependentTag(&doc, plan->getId(), HostOrLinkElementId(post->getId()), {-2, 3, 0}));
    });
    save(&doc, folder + "/Hall");
}

// Two shelves and, drawn before them, a lamp that only one type has.
void drawShelves(const std::string& path) {
    ADocument doc;
    Drawing drawing(&doc);
    change(&doc, [&] {
        begin(&doc, OST_Furniture);
        const ElementId hasLamp = drawing.addParameter("Lamp", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(0));
        const SketchPlane* floor = drawing.addSketchPlane(drawing.addPlane(2, 0));
        // Every plate is 0.25 thick, so the one at 3 has its top at 3.25. The signs are placed at
        // exactly that height.
        const auto addPlate = [&](double z) {
            return ExtrusionElem::create(&doc, drawing.addSketch(floor, {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}),
                                         z, z + 0.25);
        };
        // The visibility of the lamp follows the parameter, which is 0 by default and 1 only in
        // "Lit".
        require(!PEP::bindProp(addPlate(6), IS_VISIBLE_PARAM, hasLamp), "bindProp");
        addPlate(1);
        addPlate(3);
        drawing.addType("Dark");
        drawing.addType("Lit", {{hasLamp, ParamStorage(1)}});
    });
    save(&doc, path);
}

// Its types differ in the type of their only part.
void enclose(const std::string& folder, const char* name, const char* part) {
    ADocument doc;
    Drawing drawing(&doc);
    change(&doc, [&] { begin(&doc, OST_Furniture); });
    require(!drawing.load((folder + "/" + part).c_str()), part);
    change(&doc, [&] {
        // The part must have types named "Dark" and "Lit". The new family gets types of the same
        // names, so it can be a part itself: that is how the suite encloses the cabinet.
        const ParamStorage dark(drawing.findType(part, "Dark")->getId()), lit(drawing.findType(part, "Lit")->getId());
        const ElementId content =
            drawing.addParameter("Content", Owner<ParamDef>(new ParamDefFamType(ElementId(), OST_Furniture)), dark);
        // The part is placed as "Dark", in line with the default of the parameter. Once bound, its
        // type follows whichever type of the enclosing family is used.
        require(!PEP::bindSymbol(drawing.place(drawing.findType(part, "Dark"), {0, 0, 0}), content), "bindSymbol");
        drawing.addType("Dark", {{content, dark}});
        drawing.addType("Lit", {{content, lit}});
    });
    save(&doc, folder + "/" + name);
}

void drawSign(const std::string& path) {
    ADocument doc;
    Drawing drawing(&doc);
    change(&doc, [&] {
        begin(&doc, OST_GenericModel);
        // Lets the sign be placed on a surface of another element, as drawSigns does with the
        // cabinets.
        asKindOf<Family>(doc.getOwnerFamilyBase())->setWorkPlaneBased(true);
        ExtrusionElem::create(&doc,
                              drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                              0, 1);
        drawing.addType("Sign");
    });
    save(&doc, path);
}

// A sign on the upper shelf of a cabinet, and on that of a cabinet within a suite.
void drawSigns(const std::string& folder) {
    // Each family is loaded by the next one, so this order cannot change: the suite contains the
    // cabinet, which contains the shelves.
    drawShelves(folder + "/Shelves");
    enclose(folder, "Cabinet", "Shelves");
    enclose(folder, "Suite", "Cabinet");
    drawSign(folder + "/Sign");
    ADocument doc;
    Drawing drawing(&doc);
    change(&doc, [&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        drawing.addLevel(0);
    });
    for (const char* family : {"/Cabinet", "/Suite", "/Sign"})
        require(!drawing.load((folder + family).c_str()), family);
    for (const auto& [family, x] : {std::pair("Cabinet", 0), {"Suite", 10}}) {
        const Element* cabinet = nullptr;
        // The cabinet is committed before the sign is placed with it as host.
        change(&doc, [&] { cabinet = drawing.place(drawing.findType(family, "Dark"), XYZ(x, 0, 0)); });
        change(&doc, [&] {
            // The height of 3.25 is the top of the upper shelf, 3 + 0.25. For the suite the shelf
            // lies two families deep, but at the same height, as each part was placed at the
            // origin.
            require(drawing.place(drawing.findType("Sign", "Sign"), XYZ(x + 1, 0.5, 3.25), cabinet), "place");
        });
    }
    save(&doc, folder + "/Signs");
}

// A wall with the ceiling, a pitched roof and a pipe above it, on three storeys of different heights.
void drawStoreys(const std::string& folder) {
    ADocument doc;
    Drawing drawing(&doc);
    ElementGroup* flat = nullptr;
    change(&doc, [&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        // The storeys are 9, 11.5 and 9.5 high, so an offset from one level does not fit the next.
        const Level *ground = drawing.addLevel(0), *upper = drawing.addLevel(9);
        drawing.addLevel(20.5);
        drawing.addLevel(30);
        const ElementId layers = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        const VWall* wall =
            makeNewWall(WallClass::Basic, &doc, GLine(XYZ(0, 0, 0), XYZ(8, 0, 0)), layers, ground->getId(), 8);
        Floor* ceiling = Floor::create(
            &doc, layers,
            drawing.addSketch(drawing.addSketchPlane(upper), {{0, 1, 9}, {8, 1, 9}, {8, 5, 9}, {0, 5, 9}}));
        // The ceiling is drawn at 9 and belongs to the upper level, while the wall starts from the
        // ground level.
        ceiling->setAssocLevelId_Internal(upper->getId());
        // The profile lies in the plane y = 0 and rises from 10 to 12 over a length of 8. The roof
        // extends it from y = 0 to 5.
        auto* profile = drawing.draw(new Sketch(&doc, drawing.addSketchPlane(drawing.addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 10}, {8, 0, 12})));
        const Element* roof = ProfileRoof::create(&doc, layers, profile, 0, 5);
        const Element* pipe = drawing.draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 6, 3}, {8, 6, 3}));
        flat = ElementGroup::create(&doc, {wall->getId(), ceiling->getId(), roof->getId(), pipe->getId()}, "Flat");
    });
    change(&doc, [&] {
        // Both shifts match a level, so the walls stand on the floors at 9 and 20.5. The ceilings
        // do not meet the next level: the first copy has its own at 18, below 20.5, and the second
        // at 29.5, below 30.
        flat->place(Trf::translation({0, 20, 9}));
        flat->place(Trf::translation({0, 40, 20.5}));
    });
    save(&doc, folder + "/Storeys");
}

}  // namespace

// The folder must already exist, as nothing here creates it. Block comes before the rack, and the
// flats need block, rack and window. The hall needs post, beam and elbow, whereas the signs draw
// their own families and the storeys load none.
void drawReleasedDocuments(const std::string& folder) {
    drawBlock(folder + "/Block");
    drawWindow(folder + "/Window");
    drawRack(folder);
    drawFlats(folder);
    drawFrameFamily(folder + "/Post", OST_StructuralColumns, [](ADocument* doc) { drawPost(doc, 1); });
    drawFrameFamily(folder + "/Beam", OST_StructuralFraming, [](ADocument* doc) { drawBeam(doc, 0.5, 1, 1); });
    drawElbow(folder + "/Elbow");
    drawHall(folder);
    drawSigns(folder);
    drawStoreys(folder);
}
