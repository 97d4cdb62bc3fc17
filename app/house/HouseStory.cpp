/*
 * Plays a house demo that checks itself: a table of chapters builds the house in m_doc, changes it
 * step by step, and compares measured sizes and volumes with numbers worked out by hand. Families
 * are drawn in documents of their own, saved to m_folder and loaded from there. The chapters share
 * m_walls, m_inserts, m_outlines and m_solidWalls. The last is the volume that the walls would
 * have without openings, so a chapter that changes the walls for good must update it, and the
 * openings are found as m_solidWalls - volumeOfWalls().
 */
#include "HouseStory.h"

#include "Authoring/NewFamily.h"
#include "Checks/FamilyValidationRulesMgr.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "FrameFamilies.h"
#include "Inkwell/ViewPicture.h"
#include "InsertFamily.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Ostrel/Outline.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "PlacementTool.h"
#include "RectangleSection.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>
#include <filesystem>
#include <optional>
#include <set>

namespace {

// Dimensions of the house in millimetres.
constexpr double kLength = 10000, kDepth = 8000, kStoreyHeight = 2800, kThickness = 300;
// The x of the partition's line.
constexpr double kPartition = 6100;
// Used for the beam family and again for the section in measureBeams, so that both describe the
// same rectangle.
constexpr double kBeamWidth = 120, kBeamHeight = 240;

// Gives one box for each solid, in the order in which they are found. A solid is measured in its
// own coordinates and its box is then transformed into those of the document, so the boxes fit
// tightly only for turns by right angles, like those of the walls here.
std::vector<Outline> getBoxesOfSolids(const FamilyInstance* insert) {
    Arr<const Geometry*> solids;
    Arr<Trf> ways;
    parseForGeometry(insert->getGRep(), GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, 3), &solids, &ways);
    std::vector<Outline> boxes(solids.size());
    for (int i = 0; i < solids.size(); ++i) {
        solids[i]->addToBBox(&boxes[i]);
        boxes[i].transform(ways[i]);
    }
    return boxes;
}

}  // namespace

// Listening starts before the first chapter, so that a refused change in any of them can leave its
// reasons in m_failures.
HouseStory::HouseStory(const std::string& folder) : Story(folder), m_drawing(&m_doc) { listenTo(m_doc); }

HouseStory::~HouseStory() = default;

bool HouseStory::play() {
    // The order matters. For example, copyStorey counts on the 400 mm walls from moveWalls,
    // loadNewVersion on the door width from changeValues, addCanopy on the moved front wall, and
    // openOld on the file from saveAndReopen.
    void (HouseStory::*const chapters[])() = {
        &HouseStory::build,          &HouseStory::drawFamilies, &HouseStory::loadFamilies, &HouseStory::placeInserts,
        &HouseStory::changeValues,   &HouseStory::moveWalls,    &HouseStory::flipDoor,     &HouseStory::copyStorey,
        &HouseStory::loadNewVersion, &HouseStory::addCanopy,    &HouseStory::measureBeams, &HouseStory::deleteWall,
        &HouseStory::refuseBadInput, &HouseStory::drawPictures, &HouseStory::addLeanTo,    &HouseStory::saveAndReopen,
        &HouseStory::openOld,        &HouseStory::checkAll};
    // After the first wrong result the remaining chapters are skipped, since their expected
    // numbers would no longer apply.
    for (const auto chapter : chapters)
        if (m_isRight)
            (this->*chapter)();  // each step builds on the previous ones
    return m_isRight;
}

// ---- The steps of the demo ---------------------------------------------------------------------------------------

