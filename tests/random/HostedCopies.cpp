// Copies of components on the same host, and of hosts with everything on them: alone, in groups and in rows.
#include "Hosted.h"
#include "Instances/FamilyInstance.h"
#include "Repetition.h"

#include <algorithm>

namespace {

using Ids = std::vector<ElementId>;

// Makes the elements for both kinds of copy. `count` only matters for groups and rows; without a
// bond, the motion copies the elements by itself and the count isn't passed on.
Ids addCopies(Site& site, const std::string& name, const Ids& ids, Bond bond, const Motion& motion, int count) {
    return bond == Bond::None ? motion.applyToCopies(site.doc.get(), ids)
                              : Repetition{motion, count, bond == Bond::Row}.apply(site, name, ids);
}

}  // namespace

// Copies along a curved wall are turned about its centre.
static Motion getStep(const Host& host, double along) {
    // On a curved wall `along` is an arc length, so the angle is `along / radius`: 5 along a
    // radius of 20 is a turn of 0.25. With a negative radius both the centre and the angle change
    // sides, so that copies still advance towards the end of the wall.
    return host.radius == 0 ? Motion{Motion::Moved, host.place.mapVector({along, 0, 0})}
                            : Motion{Motion::Turned, {0, host.radius, 0}, along / host.radius, host.place};
}
// `at` is the distance of the mirror plane from the start of the host, not the distance between
// copies. On curved walls the plane goes through the centre, at the angle that belongs to this
// distance.
static Motion getMirror(const Host& host, double at) {
    return host.radius == 0 ? Motion{Motion::Mirrored, {at, 0, 0}, 0, host.place}
                            : Motion{Motion::Mirrored, {0, host.radius, 0}, at / host.radius, host.place};
}

std::string getCopyName(int number) { return "copy " + std::to_string(number); }

HostedChange copyComponent(int number, const std::string& component, Bond bond, int count, double along,
                           bool isMirrored) {
    const std::string copy = getCopyName(number);
    // Change 7 with three copies gives "copy 7", "copy 7.2" and "copy 7.3". Both lambdas below use
    // this, so the state and the ids of the site agree on names.
    const auto nameOf = [=](int i) { return i == 1 ? copy : copy + "." + std::to_string(i); };
    return {component + AString::format(" copied %d times, %g apart%s%s", count, along, isMirrored ? ", mirrored" : "",
                                        bond == Bond::Group ? ", in groups"
                                        : bond == Bond::Row ? ", in a row"
                                                            : "")
                            .c_str(),
            [=](HostedState* state) {
                const auto found = state->components.find(component);
                // A component can be in one team only, so one that is already tied isn't copied
                // again, not even without a bond.
                if (found == state->components.end() || found->second.team.bond != Bond::None)
                    return false;
                // The original joins the team too, and leads it by default. It has to be changed
                // before `next` is taken from it, so that the copies inherit the bond and the
                // number.
                found->second.team = {bond, number};
                Component next = found->second;
                next.team.leads = bond != Bond::Row;
                next.team.isMirrored = isMirrored;
                Trf way = Trf::translation({along, 0, 0});
                // The plane is halfway to the copy: with the component at 3 and `along` 4 it is at
                // 5, and the copy gets to 7. Mirroring twice leads back to the original, so this
                // suits a single copy.
                if (isMirrored)
                    way.setMirrorTrf({next.place.getOrigin().x + along / 2, 0, 0}, {1, 0, 0});
                for (int i = 1; i <= count; ++i) {
                    // Each copy is placed from the previous one, so the steps add up. Places stay
                    // in the frame of the host, where x is the distance along it even if the wall
                    // is curved.
                    next.place = way * next.place;
                    state->components[nameOf(i)] = next;
                }
                return true;
            },
            [=](Site& site, const HostedState& state) {
                const Component& original = state.components.at(component);
                const Host& host = state.hosts.at(original.host);
                const Motion step =
                    isMirrored ? getMirror(host, original.place.getOrigin().x + along / 2) : getStep(host, along);
                const Ids copies = addCopies(site, copy, {site.ids[component]}, bond, step, count);
                // The copies are expected in order of their steps, the nearest first, as the state
                // has named them.
                for (size_t i = 0; i < copies.size(); ++i)
                    site.ids[nameOf(static_cast<int>(i) + 1)] = copies[i];
                return copies.empty() ? Err_Failure : Err_Success;
            }};
}

