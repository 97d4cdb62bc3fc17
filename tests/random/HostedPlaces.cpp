// Components that are moved on their hosts, and hosts that carry them along.
#include "Hosted.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Motion.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <numbers>

// The first function advances the state and tells whether the change applies; the second makes it
// in the document. Only a leader of a team can be named. When the answer is false, the state may
// be partly changed already and is of no further use. apply works from the state before the
// change, so new values are derived there, as in 1 - before.type.
HostedChange changeComponent(const std::string& name, const std::string& what,
                             const std::function<bool(HostedState*, Component*)>& advance,
                             const std::function<Err(Site&, const HostedState&, FamilyInstance*)>& apply) {
    return {name + " " + what,
            [=](HostedState* state) {
                const auto found = state->components.find(name);
                if (found == state->components.end() || !found->second.team.leads || !advance(state, &found->second))
                    return false;
                const Team team = found->second.team;
                // The rest of the team advances too, up to the first refusal. The leader has had
                // its turn above; a second one would cancel a flip or double a move.
                return std::ranges::all_of(state->components, [&](auto& other) {
                    return other.first == name || !team.isWith(other.second.team) || advance(state, &other.second);
                });
            },
            [=](Site& site, const HostedState& state) {
                auto* component = site.get<FamilyInstance>(name);
                return component
                           ? site.changeInGroup(component->getGroupId(), [&] { return apply(site, state, component); })
                           : Err_NotFound;
            }};
}

// Works like changeComponent(), but on hosts. advance also gets the name of the host, since it
// runs for each team member and may need the components of that one, as in stretch().
HostedChange changeHosts(const std::string& name, const std::string& what,
                         const std::function<bool(HostedState*, const std::string&, Host*)>& advance,
                         const std::function<Err(Site&, const HostedState&, Element*)>& apply) {
    return {name + " " + what,
            [=](HostedState* state) {
                const auto found = state->hosts.find(name);
                if (found == state->hosts.end() || !found->second.team.leads || !advance(state, name, &found->second))
                    return false;
                const Team team = found->second.team;
                return std::ranges::all_of(state->hosts, [&](auto& other) {
                    return other.first == name || !team.isWith(other.second.team) ||
                           advance(state, other.first, &other.second);
                });
            },
            [=](Site& site, const HostedState& state) {
                Element* host = site.get(name);
                return host ? site.changeInGroup(host->getGroupId(), [&] { return apply(site, state, host); })
                            : Err_NotFound;
            }};
}

HostedChange flip(const std::string& component, int axis) {
    return changeComponent(
        component, axis ? "is flipped to the other side" : "is flipped along its host",
        [=](HostedState* state, Component* flipped) {
            Trf mirror;
            mirror.setMirrorTrf({}, vecGetBasis(axis));
            // Multiplied from the right, the mirror acts in the component's own axes and leaves
            // its origin in place. Axis 0 turns (x, y, z) into (-x, y, z), and axis 1 negates y.
            flipped->place = flipped->place * mirror;
            return !state->families[flipped->family].isSocket;
        },
        [=](Site&, const HostedState&, FamilyInstance* instance) {
            axis ? instance->flipY() : instance->flipX();
            return Err_Success;
        });
}

HostedChange turn(const std::string& component, int degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    return changeComponent(
        component, AString::format("is turned by %d°", degrees).c_str(),
        [=](HostedState* state, Component* turned) {
            const Host& host = state->hosts[turned->host];
            Trf way;
            const Component& first = state->components[component];
            // The angle is meant in the world, but places are relative to the host. A mirrored
            // host reverses the sense of rotation, and so does a member mirrored against the
            // leader. Both together cancel out and give +angle.
            const bool isMirrored =
                (state->hosts[first.host].place.det() < 0) != (first.team.isMirrored != turned->team.isMirrored);
            way.setToRotationAtPoint(turned->place.getOrigin(), {0, 0, 1}, isMirrored ? -angle : angle);
            turned->place = way * turned->place;
            // A turn about the vertical would take a component out of the plane of its wall, so
            // walls are refused, as are sloping hosts and rows.
            return host.kind != HostKind::Wall && !host.isSloping && turned->team.bond != Bond::Row;
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            const Component& before = state.components.at(component);
            const XYZ at = state.hosts.at(before.host).place.mapPoint(before.place.getOrigin());
            return Motion{Motion::Turned, at, angle}.apply(site.doc.get(), {instance->getId()});
        });
}