void HouseStory::build() {
    const double x = kLength * kMm, y = kDepth * kMm;
    const XYZ corners[] = {{0, 0, 0}, {x, 0, 0}, {x, y, 0}, {0, y, 0}};
    const int result = change(m_doc, "House", [&] {
        initStyleSettings(&m_doc, UnitSystem::Metric);
        // The levels are at 0, 2800 and 5600 mm. The last one carries the roof.
        for (int i = 0; i < 3; ++i)
            m_floors[i] = m_drawing.addLevel(i * kStoreyHeight * kMm);
        const ElementId wallType =
            m_drawing.draw(new BasicWallType(&m_doc, kThickness * kMm, WallFunction::Exterior))->getId();
        m_slabType = m_drawing.draw(new BasicWallType(&m_doc, 200 * kMm, WallFunction::Exterior))->getId();
        Arr<ElementId> ids;
        for (int storey = 0; storey < 2; ++storey) {
            m_plans[storey] = m_drawing.draw(new DBViewPlan(&m_doc, ElementId(), m_floors[storey]->getId()));
            // The index in m_walls is 4 * storey + i: 0 and 4 are the front walls at y = 0, 1 and
            // 5 those at x = 10000, 2 and 6 the back, 3 and 7 those at x = 0. Each line runs from
            // the next corner back to this one, which puts the outside on its left. Other chapters
            // use these indices directly.
            for (int i = 0; i < 4; ++i) {
                const XYZ up(0, 0, storey * kStoreyHeight * kMm);
                m_walls.push_back(makeNewWall(WallClass::Basic, &m_doc,
                                              GLine(corners[(i + 1) % 4] + up, corners[i] + up), wallType,
                                              m_floors[storey]->getId(), kStoreyHeight * kMm));
                ids.push_back(m_walls.back()->getId());
            }
        }
        const double middle = kPartition * kMm;
        const auto* thin = m_drawing.draw(new BasicWallType(&m_doc, 116 * kMm, WallFunction::Interior));
        // The partition is kept out of m_walls, so volumeOfWalls() leaves it out. Its 2600 mm are
        // the storey height less the 200 mm of the slab type.
        m_partition = makeNewWall(WallClass::Basic, &m_doc, GLine({middle, 0, 0}, {middle, y, 0}), thin->getId(),
                                  m_floors[0]->getId(), 2600 * kMm);
        ids.push_back(m_partition->getId());
        // The walls are joined only now, when all of them exist. The volume expected below counts
        // each corner once.
        autoJoin(&m_doc, false, ids);
        for (int i = 0; i < 3; ++i) {
            // The ground floor and the roof extend slightly past the walls; the floor between them ends inside the
            // walls.
            const double out = i == 1 ? 0 : 300 * kMm;
            std::vector<XYZ> outline;
            for (const XYZ& corner : corners)
                outline.push_back(corner + XYZ(corner.x ? out : -out, corner.y ? out : -out, i * kStoreyHeight * kMm));
            VarSketch* sketch = m_drawing.addSketch(m_drawing.addSketchPlane(m_floors[i]), outline);
            // Kept for moveWalls, which shifts curve 0 of each outline. That is the front edge,
            // from the first corner to the second.
            m_outlines.push_back(sketch);
            SketchedHost* slab = nullptr;
            if (i < 2)
                slab = Floor::create(&m_doc, m_slabType, sketch);
            else
                slab = Roof::create(&m_doc, m_slabType, sketch);
            slab->setAssocLevelId_Internal(m_floors[i]->getId());
            // Only the slab between the storeys is remembered, because copyStorey copies it with
            // the walls above it.
            m_upperFloor = i == 1 ? slab->getId() : m_upperFloor;
        }
    });
    expect(!result, "the house");
    if (!m_isRight)
        return;
    // No openings are cut yet, so the measured volume is also the full one.
    m_solidWalls = volumeOfWalls();
    tell("A house of 10 x 8 m: two storeys of 2800 mm, eight walls of %.2f m3, two floors and a roof.", m_solidWalls);
    // The centre lines add up to 2 * (10 + 8) = 36 m, which gives 36 * 0.3 * 2.8 = 30.24 m3 for
    // each storey and 60.48 m3 in all.
    expect(isAbout(m_solidWalls, 2 * 36 * 0.3 * 2.8, 1e-6), "the volume of its walls");
}

void HouseStory::drawFamilies() {
    // The knob comes first, because saveFamily loads its file into the door.
    saveKnobFamily();
    saveFamily("Door", OST_Doors, {{"900 x 2100", 900}, {"1200 x 2100", 1200}}, 2100, 0, 50);
    saveFamily("Window", OST_Windows, {{"1500 x 1200", 1500}}, 1200, 900, 50);
    tell("Two families are drawn in a sample wall: a door in two widths with a frame and a knob, and a window.");
}

void HouseStory::loadFamilies() {
    loadFamily(m_doc, "Door");
    loadFamily(m_doc, "Window");
    std::string types;
    // This takes every type in the document, without the filter on isASlave that countOfferedTypes
    // applies.
    for (ElementId id : m_doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
        AString name;
        types += (types.empty() ? "" : ", ") + m_doc.getElement(id)->getName(&name).str();
    }
    tell("They are loaded into the house, which now offers the types %s.", types.c_str());
}

void HouseStory::placeInserts() {
    struct Spot {
        const char *family, *type;
        int wall;
        double along, width, height;  // from the end of the wall's line; the outside is on its left
    };
    // The first two must be doors and the last two windows: the check for knobs below and later
    // chapters go by the position in m_inserts. The window at index 3 is the only one in an upper
    // wall.
    const Spot spots[] = {{"Door", "900 x 2100", 0, 2000, 900, 2100},
                          {"Door", "1200 x 2100", 1, 3850, 1200, 2100},
                          {"Window", "1500 x 1200", 0, 5000, 1500, 1200},
                          {"Window", "1500 x 1200", 4, 8000, 1500, 1200}};
    double opened = 0;
    for (const Spot& spot : spots) {
        m_inserts.push_back(click(spot.family, spot.type, spot.wall, spot.along));
        // From mm3 to m3. The doors cut 0.567 and 0.756 m3 and the windows 0.54 m3 each, 2.403 m3
        // together.
        opened += spot.width * spot.height * kThickness * 1e-9;
        showInsert(spot.type, m_inserts.back(), spot.width, spot.height);
    }
    const double taken = m_solidWalls - volumeOfWalls();
    tell("They cut %.3f m3 out of their walls. The knob of each door is a separate element.", taken);
    for (int i = 0; i < 4; ++i)
        expect(m_inserts[i]->getSubInstTable().size() == (i < 2 ? 1u : 0u), "knobs for the doors alone");
    expect(isAbout(taken, opened), "the openings");
}

