// Components in and on walls, floors, ceilings, roofs and worktops. They and their hosts are resized, moved, flipped
// and copied.
#include "Hosted.h"

#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Motion.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Subjects.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>

namespace {

// kHeight is also the depth of slabs and worktops, along their y axis, so the same bounds serve
// for walls and slabs.
constexpr double kLength = 24, kHeight = HostedState::kHeight, kWorktopHeight = 3;
constexpr const char* kWorktop = "Worktop";

// This name is the key by which findHostType finds what saveWorktop and begin have made. They all
// have to use it. A thickness of 0.5 gives "0.5 thick".
std::string nameOf(double thickness) { return AString::format("%g thick", thickness).c_str(); }

// ---- The formula ----------------------------------------------------------------------------------------------------

struct Range {
    // Starts inside out, so that the first corner sets both ends.
    XYZ low{1e9, 1e9, 1e9}, high{-1e9, -1e9, -1e9};

    void add(const Corners& corners) {
        for (const XYZ& corner : corners)
            for (const int axis : {0, 1, 2}) {
                low[axis] = std::min(low[axis], corner[axis]);
                high[axis] = std::max(high[axis], corner[axis]);
            }
    }
    bool meets(const Range& other, int axis) const {
        // Things less than 0.2 apart count as meeting. The range 0 to 3 meets 3.1 to 5, since 3 >
        // 2.9, but not 3.3 to 5, since 3 is less than 3.1.
        return low[axis] < other.high[axis] + 0.2 && high[axis] > other.low[axis] - 0.2;
    }
};

// The corners at the two ends of the host, without its openings. The thickness lies along y in a
// wall and along z in other hosts. The boxes have no length of their own: getFrame carries them to
// either end, which also turns the far end of a curved wall.
Corners makeHost(const Host& host) {
    const auto [low, high] = getSides(host.kind, host.thickness);
    Corners corners;
    for (const double along : {0.0, host.length})
        for (const XYZ& corner : host.kind == HostKind::Wall ? makeBox({0, low, 0}, {0, high, kHeight})
                                                             : makeBox({0, 0, low}, {0, kHeight, high}))
            corners.push_back(host.getFrame(along).mapPoint(corner));
    return corners;
}

}  // namespace

Trf Host::getFrame(double along) const {
    Trf way = Trf::translation({along, 0, 0});
    // `along` is measured on the arc about (0, radius, 0), so the angle is along / radius. With a
    // radius of 30, going 15 along turns by 0.5 and leads to about (14.4, 3.7). With a negative
    // radius both the centre and the angle change sides, so the way still starts towards +x.
    if (radius != 0)
        way.setToRotationAtPoint({0, radius, 0}, {0, 0, 1}, along / radius);
    return place * way;
}

Sizes HostedState::getSizes(const Component& component) const {
    const HostedFamily& family = families[component.family];
    Sizes sizes = family.types[component.type];
    // A size that the family keeps on the component itself comes from there, so another type
    // doesn't change it. The others follow the type.
    for (const int size : {Width, Height, Depth})
        if (family.isOwn[size])
            sizes[size] = component.own[size];
    return sizes;
}

// Components in curved walls are straight. Their ends are on the face that they look out of. Sockets touch the wall.
Trf HostedState::locate(const Component& component) const {
    const Host& host = hosts.at(component.host);
    const HostedFamily& family = families[component.family];
    const double along = component.place.getOrigin().x;
    if (host.radius == 0)
        return host.place * component.place;
    // getFrame already goes `along` the wall, and component.place holds that distance too. Taking
    // it back in between keeps it from counting twice.
    if (family.isSocket)
        return host.getFrame(along) * Trf::translation({-along, 0, 0}) * component.place;
    const Sizes sizes = getSizes(component);
    Range range;
    range.add(family.makeOpening(sizes, host.thickness));
    // An opening alone decides the width where there is one. Otherwise the solids count as well.
    for (const Corners& solid : family.hasOpening ? std::vector<Corners>() : family.makeSolids(sizes, host.thickness))
        range.add(solid);
    const double low = range.low.x, high = range.high.x;
    // `face` is the radius of the face that the component looks out of, and `distance` is how far
    // its own middle plane is from the centre once its ends touch that face. With radius 30,
    // thickness 1, facing +y and a width of 3, `face` is 29.5, the chord is sqrt(29.5² - 1.5²) =
    // 29.46 from the centre, and `distance` is 29.96.
    const double radius = std::fabs(host.radius), left = host.radius > 0 ? 1 : -1,
                 face = std::fabs(host.radius - component.place.getY().y * host.thickness / 2),
                 middle = component.place.getX().x * (low + high) / 2,
                 distance = radius - face + std::sqrt(face * face - std::pow(high - low, 2) / 4);
    Trf turn;
    // The component is first centred on the y axis and then turned. Its origin may be off its
    // middle, so atan(middle / distance) is added to keep the origin, not the middle, on the
    // radius at `along`.
    turn.setToRotationAtPoint({0, host.radius, 0}, {0, 0, 1}, left * (along / radius + std::atan(middle / distance)));
    // Read from the right: after its own place, the component is shifted until its middle is at x
    // = 0 and moved towards the centre by radius - distance, 0.04 in the example above. Then it is
    // turned about the centre.
    return host.place * turn * Trf::translation({-middle - along, left * (radius - distance), 0}) * component.place;
}

