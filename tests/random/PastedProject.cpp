// The project in which fragments are drawn, and what they should look like. Its file is drawn once for all trials.
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPCurve.h"
#include "Formex/CurveLoop.h"
#include "Gathra/ElementGroup.h"
#include "HouseFamilies.h"
#include "Kernova/Datums/Storeys.h"
#include "Pasted.h"
#include "Pictal/GCurve.h"
#include "Profiles.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/Kinds.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"

#include <map>
#include <tuple>

namespace {

// openProject finds levels by number, so it can't be given more heights than this. findExpected
// sets all six.
constexpr int kNumLevels = 6;

// A cube with connectors at its left and back.
void drawElbow(Drawing* author) {
    auto* family = asKindOf<Family>(author->paper->getOwnerFamilyBase());
    family->setBehaviorType(MEPBehaviorBits::Elbow);
    family->setPartType(PartType::Elbow);
    // The cube reaches from -0.5 to 0.5 each way, so its middle is the point at which it is
    // placed.
    ExtrusionElem::create(author->paper,
                          author->addSketch(author->addSketchPlane(author->addPlane(2, 0)),
                                            {{-0.5, -0.5, 0}, {0.5, -0.5, 0}, {0.5, 0.5, 0}, {-0.5, 0.5, 0}}),
                          -0.5, 0.5);
    // The connectors sit in the middle of two faces and look outwards. Their order is the one by
    // which drawPipes picks them.
    for (const XYZ& side : {XYZ(-1, 0, 0), XYZ(0, 1, 0)})
        ConnectorElem::create(author->paper, 0.5 * side, side, ConnectorDomainType::Piping);
    // This comes after both connectors exist, since the data of the family is computed from them.
    ConnectorElem::computeAndSetFamilyData(family, family);
    author->addType("Small");
}

// Keeps the ids by name next to the file, because a document that is opened from it has the same
// elements but no names for them.
struct ProjectFile : TempFile {
    std::map<std::string, ElementId> ids;

    ProjectFile() {
        Site site;
        site.change([&] {
            Drawing drawing(site.doc.get());
            initStyleSettings(site.doc.get(), UnitSystem::Metric);
            for (int i = 0; i < kNumLevels; ++i)
                site.note("level " + std::to_string(i), drawing.addLevel(10 * i));
            for (const double thickness : {0.5, 1.0})
                site.note(AString::format("layers %g", thickness).c_str(),
                          drawing.draw(new BasicWallType(site.doc.get(), thickness, WallFunction::Exterior)));
        });
        loadHouseFamilies(site);
        const std::tuple<const char*, ElementId, Template> kinds[] = {
            {"Desk", OST_Furniture, Template::Plain},
            {"Counter", OST_Casework, Template::Wall},
            {"Lamp", OST_LightingFixtures, Template::Face},
            {"Ceiling lamp", OST_LightingFixtures, Template::Ceiling},
            {"Chimney", OST_SpecialityEquipment, Template::Roof}};
        // A family is made in a document of its own, and gets into the project through its file,
        // so it must be saved before it is loaded. A problem is noted with the name of the family,
        // and the loop goes on, so one run can tell about several.
        for (const auto& [name, category, kind] : kinds) {
            KindFamily family;
            if (const std::string problem = family.make(category, kind); !problem.empty())
                site.fail(name + (": " + problem));
            site.expect(DocumentFile::saveAs(&family.doc, site.pathOf(name)), name);
            Drawing(site.doc.get()).load(site.pathOf(name));
        }
        saveFamily(site, "Elbow", OST_PipeFitting, drawElbow);
        Drawing(site.doc.get()).load(site.pathOf("Elbow"));
        site.note("beam", BeamFamily().load(site.doc.get()));
        site.note("post", ColumnFamily().load(site.doc.get()));
        site.expect(DocumentFile::saveAs(site.doc.get(), path.c_str()), "saving the project");
        ids = site.ids;
        // If anything failed, the constructor throws. The static in openProject then isn't
        // initialized, and the next call tries again.
        if (const std::string fault = site.takeFault(); !fault.empty())
            throw std::runtime_error(fault);
    }
};

// Solids, or otherwise the corners of a room or the ends of a pipe.
std::vector<Corners> findShape(const Element* element) {
    if (const auto* room = asKindOf<RoomElem>(element)) {
        Corners corners;
        // The start of each edge is enough: in a closed outline, its end is the start of the next
        // one.
        for (const GCurve* edge : room->getOutline())
            corners.push_back(edge->getEnd(0));
        return {corners};
    }
    if (const auto* pipe = asKindOf<MEPCurve>(element))
        return {{pipe->getEnd(0), pipe->getEnd(1)}};
    return findSolids(element);
}

}  // namespace

void openProject(Site* site, const std::vector<double>& levels) {
    // The file is made once, at the first call. Every call opens a document of its own from it, so
    // no trial sees what another has changed.
    static const ProjectFile file;
    site->doc = DocumentFile::open(file.path.c_str()).document;
    site->ids = file.ids;
    site->change([&] {
        // Levels that aren't given keep the heights from the file, 10 apart.
        for (size_t i = 0; i < levels.size(); ++i)
            site->get<Level>("level " + std::to_string(i))->setElevation_(levels[i]);
    });
    // Without this, undoing everything in a trial could also take back the heights of the levels.
    site->doc->getTransactions().clearHistory();
}

Findings lookAtFragments(const Site& site) {
    Findings found;
    // A slash is in the names of whatever belongs to a fragment, so levels and types are left out.
    // Elements that no longer exist are missing from the findings, which lets a comparison notice
    // that they are gone.
    for (const auto& [name, id] : site.ids)
        if (const Element* element = name.find('/') != std::string::npos ? site.doc->getElement(id) : nullptr)
            found.solids[name] = findShape(element);
    return found;
}

// Results are kept by fragment, height and changes in their order. References to them stay valid,
// since a map doesn't move its entries when it grows.
const Findings& findExpected(const Fragment& fragment, double height, const std::vector<int>& changes) {
    static std::map<std::tuple<const Fragment*, double, std::vector<int>>, Findings> known;
    const auto [found, isNew] = known.try_emplace({&fragment, height, changes});
    if (!isNew)
        return found->second;
    Site site;
    // Only the first storey has the height asked for. With 12, the levels are at 0, 12, 22, 32, 42
    // and 52.
    openProject(&site, {0, height, height + 10, height + 20, height + 30, height + 40});
    const Plot plot{site, fragment.name};
    site.change([&] { fragment.draw(plot); });
    // Each change is a step of its own, so that it meets what the one before has left.
    for (const int change : changes)
        site.change([&] { return fragment.changes[change].apply(plot); });
    return found->second = lookAtFragments(site);
}