void HouseStory::changeValues() {
    FamilySymbol* type = findType("Door", "900 x 2100");
    // Looks up the parameter by name in the family of the front door, then sets it on the given
    // element. The element may be a type, which changes all doors of that type, or a single
    // instance. The value is in mm, and the result is 0 on success. Both callers pass elements of
    // the door family, so that the id fits.
    const auto set = [this](Element* element, const char* name, double value) {
        ElementId id;
        m_inserts[0]->getFamInstFamilyBase()->getDefaultParams()->lookup(&m_doc, name, &id);
        return element->setParameterValue(id, ParameterValue::create(ParamStorage(value * kMm)).get());
    };
    // Two checks: the inner one is for setting the value, the outer one for the commit, where the
    // change can still be refused.
    expect(!change(m_doc, "Width", [&] { expect(!set(type, "Width", 1000), "the new width"); }), "a wider type");
    tell("The type of the narrow door is changed to a width of 1000 mm:");
    showInsert("900 x 2100", m_inserts[0], 1000, 2100);

    // Counted before the height changes, so that a type made for this one door would show up as a
    // difference unless it is a slave.
    const int offered = countOfferedTypes();
    expect(!change(m_doc, "Height", [&] { expect(!set(m_inserts[1], "Height", 2300), "a height of its own"); }),
           "a higher door");
    tell("The wide door gets a different height from its type. There are still %d types:", countOfferedTypes());
    showInsert("1200 x 2100", m_inserts[1], 1200, 2300);
    expect(countOfferedTypes() == offered, "the same types");
}

void HouseStory::moveWalls() {
    // Now 2.538 m3, as the front door has grown to 0.63 m3 and the other to 0.828 m3.
    const double opened = m_solidWalls - volumeOfWalls();
    // The log must exist before the change in order to record the steps that it causes.
    const RegenLog log(&m_doc);
    expect(!change(m_doc, "Move",
                   [&] {
                       // Walls and slab edges move in one transaction, so the model is never
                       // committed with only some of them moved. The inserts and the side walls
                       // aren't moved here; the checks below show that they follow.
                       const XYZ way(0, -1000 * kMm, 0);
                       for (int wall : {0, 4})
                           Drawing::move(m_walls[wall], way);
                       for (const VarSketch* outline : m_outlines)
                           Drawing::move(outline->getCurveElem(0), way);
                   }),
           "moved walls");
    // One element can run several steps, so the set counts each element once.
    std::set<ElementId> regenerated;
    for (const Atom& atom : log.getExecuted())
        regenerated.insert(atom.getElementId());
    tell(
        "The front wall moves out by 1000 mm, with its doors and windows and the edges of the floors: %d steps ran, in "
        "%d of %d elements.",
        static_cast<int>(log.getExecuted().size()), static_cast<int>(regenerated.size()),
        static_cast<int>(m_doc.getAllElementIds().size()));
    // Four side walls, two in each storey, grow by 1 m: 4 * 1.0 * 0.3 * 2.8 = 3.36 m3, which makes
    // 63.84 m3. The front walls keep their length.
    m_solidWalls += 4 * 1.0 * kThickness * kStoreyHeight * 1e-6;
    expect(isAbout(m_solidWalls - volumeOfWalls(), opened), "the same openings");
    showInsert("900 x 2100", m_inserts[0], 1000, 2100);
    expect(isAbout(m_inserts[0]->getTrf().getOrigin().y, -1000 * kMm), "the door in its wall");

    expect(!change(m_doc, "Thickness",
                   [&] {
                       // All eight walls share this type, so one change reaches them all. The
                       // partition has its own type and stays as it is.
                       auto* type = m_doc.getElementAs<BasicWallType>(m_walls[0]->getTypeId());
                       CompoundStructure layers = type->getCompoundStructure();
                       layers.getLayersForWrite()[0].m_width = 400 * kMm;
                       expect(!type->setCompoundStructure(layers), "thicker layers");
                   }),
           "thicker walls");
    // With the centre lines in place, the volume grows in proportion to the thickness: 63.84 * 400
    // / 300 = 85.12 m3. The same factor takes the openings from 2.538 to 3.384 m3, but only if
    // they still pass through the whole wall.
    const double whole = m_solidWalls * 400 / kThickness;
    tell("The walls become 400 mm thick. Doors and windows still cut right through them, now %.3f m3.",
         whole - volumeOfWalls());
    expect(isAbout(whole - volumeOfWalls(), opened * 400 / kThickness), "openings right through");
    m_solidWalls = whole;
}

void HouseStory::flipDoor() {
    const double before = findLeaf(m_inserts[0]);
    expect(!change(m_doc, "Flip", [&] { m_inserts[0]->flipY(); }), "a turned door");
    const double after = findLeaf(m_inserts[0]);
    tell("The front door is flipped: its leaf was %.0f mm %s the centre of the wall, and is now as far %s.",
         std::abs(before), before < 0 ? "outside" : "inside", after < 0 ? "outside" : "inside");
    // The frame is 150 mm deep and the leaf 40 mm thick, as in the volumes of loadNewVersion. A
    // leaf flush with the face of a centred frame is 75 - 20 = 55 mm from the centre. The flip
    // must change the sign and keep the distance.
    expect(isAbout(std::abs(before), 55, 1e-4) && isAbout(after, -before, 1e-4), "the other side");
}