double HostedState::getFace(const Component& component) const {
    // Sockets sit on a face, so their way is measured there. Everything else is measured in the
    // middle of the host, at y = 0.
    return families[component.family].isSocket ? -component.place.getY().y * hosts.at(component.host).thickness / 2 : 0;
}

// How far the component travels in the site when it goes by `onHost` in its host. In a curved wall
// this is the chord between the two places, which is why two frames are subtracted rather than one
// direction scaled.
XYZ HostedState::getWay(const std::string& name, const XYZ& onHost) const {
    const Component& component = components.at(name);
    const Host& host = hosts.at(component.host);
    const double along = component.place.getOrigin().x, face = getFace(component);
    return host.getFrame(along + onHost.x).mapPoint({0, face + onHost.y, onHost.z}) -
           host.getFrame(along).mapPoint({0, face, 0});
}

// The corners of its opening in the host.
static Corners cutHost(const HostedState& state, const Component& component) {
    const Host& host = state.hosts.at(component.host);
    const Trf place = state.locate(component);
    Corners corners = state.families[component.family].makeOpening(state.getSizes(component), host.thickness);
    // The centre of the curved host as the component sees it, so that the corners can be fitted
    // before they are mapped to the site.
    const XYZ centre = place.invert().mapPoint(host.place.mapPoint({0, host.radius, 0}));
    for (XYZ& corner : corners) {
        if (host.radius != 0) {
            // In a curved wall, a corner keeps its x but its y moves onto the curved face. `face`
            // is the radius of that face: with radius 30, facing +y and a corner at y = 0.5 it is
            // 29.5. Of the two points of the circle with this x, copysign picks the one on the
            // component's side of the centre. A negative `face` does no harm, as it is squared.
            const double face = host.radius - component.place.getY().y * corner.y;
            corner.y = centre.y - std::copysign(std::sqrt(face * face - std::pow(corner.x - centre.x, 2)), centre.y);
        }
        corner = place.mapPoint(corner);
    }
    return corners;
}

std::vector<std::string> HostedState::listComponents(const std::string& host) const {
    std::vector<std::string> names;
    for (const auto& [name, component] : components)
        if (component.host == host)
            names.push_back(name);
    return names;
}

bool HostedState::isPossible() const {
    // The ranges already taken on each host. They are compared in the coordinates of the host,
    // with curved walls laid out straight, so component.place is used here and not locate.
    std::map<std::string, std::vector<Range>> taken;
    for (const auto& [name, component] : components) {
        const Host& host = hosts.at(component.host);
        const HostedFamily& family = families[component.family];
        Range range;
        // The origin counts too, so it has to stay within the bounds even if the solids and the
        // opening lie beside it.
        range.add({component.place.getOrigin()});
        for (const Corners& solid : family.makeSolids(getSizes(component), host.thickness))
            range.add(moved(solid, component.place));
        range.add(moved(family.makeOpening(getSizes(component), host.thickness), component.place));
        const int up = host.getUp();
        // Components keep 0.5 from the edges of the host. At the foot of a wall they may reach
        // down to -0.15 instead, so that those that stand at the bottom aren't refused.
        if (range.low.x < 0.5 || range.high.x > host.length - 0.5 || range.high[up] > kHeight - 0.5 ||
            range.low[up] < (host.kind == HostKind::Wall ? -0.15 : 0.5))
            return false;
        std::vector<Range>& others = taken[component.host];
        // Two components collide if they meet both along the host and in height. The thickness
        // isn't looked at, so two on opposite sides of a wall at the same spot are refused as
        // well.
        if (std::ranges::any_of(others,
                                [&](const Range& other) { return range.meets(other, 0) && range.meets(other, up); }))
            return false;
        others.push_back(range);
    }
    std::vector<XYZ> middles;
    for (const auto& [name, host] : hosts) {
        const XYZ middle =
            host.getFrame(host.length / 2).mapPoint({0, host.kind == HostKind::Wall ? 0 : kHeight / 2, 0});
        // Middles of hosts must be at least 34 apart in plan, whatever their direction. The check
        // knows nothing of their outlines. Two unturned walls that start at x = 0 and 60 have
        // their middles 60 apart.
        if (std::ranges::any_of(middles, [&](const XYZ& other) { return vecDist2d(middle, other) < kLength + 10; }))
            return false;
        middles.push_back(middle);
    }
    return true;
}

