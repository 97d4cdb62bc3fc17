// Ducts, pipes and fittings.
#include "Scene.h"

#include "Ductory/MEPCurve.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "tests/support/FittingFamily.h"

namespace {

// Draws one straight run, 9 long at height 3, for either domain. No host is involved, so the
// subject can turn freely.
void drawPipe(Scene& s, ConnectorDomainType::Enum domain) {
    s.draw([&] { s.treat(s.drawing.draw(new MEPCurve(&s.doc, domain, {0, 0, 3}, {9, 0, 3}))); });
    s.turns = true;
}

// With a pipe at each connector.
void drawPiped(Scene& s, const FittingFamily& family) {
    // The family is built in a document of its own and saved as "Fitting", the name under which
    // findType looks it up below. Saving must therefore come before placing.
    ADocument doc;
    family.draw(&doc);
    const XYZ size = family.size;
    s.save(&doc, "Fitting");
    s.draw([&] {
        const XYZ at(9, 0, 0);
        auto* fitting = s.treat(asKindOf<FamilyInstance>(s.drawing.place(s.drawing.findType("Fitting", "Small"), at)));
        for (size_t i = 0; i < family.sides.size(); ++i) {
            // For the tank, size {3, 2, 5} and side {0, 0, 1} put near at {9, 0, 2.5}; with i = 1
            // far is 7 further up, at {9, 0, 9.5}.
            const XYZ &side = family.sides[i], near = at + 0.5 * XYZ(side.x * size.x, side.y * size.y, side.z * size.z),
                      far = near + (6.0 + i) * side;
            // The first pipe runs towards the fitting and the others away from it, so the end to
            // connect is 1 for the first and 0 for the rest. Connector i must belong to side i.
            const bool leadsAway = i > 0;
            auto* pipe =
                new MEPCurve(&s.doc, ConnectorDomainType::Piping, leadsAway ? near : far, leadsAway ? far : near);
            s.treat(s.drawing.draw(pipe))
                ->getEndConnector(leadsAway ? 0 : 1)
                ->addRef(fitting->getConnectorManager()->getAt(i));
        }
    });
    s.turns = true;
}

}  // namespace

std::vector<Kind> listServices() {
    return {
        {"pipe", [](Scene& s) { drawPipe(s, ConnectorDomainType::Piping); }},
        {"duct", [](Scene& s) { drawPipe(s, ConnectorDomainType::Hvac); }},
        {"pipes with an elbow",
         [](Scene& s) {
             drawPiped(s, {OST_PipeFitting, MEPBehaviorBits::Elbow, PartType::Elbow, {{-1, 0, 0}, {0, 1, 0}}});
         }},
        {"pipes with a tee",
         [](Scene& s) {
             drawPiped(s, {OST_PipeFitting, MEPBehaviorBits::Tee, PartType::Tee, {{-1, 0, 0}, {1, 0, 0}, {0, 1, 0}}});
         }},
        {"tank with pipes",
         [](Scene& s) {
             drawPiped(s, {OST_MechanicalEquipment, 0, PartType::None, {{-1, 0, 0}, {0, 0, 1}}, {3, 2, 5}});
         }},
    };
}