void HouseStory::copyStorey() {
    // The window of the upper front wall isn't listed. It is expected to come along with its wall,
    // and the count of five inserts below checks that.
    Arr<ElementId> storey = {m_upperFloor}, copies;
    for (int i = 4; i < 8; ++i)
        storey.push_back(m_walls[i]->getId());
    const double opened = m_solidWalls - volumeOfWalls();
    expect(!change(m_doc, "Another storey",
                   [&] {
                       // The roof's level goes up to 8400 mm first, which frees the height of 5600
                       // mm for the level that receives the copies.
                       m_floors[2]->setElevation_(3 * kStoreyHeight * kMm);
                       const Level* added = m_drawing.addLevel(2 * kStoreyHeight * kMm);
                       expect(!copyToClipboard(&m_doc, nullptr, storey), "a copied storey");
                       PasteOptions options;
                       options.levelId = added->getId();
                       expect(!pasteFromClipboard(&m_doc, nullptr, options, &copies), "a pasted storey");
                   }),
           "a third storey");
    clearClipboards();
    // The copies are sorted by class: walls join m_walls so that their volume is counted, and the
    // window joins m_inserts. The pasted slab is neither and is passed over.
    for (ElementId id : copies) {
        if (auto* wall = m_doc.getElementAs<VWall>(id))
            m_walls.push_back(wall);
        if (auto* window = m_doc.getElementAs<FamilyInstance>(id)) {
            m_inserts.push_back(window);
            showInsert("1500 x 1200", window, 1500, 1200);
        }
    }
    // Three equal storeys instead of two: 85.12 * 1.5 = 127.68 m3.
    m_solidWalls *= 1.5;
    // In metres, with the new wall thickness: 0.72 m3.
    const double window = 1.5 * 1.2 * 0.4;
    tell("The upper storey is copied, and the roof is raised. The new window cuts %.2f m3 out of its own wall.",
         m_solidWalls - volumeOfWalls() - opened);
    expect(m_inserts.size() == 5 && isAbout(m_solidWalls - volumeOfWalls(), opened + window), "its opening");
}

void HouseStory::loadNewVersion() {
    const double before = Drawing::volumeOfAll(m_inserts[0]) / kCubicMetre;
    const XYZ origin = m_inserts[0]->getTrf().getOrigin();
    // This overwrites the file of the first version. The family and type names must stay the same
    // for the loaded family to be replaced and not joined by another.
    saveFamily("Door", OST_Doors, {{"900 x 2100", 900}, {"1200 x 2100", 1200}}, 2100, 0, 100);
    loadFamily(m_doc, "Door");
    const double after = Drawing::volumeOfAll(m_inserts[0]) / kCubicMetre;
    tell("A new version of the door replaces the old one. Its frame is 100 mm wide instead of 50:");
    tell("  the front door had %.4f m3 and now has %.4f m3.", before, after);
    // The door is still 1000 mm wide, although the new file says 900: the value set in the house
    // outlives the reload. The old opening in the frame is 1000 - 2 * 50 = 900 by 2100 - 50 = 2050
    // mm, which gives 0.03825 m3 of frame and 0.0738 m3 of leaf, or 0.11205 m3. The new one is 800
    // by 2000 mm and gives 0.139 m3. The knob is an element of its own and isn't in these sums.
    expect(isAbout(before, (1.0 * 2.1 - 0.9 * 2.05) * 0.15 + 0.9 * 2.05 * 0.04) &&
               isAbout(after, (1.0 * 2.1 - 0.8 * 2.0) * 0.15 + 0.8 * 2.0 * 0.04),
           "the new frame");
    expect(vecAlmostEqual(m_inserts[0]->getTrf().getOrigin(), origin), "the same place");
}

void HouseStory::addCanopy() {
    saveFrameFamily("Post", OST_StructuralColumns);
    saveFrameFamily("Beam", OST_StructuralFraming);
    loadFamily(m_doc, "Post");
    loadFamily(m_doc, "Beam");
    // In mm. kHouse is the outer face of the front wall: its line is at -1000 after moveWalls, and
    // half of the 400 mm lies outside it.
    constexpr double kTop = 2400, kFront = -3000, kHouse = -1200;
    constexpr double kPosts[] = {600, 3200, 9400};
    std::vector<FamilyInstance*> posts, beams;
    const int result = change(m_doc, "Canopy", [&] {
        const Level* level = m_drawing.addLevel(kTop * kMm);
        const auto pointAt = [&](double x, double y, double z) { return kMm * XYZ(x, y, z); };
        for (const double x : kPosts)
            posts.push_back(placePost(pointAt(x, kFront, 0), level));
        // The lines run from post axis to post axis. The cut back to the faces of the posts is
        // left to the join below.
        for (int i = 0; i < 2; ++i)
            beams.push_back(m_drawing.draw(FamilyInstance::create(
                &m_doc, new GLine(pointAt(kPosts[i], kFront, kTop), pointAt(kPosts[i + 1], kFront, kTop)),
                findType("Beam", "Beam")->getId(), StructuralType::Beam)));
        VarSketch* outline = m_drawing.addSketch(m_drawing.addSketchPlane(level),
                                                 {pointAt(300, kFront - 300, kTop), pointAt(9700, kFront - 300, kTop),
                                                  pointAt(9700, kHouse, kTop), pointAt(300, kHouse, kTop)});
        Roof::create(&m_doc, m_slabType, outline)->setAssocLevelId_Internal(level->getId());
    });
    // The join is a second change, tried only if the first one was accepted and the posts and
    // beams are in the document.
    expect(!result && !change(m_doc, "Join", [&] { autoJoin(&m_doc, true, {}); }), "the canopy");
    if (!m_isRight)
        return;
    tell("Three posts and two beams carry a canopy in front of the door. Each beam ends at the faces of its posts:");
    // The axes are 3200 - 600 = 2600 mm apart, less half a post of 150 mm at each end: 2450. The
    // other beam has 6200 - 150 = 6050.
    showBeam(beams[0], 2450);
    showBeam(beams[1], 6050);
    // The axis moves from 3200 to 4000, so the first beam gains 800 mm and the second loses as
    // much. No join is called again.
    expect(!change(m_doc, "Post", [&] { Drawing::move(posts[1], {800 * kMm, 0, 0}); }), "a moved post");
    tell("The middle post is moved by 800 mm. The beams follow:");
    showBeam(beams[0], 3250);
    showBeam(beams[1], 5250);
}