HostedChange slide(const std::string& component, double along, double up) {
    // The way in the frame of the host, where getUp() picks the coordinate for up. With along = 2
    // and isOpposite, x becomes -2 while up stays the same.
    const auto getWay = [=](const Host& host, bool isOpposite) {
        XYZ way(isOpposite ? -along : along, 0, 0);
        way[host.getUp()] = up;
        return way;
    };
    return changeComponent(
        component, AString::format("moves by %g along its host and %g up", along, up).c_str(),
        [=](HostedState* state, Component* moved) {
            const bool isOpposite = moved->team.isMirrored != state->components[component].team.isMirrored;
            // From the left, so that the way follows the axes of the host and not those of a
            // component that may be flipped or turned.
            moved->place = Trf::translation(getWay(state->hosts[moved->host], isOpposite)) * moved->place;
            return true;
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            // The named component is the leader, which can't be opposite to itself, hence false.
            const XYZ way = state.getWay(component, getWay(state.hosts.at(state.components.at(component).host), false));
            return transformElements(site.doc.get(), {instance->getId()}, Trf::translation(way));
        });
}

HostedChange changeHost(const std::string& component, const std::string& host, double along) {
    return changeComponent(
        component, AString::format("moves to %s, %g from its start", host.c_str(), along).c_str(),
        [=](HostedState* state, Component* moved) {
            const auto found = state->hosts.find(host);
            // These checks come before the first change, so a refusal here leaves the component as
            // it was.
            if (found == state->hosts.end() || found->second.kind != HostKind::Wall || moved->team.bond != Bond::None ||
                state->hosts[moved->host].kind != HostKind::Wall || state->families[moved->family].isSocket)
                return false;
            const Trf &from = state->hosts[moved->host].place, &to = found->second.place;
            // Only what is at the base of its wall keeps its height above it.
            XYZ at = moved->place.getOrigin();
            // An origin at -foot puts the lower edge on the base, and z stays. Otherwise the
            // height in the world is kept: with z = 1 and walls based at 3 and 0, z becomes 4.
            if (std::fabs(at.z + state->families[moved->family].foot) > 1e-6)
                at.z += from.getOrigin().z - to.getOrigin().z;
            // It keeps facing the outside or the inside, without being mirrored.
            const double hand = from.det() * to.det() < 0 ? -1 : 1,
                         side = state->hosts[moved->host].isInsideOut != found->second.isInsideOut ? -1 : 1;
            // The determinant of this matrix is hand * side * side, so it has the sign of hand and
            // makes up for one mirrored wall. If just one wall is inside out, x and y both change
            // sign, which is half a turn and not a mirroring.
            moved->place = Trf({hand * side, 0, 0}, {0, side, 0}, {0, 0, 1}, {}) * moved->place;
            // The line above has turned the origin as well, so it is set afterwards.
            moved->place.setOrigin({along, 0, at.z});
            moved->host = host;
            return true;
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            const auto* wall = site.get<VWall>(host);
            double param = 0;
            // The new position is given as a parameter of the wall's curve, not as a length. So
            // the point at this distance is projected onto the curve, and only its parameter is
            // kept.
            wall->getCurve()->closestPoint(state.hosts.at(host).getFrame(along).getOrigin(), nullptr, &param);
            instance->changeHost(wall->getId(), param);
            return Err_Success;
        });
}

// Components move with their host, whether they are selected or not. Furniture stays unless it is selected.
HostedChange moveHost(const std::string& name, const Motion& motion, bool isAlone) {
    return {
        name + (isAlone ? "" : " with its components") + " " + motion.getName(),
        [=](HostedState* state) {
            const auto found = state->hosts.find(name);
            if (found == state->hosts.end() || (isAlone && found->second.kind == HostKind::Worktop))
                return false;
            const Team team = found->second.team;
            // A row moves as a whole, through its leader and only by a plain move.
            if (team.bond == Bond::Row && (!team.leads || motion.kind != Motion::Moved))
                return false;
            for (auto& [other, host] : state->hosts) {
                if (other != name && !(team.bond == Bond::Row && team.isWith(host.team)))
                    continue;
                const Trf former = host.place;
                // Hosts are placed in the world, so the motion is applied from the left. Places of
                // components are relative to their host and follow without being touched.
                host.place = motion.getTransform() * former;
                for (const std::string& component : isAlone ? state->listComponents(other) : std::vector<std::string>())
                    if (Component& left = state->components[component]; state->families[left.family].standsFreely()) {
                        if (team.bond != Bond::None)
                            return false;
                        // Solves new host place * x = former * left.place, so the component stays
                        // where it is in the world. If the host moves by 2 along its own x axis,
                        // the component's x falls by 2.
                        left.place = host.place.invert() * former * left.place;
                    }
            }
            return true;
        },
        [=](Site& site, const HostedState& state) {
            // Members of groups can't be moved by themselves, but follow what they are attached to.
            const auto findMovable = [&](const std::string& member, bool isAttached) {
                // What is attached passes its own id even within a group. Anything else is
                // replaced by its group if it has one.
                const ElementId group = isAttached ? ElementId() : site.get(member)->getGroupId();
                return group.isValid() ? group : site.ids[member];
            };
            std::vector<ElementId> ids{findMovable(name, false)};
            if (!isAlone)
                for (const std::string& component : state.listComponents(name))
                    ids.push_back(
                        findMovable(component, !state.families[state.components.at(component).family].standsFreely()));
            return motion.apply(site.doc.get(), ids);
        }};
}