Findings HostedState::expect() const {
    std::map<std::string, Corners> cut;  // the hosts with the corners of their openings
    Findings expected;
    for (const auto& [name, host] : hosts)
        cut[name] = makeHost(host);
    for (const auto& [name, component] : components) {
        const Host& host = hosts.at(component.host);
        const HostedFamily& family = families[component.family];
        const Sizes sizes = getSizes(component);
        for (const Corners& solid : family.makeSolids(sizes, host.thickness))
            expected.solids["component"].push_back(moved(solid, locate(component)));
        // The opening corners join those of the host in one list, so a host with two openings is
        // still one expected solid with more corners.
        for (const XYZ& corner : cutHost(*this, component))
            cut[component.host].push_back(corner);
    }
    for (const auto& [name, corners] : cut)
        expected.solids["host"].push_back(corners);
    return expected;
}

Findings HostedState::look(const Site& site) {
    Findings found;
    for (const ElementId id : site.doc->getAllElementIds()) {
        const Element* element = site.doc->getElement(id);
        const auto* component = asKindOf<FamilyInstance>(element);
        if (element->isInAFamily() || (!component && !asKindOf<HostObj>(element)))
            continue;
        // A worktop is a family instance like the components, so just the name of its family tells
        // that it is a host. What isn't an instance got past the check above as a HostObj.
        const bool isHost = !component || component->getFamInstFamily()->getName() == kWorktop;
        for (const Corners& solid : findSolids(element))
            found.solids[isHost ? "host" : "component"].push_back(solid);
    }
    return found;
}

// ---- What is drawn --------------------------------------------------------------------------------------------------

ElementId findHostType(const Site& site, HostKind kind, double thickness) {
    // Types of worktops are looked up by name in the loaded family. Those of other hosts were
    // noted by begin, which has to run first, or at() throws.
    return kind == HostKind::Worktop ? Drawing(site.doc.get()).findType(kWorktop, nameOf(thickness).c_str())->getId()
                                     : site.ids.at(nameOf(thickness));
}
ElementType* findType(const Site& site, const HostedState& state, int family, int type) {
    return Drawing(site.doc.get()).findType(state.families[family].name.c_str(), type ? "B" : "A");
}

namespace {

// A board that grows upwards with its thickness.
void saveWorktop(Site& site) {
    ADocument doc;
    Drawing author(&doc);
    initStyleSettings(&doc, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Casework);
    // The change is made in the family document, which is passed after the work, and not in the
    // site's own.
    site.change(
        [&] {
            const ElementId thickness = author.addParameter("Thickness", 1);
            VarSketch* outline = author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                                  {{0, 0, 0}, {kLength, 0, 0}, {kLength, kHeight, 0}, {0, kHeight, 0}});
            // The extrusion starts at 0 and its end is bound to the parameter, so the underside
            // stays in place while the top follows the thickness. The end of 1 matches the
            // parameter's first value.
            PEP::bindProp(ExtrusionElem::create(&doc, outline, 0, 1), FORM_END_OFFSET, thickness);
            for (const double value : HostedState::kThicknesses)
                author.addType(nameOf(value).c_str(), {{thickness, ParamStorage(value)}});
        },
        &doc);
    site.expect(DocumentFile::saveAs(&doc, site.pathOf(kWorktop)), "saving the worktop");
}