// Structural engineers read the section from the type. The rectangle class is defined in this module.
void HouseStory::measureBeams() {
    FamilySymbol* type = findType("Beam", "Beam");
    const RectangleSection section(kBeamWidth * kMm, kBeamHeight * kMm);
    expect(!change(m_doc, "Section", [&] { type->setStructuralSection(&section); }), "a section");
    // Read back from the type instead of using the local section, so that the check covers what
    // the type has kept.
    const Owner<StructuralSection> kept = type->getStructuralSection();
    expect(kept.get(), "the section of the beams");
    if (!kept)
        return;
    // Dividing by the area of a square centimetre gives cm2, and by its square cm4, the unit of
    // moments of inertia.
    constexpr double kCentimetre = 10 * kMm, kArea = kCentimetre * kCentimetre;
    const double area = kept->getSectionArea() / kArea, strong = kept->getMomentOfInertiaStrongAxis() / (kArea * kArea),
                 weak = kept->getMomentOfInertiaWeakAxis() / (kArea * kArea);
    tell("The beams get a section: %.0f cm2, and moments of inertia of %.0f and %.0f cm4.", area, strong, weak);
    // For 12 x 24 cm: 12 * 24 = 288, 12 * 24^3 / 12 = 13824 and 24 * 12^3 / 12 = 3456.
    expect(isAbout(area, 288) && isAbout(strong, 13824) && isAbout(weak, 3456), "the values of the section");
}

void HouseStory::deleteWall() {
    const std::string before = contentAsText(m_doc);
    // Ids, because the elements themselves are gone after the deletion, while a lookup by id can
    // still show that.
    const ElementId wall = m_walls[4]->getId(), window = m_inserts[3]->getId();
    expect(!change(m_doc, "Delete", [&] { m_doc.deleteElementsAndChildren(Arr<ElementId>{wall}); }), "a deletion");
    expect(!m_doc.getElement(wall) && !m_doc.getElement(window), "neither wall nor window");
    // The deletion was one transaction, so one undo must bring back the wall, its window and
    // everything else in the text.
    expect(m_doc.getTransactions().undo(), "undo");
    const bool isSame = contentAsText(m_doc) == before;
    tell("The upper wall is deleted together with its window. A single undo restores both: %s.",
         isSame ? "nothing has changed" : "something has changed");
    expect(isSame, "the same content");
}

void HouseStory::refuseBadInput() {
    const std::string before = contentAsText(m_doc);
    // The wall's line is 10000 mm long and the point is 11000 mm from its end, so it lies 1000 mm
    // past the other end.
    const FamilyInstance* beside = click("Door", "900 x 2100", 0, kLength + 1000);
    tell("The user clicks away from all walls to place a door: %s.", beside ? "it is placed" : "it isn't placed");
    expect(!beside && contentAsText(m_doc) == before, "no door in the air");

    const int result = change(m_doc, "No width", [&] {
        FamilySymbol* type = findType("Window", "1500 x 1200");
        ElementId id;
        m_inserts[2]->getFamInstFamilyBase()->getDefaultParams()->lookup(&m_doc, "Width", &id);
        // The result is dropped on purpose: what counts is that the whole change is refused, which
        // its non-zero result shows below.
        type->setParameterValue(id, ParameterValue::create(ParamStorage(0.0)).get());
    });
    tell("A window without width is refused: %s", m_failures.empty() ? "(no reason)" : m_failures[0].c_str());
    expect(result && contentAsText(m_doc) == before, "an unchanged house");

    ADocument project;
    listenTo(project);
    expect(!change(project, "New", [&] { initStyleSettings(&project, UnitSystem::Metric); }), "an empty project");
    const AString path = (m_folder + "/NoFamily.project").c_str();
    expect(!DocumentFile::saveAs(&project, path), "its file");
    // The load below doesn't go through change(), which would clear the list, so it is cleared
    // here. Otherwise an older message could be shown as the reason.
    m_failures.clear();
    const Err refused = ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&m_doc, path, nullptr);
    tell("A project is refused as a family: %s", m_failures.empty() ? "(no reason)" : m_failures[0].c_str());
    expect(refused && contentAsText(m_doc) == before, "an unchanged house");
}