// Everything on it stays where it is.
HostedChange turnInsideOut(const std::string& wall) {
    return changeHosts(
        wall, "exchanges its outside and inside",
        [=](HostedState*, const std::string&, Host* turned) {
            turned->isInsideOut = !turned->isInsideOut;
            return turned->kind == HostKind::Wall;
        },
        [=](Site& site, const HostedState&, Element* element) {
            asKindOf<VWall>(element)->flip_(site.doc.get());
            return Err_Success;
        });
}

HostedChange stretch(const std::string& wall, int end, double by) {
    return changeHosts(
        wall, AString::format("gets longer by %g at its %s", by, end ? "end" : "start").c_str(),
        [=](HostedState* state, const std::string& name, Host* host) {
            if (host->kind != HostKind::Wall || host->radius != 0)
                return false;
            host->length += by;
            // The frame has its origin at the start, so growth at the end changes nothing but the
            // length.
            if (end == 1)
                return true;
            // The origin moves back with the start, and components are shifted forward by as much
            // to stay in place. With by = 1.5, one at 4 is now at 5.5, counted from an origin 1.5
            // further back.
            host->place = host->place * Trf::translation({-by, 0, 0});
            for (const std::string& component : state->listComponents(name))
                state->components[component].place = Trf::translation({by, 0, 0}) * state->components[component].place;
            return true;
        },
        [=](Site&, const HostedState& state, Element* element) {
            const Host& host = state.hosts.at(wall);
            // The length is still the former one here. A wall of length 10 that grows by 2 now
            // ends at x = 12 or starts at x = -2 in its old frame, which is then mapped to the
            // world.
            return element->getCurveDriverForWrite()->setLineEnd(
                element, end, host.place.mapPoint({end ? host.length + by : -by, 0, 0}));
        });
}

HostedChange raiseHost(const std::string& host, double height) {
    return changeHosts(
        host, AString::format("is %g above its level", height).c_str(),
        [=](HostedState* state, const std::string&, Host* raised) {
            XYZ origin = raised->place.getOrigin();
            // The height is absolute and not added to the former one: with the level at 3 and a
            // height of 0.5, z is 3.5. Components follow through the frame of their host.
            origin.z = state->elevation + height;
            raised->place.setOrigin(origin);
            return !raised->isSloping && raised->kind != HostKind::Worktop;
        },
        [=](Site&, const HostedState&, Element* element) {
            if (auto* slab = asKindOf<SketchedHost>(element))
                return slab->setHeightAboveLevel(height);
            asKindOf<VWall>(element)->setHeightAboveLevel(height);
            return Err_Success;
        });
}

// A sloping slab belongs to no level.
HostedChange raiseLevel(double elevation) {
    return {AString::format("level at %g", elevation).c_str(),
            [=](HostedState* state) {
                // Needs the former elevation and so comes before the assignment. Lifting by the
                // difference keeps the height above the level: when it goes from 3 to 3.5, a host
                // at 4 gets to 4.5.
                const Trf rise = Trf::translation({0, 0, elevation - state->elevation});
                state->elevation = elevation;
                for (auto& [name, host] : state->hosts)
                    if (!host.isSloping)
                        host.place = rise * host.place;
                return true;
            },
            [=](Site& site, const HostedState&) {
                site.get<Level>("level")->setElevation_(elevation);
                return Err_Success;
            }};
}
