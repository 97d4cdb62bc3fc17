// Values and types of components and their hosts, and new versions of families.
#include "Hosted.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

namespace {

// The parameter is looked up on type A of the family, yet the value goes to the given element,
// which can be a type or a component. So this serves resizeType() as well as resize().
Err setSize(const Site& site, const HostedState& state, Element* element, int family, int size, double value) {
    return element->setParameterValue(
        Drawing(site.doc.get()).findParameter(findType(site, state, family, 0), kSizeNames[size]),
        ParameterValue::create(ParamStorage(value)).get());
}

}  // namespace

HostedChange resizeType(int family, int type, int size, double value) {
    return {AString::format("%s of type %d%c = %g", kSizeNames[size], family, type ? 'B' : 'A', value).c_str(),
            [=](HostedState* state) {
                state->families[family].types[type][size] = value;
                // Only for sizes that the types determine. Where components have their own value,
                // resize() applies instead.
                return !state->families[family].isOwn[size];
            },
            [=](Site& site, const HostedState& state) {
                return setSize(site, state, findType(site, state, family, type), family, size, value);
            }};
}

HostedChange resize(const std::string& component, int size, double value) {
    return changeComponent(
        component, AString::format("gets a %s of %g", kSizeNames[size], value).c_str(),
        [=](HostedState* state, Component* changed) {
            changed->own[size] = value;
            return state->families[changed->family].isOwn[size];
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            return setSize(site, state, instance, state.components.at(component).family, size, value);
        });
}

HostedChange exchangeType(const std::string& component) {
    return changeComponent(
        component, "gets the other type of its family",
        [=](HostedState*, Component* changed) {
            changed->type = 1 - changed->type;
            return true;
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            // The state is still the former one here, so the target is 1 - before.type, the same
            // type that the first function arrives at: 0 becomes 1 and 1 becomes 0.
            const Component& before = state.components.at(component);
            return Drawing::changeType(instance, findType(site, state, before.family, 1 - before.type)->getId());
        });
}

HostedChange exchangeFamily(const std::string& component) {
    return changeComponent(
        component, "gets a type of the other family",
        [=](HostedState* state, Component* changed) {
            // Both families are looked up before the component's index changes. 1 - family relies
            // on the index being 0 or 1.
            const HostedFamily &former = state->families[changed->family], &next = state->families[1 - changed->family];
            changed->family = 1 - changed->family;
            // Sizes that come from the type take the value of the same type, A or B, in the other
            // family. Own values survive the exchange.
            for (const int size : {Width, Height, Depth})
                if (!former.isOwn[size])
                    changed->own[size] = next.types[changed->type][size];
            // Keeps the lower edge at its height. With former.foot = 3 and next.foot = 2, the
            // origin rises by 1 and the edge is where it was.
            if (next.hasOpening)
                changed->place = changed->place * Trf::translation({0, 0, former.foot - next.foot});
            // The exchange carries over the host, the kind of opening and the own values, so the
            // families must agree on them.
            return former.host == next.host && former.category == next.category &&
                   former.hasOpening == next.hasOpening && former.isOwn == next.isOwn;
        },
        [=](Site& site, const HostedState& state, FamilyInstance* instance) {
            const Component& before = state.components.at(component);
            return Drawing::changeType(instance, findType(site, state, 1 - before.family, before.type)->getId());
        });
}

// Existing types keep their values.
HostedChange reload(int family, const HostedFamily& next) {
    return {"new version of " + next.name + ": " + next.describe(),
            [=](HostedState* state) {
                // A copy and not a reference, since the next line overwrites the entry while the
                // old foot and types are still needed.
                const HostedFamily former = state->families[family];
                state->families[family] = next;
                state->families[family].types = former.types;
                // Windows keep their sill height, while fixtures move to the height at which they are drawn now.
                for (auto& [name, component] : state->components)
                    if (component.family == family && next.hasOpening)
                        component.place = component.place * Trf::translation({0, 0, former.foot - next.foot});
                return true;
            },
            [=](Site& site, const HostedState&) {
                // The file has to be saved first, because load() reads it from the path for this
                // name.
                next.save(&site);
                setFamilyReloadAnswer({true, false, false});
                return Drawing(site.doc.get()).load(site.pathOf(next.name));
            }};
}

HostedChange thicken(const std::string& host, double thickness) {
    return changeHosts(
        host, AString::format("gets %g thick", thickness).c_str(),
        [=](HostedState*, const std::string&, Host* changed) {
            changed->thickness = thickness;
            return true;
        },
        [=](Site& site, const HostedState& state, Element* element) {
            // In the document, the thickness belongs to the type of the host, so the host gets the
            // type for its kind and the new thickness.
            return Drawing::changeType(element, findHostType(site, state.hosts.at(host).kind, thickness));
        });
}