void HouseStory::addLeanTo() {
    // kWall is the outer face of the back wall: its line at 8000 plus half of the 400 mm.
    constexpr double kMiddle = 3500, kWall = kDepth + 200, kEaves = kWall + 3000, kPostAt = kWall + 2500;
    // The underside falls by 500 mm over 3000 mm. At the post, 2500 mm out, it has fallen by 416.7
    // mm to 2283.3 mm; the base offset kGround is taken off to get the length of the post.
    constexpr double kHigh = 2700, kLow = 2200, kRise = 200,
                     kHeight = kHigh - (kHigh - kLow) * (kPostAt - kWall) / (kEaves - kWall) - kGround;
    FamilyInstance* post = nullptr;
    ProfileRoof* roof = nullptr;
    const int result = change(m_doc, "Lean-to", [&] {
        auto* profile =
            m_drawing.draw(new Sketch(&m_doc, m_drawing.addSketchPlane(m_drawing.addPlane(0, kMiddle * kMm))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine(kMm * XYZ(kMiddle, kWall, kHigh), kMm * XYZ(kMiddle, kEaves, kLow))));
        roof = ProfileRoof::create(&m_doc, m_slabType, profile, -1500 * kMm, 1500 * kMm);
        // Its top level is at 2800 mm, above the roof at this place, so without the attachment the
        // post would pass through it.
        post = placePost(kMm * XYZ(kMiddle, kPostAt, 0), m_floors[1]);
        ColumnAttachment::addColumnAttachment(&m_doc, post, roof, FamInstBaseOrTop::Top,
                                              ColumnAttachmentCutStyle::CutColumn,
                                              ColumnAttachmentJustification::Maximum, 0);
    });
    expect(!result, "the lean-to");
    if (!m_isRight)
        return;
    // Volume divided by the section gives the mean height. Under an even slope that is the height
    // at the axis, the one that kHeight describes. The 150 mm must match the post drawn in
    // saveFrameFamily.
    const auto height = [&] { return Drawing::volumeOfAll(post) / (150 * 150 * std::pow(kMm, 3)); };
    const double before = height();
    expect(!change(m_doc, "Raise", [&] { roof->setHeightAboveLevel(kRise * kMm); }), "a higher roof");
    tell(
        "A sloping roof leans against the back, and a post is attached to its underside: %.0f mm high, cut along the "
        "slope.",
        before);
    tell("The roof is raised by %.0f mm. The post follows, and is now %.0f mm high.", kRise, height());
    expect(isAbout(before, kHeight, 1e-4) && isAbout(height(), kHeight + kRise, 1e-4), "the height of the post");
}

void HouseStory::saveAndReopen() {
    const std::string path = m_folder + "/House.project";
    AString message;
    expect(!DocumentFile::saveAs(&m_doc, path.c_str(), &message), "the saved file");
    const DocumentFile::OpenResult opened = DocumentFile::open(path.c_str());
    expect(opened.document.get(), opened.message.c_str());
    if (!opened.document)
        return;
    // The text compares the content, and isModified() tells whether opening alone has already
    // changed the document.
    const bool isSame = contentAsText(*opened.document) == contentAsText(m_doc);
    tell("The house is saved and reopened: %d elements, %s, %s.",
         static_cast<int>(opened.document->getAllElementIds().size()), isSame ? "all unchanged" : "not the same",
         opened.document->isModified() ? "modified" : "nothing regenerated");
    expect(isSame && !opened.document->isModified(), "the same content");

    // The second half takes the door family out of the house, not from Door.family, so the saved
    // file shows what the house itself holds.
    Owner<ADocument> family;
    ProjectRef scratch;
    const ElementId familyId = m_inserts[0]->getFamInstFamilyId();
    expect(!LoadedFamilySaver(&m_doc, familyId).exec(scratch, true, &family, nullptr), "the door as a document");
    const AString file = (m_folder + "/SavedDoor.family").c_str();
    expect(family && !DocumentFile::saveAs(family.get(), file), "the door's file");
    ADocument project;
    listenTo(project);
    expect(!change(project, "New", [&] { initStyleSettings(&project, UnitSystem::Metric); }), "an empty project");
    ElementId id;
    expect(!ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, file, &id), "the loaded door");
    const auto* loaded = project.getElementAs<Family>(id);
    tell("The door is saved from the house as a family file, and loaded into an empty project: %d types.",
         static_cast<int>(project.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size()));
    expect(loaded, "the door's family");
}

