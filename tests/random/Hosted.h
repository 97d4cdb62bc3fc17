// Hosts, the components on them, and changes to both. Everything on a host keeps its place in the frame of the host, so
// its position in the building is the product of two transforms.
#pragma once

#include "HostedFamily.h"
#include "RandomStory.h"

class ElementType;
class FamilyInstance;
struct Motion;

// How copies are tied to each other: changes of one apply to all. In a row, only the first one can be changed.
enum class Bond { None, Group, Row };
struct Team {
    Bond bond = Bond::None;
    int number = 0;
    bool leads = true;
    bool isMirrored = false;  // by its group

    bool isWith(const Team& other) const { return bond != Bond::None && bond == other.bond && number == other.number; }
};

struct Host {
    HostKind kind = HostKind::Wall;
    double thickness = 0, length = 0;
    double radius = 0;  // of curved walls; negative if they curve to the right
    Trf place;          // x runs along the host; z runs up walls, and y along the other side of slabs
    bool isSloping = false;
    bool isInsideOut = false;  // its outside faces -Y
    Team team;

    int getUp() const { return kind == HostKind::Wall ? 2 : 1; }
    Trf getFrame(double along) const;  // at this distance from its start
};
struct Component {
    std::string host;
    int family = 0, type = 0;
    Sizes own{};
    Trf place;
    Team team;
};
struct HostedState {
    static constexpr double kThicknesses[] = {0.4, 0.75, 1.3};
    static constexpr double kHeight = 12;  // of hosts

    std::vector<HostedFamily> families;
    std::map<std::string, Host> hosts;
    std::map<std::string, Component> components;
    double elevation = 0;

    Sizes getSizes(const Component& component) const;
    Trf locate(const Component& component) const;      // in the building
    double getFace(const Component& component) const;  // where it is placed, across its host
    XYZ getWay(const std::string& component, const XYZ& onHost) const;
    std::vector<std::string> listComponents(const std::string& host) const;
    bool isPossible() const;  // components are on their hosts and don't overlap, and hosts don't meet
    Findings expect() const;
    static Findings look(const Site& site);
};
using HostedChange = RandomStory<HostedState>::Change;

ElementId findHostType(const Site& site, HostKind kind, double thickness);
ElementType* findType(const Site& site, const HostedState& state, int family, int type);

// ---- Values and types (HostedValues.cpp)
HostedChange resizeType(int family, int type, int size, double value);
HostedChange resize(const std::string& component, int size, double value);
HostedChange exchangeType(const std::string& component);
HostedChange exchangeFamily(const std::string& component);  // for a similar component
HostedChange reload(int family, const HostedFamily& next);
HostedChange thicken(const std::string& host, double thickness);

// ---- Places (HostedPlaces.cpp)
HostedChange flip(const std::string& component, int axis);
HostedChange turn(const std::string& component, int degrees);  // on level slabs
HostedChange slide(const std::string& component, double along, double up);
HostedChange changeHost(const std::string& component, const std::string& host, double along);
HostedChange moveHost(const std::string& host, const Motion& motion, bool isAlone);
HostedChange turnInsideOut(const std::string& wall);
HostedChange stretch(const std::string& wall, int end, double length);
HostedChange raiseHost(const std::string& host, double height);
HostedChange raiseLevel(double elevation);

// ---- Copies (HostedCopies.cpp)
// The copies are named after the `number` of the change.
std::string getCopyName(int number);
// Mirrored copies are at the same distance.
HostedChange copyComponent(int number, const std::string& component, Bond bond, int count, double along,
                           bool isMirrored);
HostedChange copyHost(int number, const std::string& host, Bond bond, const Motion& motion);
HostedChange remove(const std::string& component);

// A change of one component and those that follow it. `advance` returns false if it isn't possible.
HostedChange changeComponent(const std::string& name, const std::string& what,
                             const std::function<bool(HostedState*, Component*)>& advance,
                             const std::function<Err(Site&, const HostedState&, FamilyInstance*)>& apply);
// The same for a host.
HostedChange changeHosts(const std::string& name, const std::string& what,
                         const std::function<bool(HostedState*, const std::string&, Host*)>& advance,
                         const std::function<Err(Site&, const HostedState&, Element*)>& apply);