void begin(Site& site, const std::vector<HostedFamily>& families) {
    // The families have to be saved before they can be loaded, and the drawing of hosts and
    // components later relies on the level, types and families that are made here.
    saveWorktop(site);
    Drawing drawing(site.doc.get());
    site.change([&] {
        initStyleSettings(site.doc.get(), UnitSystem::Metric);
        site.note("level", drawing.addLevel(0));
        for (const double thickness : HostedState::kThicknesses)
            site.note(nameOf(thickness),
                      drawing.draw(new BasicWallType(site.doc.get(), thickness, WallFunction::Exterior)));
    });
    site.expect(drawing.load(site.pathOf(kWorktop)), "loading the worktop");
    for (const HostedFamily& family : families) {
        family.save(&site);
        site.expect(drawing.load(site.pathOf(family.name)), "loading the family");
    }
}

Element* drawSlab(Site& site, const Host& host, ElementId layers) {
    ADocument* doc = site.doc.get();
    Drawing drawing(doc);
    // A flat slab is sketched on the level and raised afterwards. A sloping one is sketched on a
    // plane of its own that already has the height, so it must not be raised again.
    const double height = host.isSloping ? 0 : host.place.getOrigin().z;
    const DatumPlane* plane = site.get<Level>("level");
    if (host.isSloping)
        plane = drawing.draw(new RefPlane(doc, ElementId(), Plane(host.place.getZ(), host.place.getOrigin())));
    std::vector<XYZ> corners;
    // The height is taken off, so the outline lies in the plane of the sketch. For a ceiling at 8,
    // the corners go down to 0 and setHeightAboveLevel brings the slab back up.
    for (const XYZ& corner : {XYZ(0, 0, 0), XYZ(host.length, 0, 0), XYZ(host.length, kHeight, 0), XYZ(0, kHeight, 0)})
        corners.push_back(host.place.mapPoint(corner) - XYZ(0, 0, height));
    VarSketch* outline = drawing.addSketch(drawing.addSketchPlane(plane), corners);
    SketchedHost* slab = host.kind == HostKind::Floor ? static_cast<SketchedHost*>(Floor::create(doc, layers, outline))
                         : host.kind == HostKind::Ceiling
                             ? static_cast<SketchedHost*>(Ceiling::create(doc, layers, outline))
                             : Roof::create(doc, layers, outline);
    if (height != 0)
        site.expect(slab->setHeightAboveLevel(height), "raising the slab");
    return slab;
}

void drawHost(Site& site, const std::string& name, const Host& host) {
    ADocument* doc = site.doc.get();
    const ElementId type = findHostType(site, host.kind, host.thickness);
    if (host.kind == HostKind::Wall) {
        const XYZ start = host.place.getOrigin(), x = host.place.getX();
        const double side = std::copysign(1, host.radius);
        const GLine line(start, host.place.mapPoint({host.length, 0, 0}));
        // The arc starts at -π/2, which is the origin of the host. For a negative radius, its y
        // axis is turned round so that the angle still grows from start to end: with radius -40
        // and length 24 it covers 0.6. This is the same curve that Host::getFrame follows.
        const GArc arc(host.place.mapPoint({0, host.radius, 0}), x, side * host.place.getY(), std::fabs(host.radius),
                       -std::numbers::pi / 2, side * host.length / host.radius - std::numbers::pi / 2);
        site.note(name, makeNewWall(WallClass::Basic, doc, host.radius == 0 ? static_cast<const GCurve&>(line) : arc,
                                    type, site.get<Level>("level")->getId(), kHeight));
    } else if (host.kind == HostKind::Worktop) {
        site.note(name, Drawing(doc).place(doc->getElementAs<ElementType>(type), host.place.getOrigin()));
        // The worktop is placed unturned, so its direction is added by a turn about its own
        // origin, the point that stays fixed.
        const double angle = std::atan2(host.place.getX().y, host.place.getX().x);
        if (angle != 0)
            site.expect(Motion{Motion::Turned, host.place.getOrigin(), angle}.apply(doc, {site.ids[name]}),
                        "turning the worktop");
    } else {
        site.note(name, drawSlab(site, host, type));
    }
}

void drawComponent(Site& site, const std::string& name, const Component& component, const ElementType* type,
                   const XYZ& point, bool isSink) {
    Drawing drawing(site.doc.get());
    // A sink is placed without a host and linked to the worktop below, which cuts it. The others
    // get their host right away. If nothing was placed, the trial fails with the drawing's reason
    // and nothing is noted.
    auto* placed = asKindOf<FamilyInstance>(drawing.place(type, point, isSink ? nullptr : site.get(component.host)));
    if (!placed)
        return site.fail("not placed: " + std::string(drawing.reason.c_str()));
    site.note(name, placed);
    if (isSink)
        site.expect(placed->addExplicitHostId(site.ids[component.host]), "cutting the worktop");
}