// Turns the file into one from an early release, so that all upgrades run.
void HouseStory::openOld() {
    const std::string path = m_folder + "/OldHouse.project";
    // A file from an earlier run may still be there, and copy_file would fail on it without this
    // option.
    std::filesystem::copy_file(m_folder + "/House.project", path, std::filesystem::copy_options::overwrite_existing);
    // The temporary database object ends with this statement, before the file is opened as a
    // document.
    SqlDatabase(path, SqlDatabase::OpenExisting)
        .exec("DELETE FROM upgrades; UPDATE meta SET value = 59 WHERE key = 'document number'");
    const DocumentFile::OpenResult opened = DocumentFile::open(path.c_str());
    expect(opened.document && opened.leftOut.empty(), "the old house");
    int numPlaced = 0, numSame = 0;
    // The ids must survive the upgrade, because each component is looked up in the old house by
    // its id in the current one. A component that isn't found counts as placed but not as the
    // same, so the check below fails.
    for (ElementId id : m_doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto* now = opened.document ? opened.document->getElementAs<FamilyInstance>(id) : nullptr;
        Outline before, after;
        ++numPlaced;
        numSame += now && m_doc.getElement(id)->getBBox(&before) == now->getBBox(&after) &&
                   vecAlmostEqual(before.getMin(), after.getMin(), 1e-6) &&
                   vecAlmostEqual(before.getMax(), after.getMax(), 1e-6);
    }
    tell("Opened as a project from an old release, it is upgraded. %d of %d components are where they were.", numSame,
         numPlaced);
    for (const AString& change : opened.changes)
        tell("  %s", change.c_str());
    expect(numSame == numPlaced, "the places in the old house");
}

void HouseStory::checkAll() {
    FamilyValidationRulesMgr& manager = getFamilyValidationRulesMgr();
    // None of the chapters writes Shelf.family, so it must already be in the folder. Door.family
    // is the second version, from loadNewVersion.
    for (const char* name : {"Shelf", "Door"}) {
        const Owner<ADocument> family = DocumentFile::open((m_folder + "/" + name + ".family").c_str()).document;
        expect(family.get(), name);
        const bool isGood = manager.validate(family.get(), false);
        // Warnings and advice are only printed. They don't make the demo fail.
        tell("The family %s is checked, and its types are tried with other values:%s", name,
             isGood ? " nothing is wrong." : "");
        for (int i = 0; i < manager.numWarnings(); ++i)
            tell("  %s", manager.getWarningText(i).c_str());
    }
    const auto advice = PerformanceAdviser::getPerformanceAdviser()->executeRules(&m_doc);
    tell("Advice for the house: %s", advice.empty() ? "none." : "");
    for (const ShownFailure& piece : advice)
        tell("  %s", piece.text.c_str());
}

// ---- Creating families --------------------------------------------------------------------------------------------

void HouseStory::saveFamily(const char* name, ElementId category,
                            const std::vector<std::pair<const char*, double>>& types, double height, double sill,
                            double frameWidth) {
    ADocument doc;
    listenTo(doc);
    // The object has to be made inside the first change, but the knob and the swing are added in
    // later ones, so it is held outside. It is declared after the document and so destroyed before
    // it.
    std::optional<InsertFamily> family;
    const int result = change(doc, name, [&] {
        // The first type gives the width to draw with, so the list must not be empty. That type is
        // then added like the others.
        family.emplace(&doc, category, types[0].second * kMm, height * kMm, sill * kMm, frameWidth * kMm);
        for (const auto& [type, width] : types)
            expect(!family->addType(type, {{family->width, width * kMm}}), type);
    });
    expect(!result, name);
    // The knob's file must exist by now. It is loaded between the changes and not inside one, and
    // only then can its type be placed.
    if (category == OST_Doors) {
        loadFamily(doc, "Knob");
        expect(!change(doc, "Knob", [&] { family->addKnob(family->findType("Knob", "Knob")); }), "the door's knob");
        expect(!change(doc, "Swing", [&] { family->addSwing(); }), "the door's swing");
    }
    expect(!DocumentFile::saveAs(&doc, (m_folder + "/" + name + ".family").c_str()), "the family's file");
}

void HouseStory::saveKnobFamily() {
    ADocument doc;
    listenTo(doc);
    expect(!change(doc, "Knob", [&] { drawKnobFamily(&doc); }), "a knob");
    expect(!DocumentFile::saveAs(&doc, (m_folder + "/Knob.family").c_str()), "the knob's file");
}

void HouseStory::saveFrameFamily(const char* name, ElementId category) {
    ADocument doc;
    listenTo(doc);
    initStyleSettings(&doc, UnitSystem::Metric);
    Family* family = createFamilyOfCategory(&doc, category, false);
    expect(family && !change(doc, name,
                             [&] {
                                 family->setStructMaterialType(StructuralMaterialType::Wood);
                                 family->setStructuralSectionShape(StructuralSectionShape::Other);
                                 if (category == OST_StructuralColumns)
                                     drawPost(&doc, 150 * kMm);
                                 else
                                     drawBeam(&doc, kBeamWidth * kMm, kBeamHeight * kMm, kBeamHeight * kMm);
                             }),
           name);
    expect(!DocumentFile::saveAs(&doc, (m_folder + "/" + name + ".family").c_str()), "the family's file");
}

// Works on the given document, so it serves both the house and a family that contains another one.
// The file must have been saved before.
void HouseStory::loadFamily(ADocument& doc, const char* name) {
    AString message;
    expect(!Drawing(&doc).load((m_folder + "/" + name + ".family").c_str(), &message),
           message.isEmpty() ? name : message.c_str());
}