// A row that is copied with its host stays a row, unless some of its members are on other hosts.
static Team copyRow(const HostedState& state, const std::vector<std::string>& onHost, const Team& row, int number) {
    // Called for one member at a time, with its team as `row`. The members of a row must all come
    // to the same answer, so nothing here depends on which of them is asking.
    const auto isMember = [&](const std::string& name) { return row.isWith(state.components.at(name).team); };
    const auto isWhole = [&](const auto& component) {
        return !isMember(component.first) || std::ranges::find(onHost, component.first) != onHost.end();
    };
    if (row.bond != Bond::Row || !std::ranges::all_of(state.components, isWhole))
        return {};
    // The first member on the host gives the number, so all members of a row get the same one and
    // two rows on a host get different ones. With change 7, a row starting at index 0 becomes
    // 2007, and one starting at index 1 becomes 3007.
    const auto first = static_cast<int>(std::ranges::find_if(onHost, isMember) - onHost.begin());
    return {Bond::Row, 1000 * (first + 2) + number, row.leads};
}

HostedChange copyHost(int number, const std::string& host, Bond bond, const Motion& motion) {
    const std::string copy = getCopyName(number);
    return {host + " with its components copied" +
                (bond == Bond::Group ? " in a group"
                 : bond == Bond::Row ? " in a row"
                                     : "") +
                ", " + motion.getName(),
            [=](HostedState* state) {
                const auto found = state->hosts.find(host);
                // Rows of hosts are only made by moving, not by turning or mirroring.
                if (found == state->hosts.end() || (bond == Bond::Row && motion.kind != Motion::Moved))
                    return false;
                const std::vector<std::string> components = state->listComponents(host);
                const auto isTied = [](const auto& thing) { return thing.team.bond != Bond::None; };
                // A new bond would replace the old one of the host or a component, so none of them
                // may be tied yet. Copies without a bond have no such condition.
                if (bond != Bond::None &&
                    (isTied(found->second) || std::ranges::any_of(components, [&](const std::string& component) {
                         return isTied(state->components[component]);
                     })))
                    return false;
                // Ties one thing to its twin. Each pair gets a number of its own, because a change
                // of a component applies to its twin but not to its neighbours: for change 7 the
                // host has 1007 and the components 2007, 3007 and so on. `leads` is set last, and
                // only on the twin, so the original still leads a row.
                const auto tie = [&](auto* first, auto* second, int i) {
                    second->team = {};
                    if (bond != Bond::None)
                        first->team = second->team = {bond, 1000 * i + number};
                    second->team.leads = bond != Bond::Row;
                };
                Host second = found->second;
                second.place = motion.getTransform() * second.place;
                tie(&found->second, &second, 1);
                state->hosts[copy] = second;
                for (size_t i = 0; i < components.size(); ++i) {
                    Component& first = state->components[components[i]];
                    Component twin = first;
                    // Its place is kept, since it is relative to the host, which has already been
                    // moved.
                    twin.host = copy;
                    if (bond == Bond::None)
                        twin.team = copyRow(*state, components, first.team, number);
                    else
                        tie(&first, &twin, static_cast<int>(i) + 2);
                    state->components[components[i] + " in " + copy] = twin;
                }
                return true;
            },
            [=](Site& site, const HostedState& state) {
                Ids ids{site.ids[host]};
                // The twins are on `copy`, so this list is the same before and after the change,
                // and its order matches the names given above.
                const std::vector<std::string> components = state.listComponents(host);
                for (const std::string& component : components)
                    ids.push_back(site.ids[component]);
                const Ids copies = addCopies(site, copy, ids, bond, motion, 1);
                // The host comes first in `ids`, then its components, and the copies are read back
                // in that order. If some are missing, they can't be matched to names.
                if (copies.size() < ids.size())
                    return Err_Failure;
                site.ids[copy] = copies[0];
                for (size_t i = 0; i < components.size(); ++i)
                    site.ids[components[i] + " in " + copy] = copies[i + 1];
                return Err_Success;
            }};
}

HostedChange remove(const std::string& component) {
    return {component + " deleted",
            [=](HostedState* state) {
                const auto found = state->components.find(component);
                // Tied components are refused, as the rest of their team would have to be dealt
                // with as well.
                if (found == state->components.end() || found->second.team.bond != Bond::None)
                    return false;
                state->components.erase(found);
                return true;
            },
            [=](Site& site, const HostedState&) {
                site.doc->deleteElementAndChildren(site.ids[component]);
                return Err_Success;
            }};
}