// ---- The story ------------------------------------------------------------------------------------------------------

struct HostedStory : RandomStory<HostedState> {
    // All choices come from these dice, so a seed gives the same story again as long as the order
    // of the throws stays the same. Adding or moving a throw changes the stories of all seeds.
    Dice dice;
    HostedState now;  // after all changes so far

    explicit HostedStory(int seed) : dice(seed) {
        for (const int i : {0, 1})
            start.families.push_back(HostedFamily::roll(&dice, "Family " + std::to_string(i)));
        // The families must be rolled by now, since hosts and components are made to suit them.
        // `start` itself gets no hosts: they come in with the pieces, while `now` follows along.
        now = start;
        for (const int i : {0, 1})
            addHost(i);
        // The families are captured by value, as the story may be copied or moved. The colons are
        // needed because the member `begin` hides the function.
        begin = [families = start.families](Site& site) { ::begin(site, families); };
        expect = [](const HostedState& state) { return state.expect(); };
        look = HostedState::look;
        // Changes that turn out impossible aren't added, so this rolls until twelve have been
        // accepted.
        while (changes.size() < 12)
            addChange();
    }

    // With two components of the family.
    void addHost(int family) {
        const HostKind kind = start.families[family].host;
        const std::string name = (kind == HostKind::Wall      ? "wall "
                                  : kind == HostKind::Worktop ? "worktop "
                                                              : "slab ") +
                                 std::to_string(family);
        Host host;
        host.kind = kind;
        host.thickness = dice.pick(HostedState::kThicknesses);
        host.length = kLength;
        // About one wall in four is curved. A radius of 0 stands for a straight host.
        host.radius = kind == HostKind::Wall && dice.roll(4) == 0 ? dice.pick(std::array{30, 50, -40}) : 0;
        host.place.setToRotation({0, 0, 1}, dice.pick(std::array{0, 0, 90, 180, 30, 217}) * std::numbers::pi / 180);
        host.isSloping = kind != HostKind::Wall && !start.families[family].standsFreely() && dice.roll(3) == 0;
        if (host.isSloping) {
            // The tilt of 0.1 to 0.4 radians is applied in the host's own axes, after its turn in
            // plan. It stays far from upright, which addComponent needs when it divides by up.z.
            Trf tilt;
            tilt.setToRotation(dice.flip() ? XYZ(1, 0, 0) : XYZ(0, 1, 0), 0.1 * (1 + dice.roll(4)));
            host.place = host.place * tilt;
        }
        host.place.setOrigin({60.0 * family, 0,
                              kind == HostKind::Worktop                             ? kWorktopHeight
                              : kind == HostKind::Ceiling || kind == HostKind::Roof ? 8.0
                                                                                    : 0});
        // Taken before the piece is added, so it is the index of the host's own piece, which the
        // components then name as what they need.
        const int piece = static_cast<int>(pieces.size());
        pieces.push_back({name, [=](Site& site) { drawHost(site, name, host); }});
        pieces.back().enter = [=](HostedState* state) { state->hosts[name] = host; };
        // `now` has to know the host and its components at once, because the names of the next
        // components are counted from it.
        pieces.back().enter(&now);
        for (const int i : {0, 1})
            addComponent(name, host, family, {6.0 + 11 * i, kind == HostKind::Wall ? 0 : kHeight / 2, 0}, piece);
    }
    void addComponent(const std::string& hostName, const Host& host, int family, XYZ at, int hostPiece) {
        const std::string name = "component " + std::to_string(now.components.size());
        Component component{hostName, family, dice.flip(), {}, {}, {}};
        component.own = start.families[family].types[component.type];
        component.place = Trf::translation(at);
        if (host.kind == HostKind::Wall && !start.families[family].hasOpening && dice.flip()) {
            // Turned half round about the vertical, so that it looks the other way. The point is
            // then put in front of that side, while the place stays in the middle of the wall.
            component.place = component.place * Trf({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {});
            at.y = 2;  // in front of the outside
        }
        if (start.families[family].isSocket) {
            // The socket's point goes onto the face that was chosen above. Its place keeps y = 0,
            // since getFace works out the face from the direction and the current thickness.
            at.y = (at.y > 0 ? 1 : -1) * host.thickness / 2;
            at.z = 4;
            component.place.setOrigin({at.x, 0, at.z});
        }
        const XYZ point = host.getFrame(at.x).mapPoint({0, at.y, at.z});
        if (host.kind != HostKind::Wall) {  // seen from above, it is parallel to the x axis
            // This x is square to `up` and has no y, so it looks parallel to the x axis from
            // above. For an `up` of (0.28, 0, 0.96) it is (0.96, 0, -0.28). The place is then
            // brought back into the host's coordinates, as the state stores it relative to the
            // host.
            const XYZ up = host.place.getZ(), x = XYZ(1, 0, -up.x / up.z).unit();
            component.place = host.place.invert() * Trf(x, vecCross(up, x), up, point);
        }
        pieces.push_back({name + ": " + start.families[family].describe(), [=, state = start](Site& site) {
                              drawComponent(site, name, component, findType(site, state, family, component.type), point,
                                            host.kind == HostKind::Worktop);
                          }});
        pieces.back().enter = [=](HostedState* state) { state->components[name] = component; };
        pieces.back().needs = {hostPiece};
        pieces.back().enter(&now);
    }

    template <class Things>
    std::string pickName(const Things& things) {
        // An empty map gives an empty name. The roll is below the size, so next stays before the
        // end.
        return things.empty() ? "" : std::next(things.begin(), dice.roll(static_cast<int>(things.size())))->first;
    }
    void addChange() {
        HostedChange change = rollChange(static_cast<int>(changes.size()));
        // The check is built into the change itself, so it holds whenever the change is advanced,
        // not just here. isPossible is asked after the change has succeeded.
        change.advance = [advance = change.advance](HostedState* state) {
            return advance(state) && state->isPossible();
        };
        // Tried on a copy, because a refused change may already have altered part of the state.
        if (HostedState next = now; change.advance(&next)) {
            now = next;
            changes.push_back(std::move(change));
        }
    }
    // Copies of hosts don't meet the originals.
    static Motion leadAway(Motion motion, Bond bond) {
        // A row has to be a move, and this must come first so that its way is stretched as well. 2
        // * kLength is 48, beyond the 34 that isPossible asks for between middles.
        if (bond == Bond::Row)
            motion.kind = Motion::Moved;
        if (motion.kind == Motion::Moved)
            motion.point = 2 * kLength * motion.point.unit();
        return motion;
    }
    HostedChange rollChange(int number) {
        // Host, component, sizes and motion are rolled before the choice, whether the chosen
        // change uses them or not. `value` runs from 1.25 to 3.5 and `along` from -7.5 to 7, in
        // steps of 0.25 and 0.5.
        const std::string host = pickName(now.hosts), component = pickName(now.components);
        const int size = dice.roll(3), family = dice.roll(2);
        const double value = 1.25 + 0.25 * dice.roll(10), along = 0.5 * (dice.roll(30) - 15);
        const Bond bond = static_cast<Bond>(dice.roll(3));
        const Motion motion = Motion::roll(&dice);
        // Changes with two cases are twice as likely as the others. The default is reached by 20
        // alone and is shared by two changes.
        switch (dice.roll(21)) {
            case 0:
                return resizeType(family, dice.flip(), size, value);
            case 1:
            case 2:
                return resize(component, size, value);
            case 3:
                return exchangeType(component);
            case 4:
                return flip(component, dice.flip());
            case 5:
                return slide(component, along, 0);
            case 6:
                return slide(component, along, 0.5 * (dice.roll(5) - 2));
            case 7:
                return thicken(host, dice.pick(HostedState::kThicknesses));
            case 8:
            case 9:
                return moveHost(host, motion, dice.flip());
            case 10:
                return copyHost(number, host, bond, leadAway(motion, bond));
            case 11:
            case 12:
                // A row gets one to three copies. With other bonds there is one.
                return bond == Bond::Row ? copyComponent(number, component, bond, 1 + dice.roll(3), along / 2, false)
                                         : copyComponent(number, component, bond, 1, along / 2, dice.roll(3) == 0);
            case 13:
                return raiseLevel(dice.roll(8) - 3);
            case 14:
                return reload(family, start.families[family].rollVersion(&dice));
            case 15:
                return stretch(host, dice.flip(), 1 + dice.roll(4));
            case 16:
                return raiseHost(host, 0.5 * dice.roll(5));
            case 17:
                return turn(component, dice.pick(std::array{90, 180, 30}));
            case 18:
                return turnInsideOut(host);
            case 19:
                return exchangeFamily(component);
            default:
                return dice.flip() ? remove(component) : changeHost(component, host, 4 + dice.roll(16));
        }
    }
};

}  // namespace

TrialOutcome tryHosted(int seed) { return tryOut(HostedStory(seed), seed); }