int HouseStory::countOfferedTypes() const {
    // Slaves aren't counted, so a door with a height of its own doesn't raise the number.
    int count = 0;
    for (ElementId id : m_doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        count += !m_doc.getElementAs<FamilySymbol>(id)->isASlave();
    return count;
}

// ---- Placing and measuring ----------------------------------------------------------------------------------------

FamilyInstance* HouseStory::click(const char* family, const char* type, int wall, double along) {
    // wall must be from 0 to 7, as build makes plans for two storeys only. The tangent points from
    // start to end, so the point is found by going back from the end: wall 0 runs from x = 10000
    // to 0, and 2000 along gives x = 2000. Nothing limits along to the length of the wall, which
    // refuseBadInput uses.
    const GCurve* line = m_walls[wall]->getCurve();
    const XYZ at = line->getEnd(1) - along * kMm * line->getTangent(0);
    return PlacementTool(&m_doc, m_plans[wall / 4], findType(family, type)).click(at, m_walls[wall]);
}

FamilyInstance* HouseStory::placePost(XYZ at, const Level* top) {
    auto* post = FamilyInstance::create(&m_doc, at.data(), findType("Post", "Post")->getId());
    // Bottom level first, then top, the order in which drawPost reads the levels of the family.
    // Callers must have a change open, because the post is drawn into the document here.
    post->setRefIds({m_floors[0]->getId(), top->getId()});
    m_drawing.draw(post);
    const DoubleParameterValue below(kGround * kMm);
    expect(!post->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &below), "a post on the ground");
    return post;
}

FamilySymbol* HouseStory::findType(const char* family, const char* type) const {
    return asKindOf<FamilySymbol>(m_drawing.findType(family, type));
}

double HouseStory::volumeOfWalls() const {
    // The net volume in m3, after openings, of the walls in m_walls. Walls that a chapter adds
    // must be put there to be counted.
    double sum = 0;
    for (const VWall* wall : m_walls)
        sum += Drawing::volumeOf(wall) / kCubicMetre;
    return sum;
}

// The leaf is the thinnest part.
double HouseStory::findLeaf(const FamilyInstance* insert) const {
    // Gives the distance in mm from the insert's origin to the middle of the leaf, negative
    // towards the front. Thickness is measured in y, so the insert must be in a wall along x, such
    // as the front wall.
    double thickness = 1e9, place = 0;
    for (const Outline& box : getBoxesOfSolids(insert)) {
        if (box.getSize().y >= thickness)
            continue;
        thickness = box.getSize().y;
        place = (box.getCenter().y - insert->getTrf().getOrigin().y) / kMm;
    }
    return place;
}

void HouseStory::showInsert(const char* what, const FamilyInstance* insert, double width, double height) {
    Outline box;  // without the door swing
    // A null insert leaves the box empty and is reported as a failure below, so the result of
    // click() can be passed straight in.
    if (insert)
        for (const Outline& solid : getBoxesOfSolids(insert))
            box.addOutline(solid);
    if (box.isEmpty()) {
        expect(false, "something to see of it");
        return;
    }
    const XYZ size = box.getSize() / kMm, at = box.getCenter() / kMm;
    // A wall along x shows the width in x, a side wall in y. The larger one is the width, as long
    // as the insert is wider than it is deep.
    const double across = std::max(size.x, size.y);
    tell("  %s at (%.0f, %.0f, %.0f): %.0f x %.0f mm.", what, at.x, at.y, box.getMin().z / kMm, across, size.z);
    expect(isAbout(across, width, 1e-4) && isAbout(size.z, height, 1e-4), "its size");
}

void HouseStory::showBeam(const FamilyInstance* beam, double length) {
    Outline box;
    // The canopy's beams run along x, so their extent in x is their length. A beam without a box
    // counts as 0 and fails the check.
    const double found = beam->getBBox(&box) ? box.getSize().x / kMm : 0;
    tell("  %.0f mm.", found);
    expect(isAbout(found, length, 1e-4), "the length of the beam");
}

void HouseStory::showPicture(const char* file, const char* what, const DBView& view, double width, double height,
                             int cuts) {
    const ViewPicture picture(&view);
    UV min, max;
    picture.getBox(&min, &max);
    const UV size = (1 / kMm) * (max - min);
    int found = 0;
    // Layers inside a cut element are skipped, so that a cut element isn't counted again for its
    // layers.
    for (const ViewPicture::Shape& shape : picture.getShapes())
        found += shape.kind == ViewPicture::Kind::Cut && !shape.isLayer;
    tell("%s, %.0f x %.0f mm with %d cut faces, is in %s.", what, size.u, size.v, found, file);
    // A tolerance of 1 mm, in contrast to the much finer one for the model itself.
    expect(isAbout(size.u, width, 1) && isAbout(size.v, height, 1), "the size of the picture");
    expect(found == cuts, "what is cut in it");
    expect(!picture.writeSvg((m_folder + "/" + file).c_str()), "the picture's file");
}

// Called by the demo program.
extern "C" __attribute__((visibility("default"))) bool playHouseStory(const char* folder) {
    // C linkage keeps the exported name plain, so a caller can look it up as it is written here.
    // The house lives only for this call; the files in the folder remain.
    return HouseStory(folder).play();
}
