// Gives the walls layers of materials, and furnishes the house.
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "HouseStory.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"

#include <numbers>

namespace {

// Tables in this file give angles in degrees, and this factor turns them into the radians that
// std::cos and the patterns get.
constexpr double kDegree = std::numbers::pi / 180;

// The hatching of a material in sections and the rows that it shows in elevations. In millimetres: on paper for the
// hatching, on the wall for the rows.
struct MaterialRow {
    // Also the start of the names of the patterns, such as "Boards, cut" and "Boards, rows".
    const char* name;
    double angle, apart;
    bool isCrossed;
    // Zero for a material without rows, which then gets no surface pattern.
    double rows;
};

// Adds new elements at each call and doesn't look for a material of the same name, so a material
// that is used twice has to be passed on by its id, as addLayers does with the blocks.
ElementId addMaterial(Drawing* drawing, const MaterialRow& row) {
    ADocument* doc = drawing->paper;
    auto* material = drawing->draw(new MaterialElem(doc, row.name));
    const auto addPattern = [&](const char* suffix, bool isModelPattern, const FillPatternElement::Lines& lines) {
        auto* pattern = drawing->draw(new FillPatternElement(doc, AString(row.name) + suffix, false, isModelPattern));
        pattern->setLines(lines);
        return pattern->getId();
    };
    material->setCutPatternId(addPattern(", cut", false, {row.angle * kDegree, row.apart * kMm, row.isCrossed}));
    if (row.rows > 0)
        material->setSurfacePatternId(addPattern(", rows", true, {0.0, row.rows * kMm, false}));
    return material->getId();
}

}  // namespace

// Boards, insulation and blocks, with the same total thickness as the walls.
void HouseStory::addLayers() {
    // The widths add up to 60 + 140 + 200 = 400 mm, twice the 200 mm from a wall's line to its
    // face that the rooms count on. The blocks must stay last, because the partition takes its
    // material from the last layer.
    const struct {
        MaterialRow material;
        double width;
        int function;
    } rows[] = {{{"Boards", 45, 0.7, false, 150}, 60, LayerFunction::Finish},
                {{"Insulation", 45, 1.8, true, 0}, 140, LayerFunction::Insulation},
                {{"Blocks", 135, 1.4, false, 0}, 200, LayerFunction::Structure}};
    const double before = volumeOfWalls();
    const int result = change(m_doc, "Layers", [&] {
        CompoundStructure structure;
        for (const auto& row : rows) {
            CompoundLayer layer;
            layer.m_width = row.width * kMm;
            layer.m_materialId = addMaterial(&m_drawing, row.material);
            layer.m_function = row.function;
            layer.m_isCore = row.function == LayerFunction::Structure;
            structure.getLayersForWrite().append(layer);
        }
        // Layers belong to the type, so changing the type of one wall changes all walls that share
        // it.
        auto* type = m_doc.getElementAs<BasicWallType>(m_walls[0]->getTypeId());
        expect(!type->setCompoundStructure(structure), "the layers of the walls");
        auto* thin = m_doc.getElementAs<BasicWallType>(m_partition->getTypeId());
        // The structure is copied, changed and set again. Only the material of the first layer is
        // replaced, so the partition keeps its thickness.
        CompoundStructure ofPartition = thin->getCompoundStructure();
        ofPartition.getLayersForWrite()[0].m_materialId = structure.getLayers().back().m_materialId;
        expect(!thin->setCompoundStructure(ofPartition), "the material of the partition");
        const ElementId concrete = addMaterial(&m_drawing, {"Concrete", 45, 2.4, false, 0});
        auto* slab = m_doc.getElementAs<BasicWallType>(m_slabType);
        CompoundStructure ofSlab = slab->getCompoundStructure();
        ofSlab.getLayersForWrite()[0].m_materialId = concrete;
        expect(!slab->setCompoundStructure(ofSlab), "the material of the slabs");
    });
    // Volume serves as the check on thickness: with a layer 10 mm wider, the walls would hold more
    // than before.
    expect(!result && isAbout(volumeOfWalls(), before), "walls as thick as they were");
}

// ---- Furniture -----------------------------------------------------------------------------------------------------

void HouseStory::saveFurniture(const char* name, ElementId category, const std::vector<Block>& blocks) {
    ADocument doc;
    listenTo(doc);
    initStyleSettings(&doc, UnitSystem::Metric);
    const auto draw = [&] {
        Drawing drawing(&doc);
        // All outlines are drawn on the plane z = 0, and the heights come from the extrusion
        // alone. The table top can thus start at 700 without a plane of its own.
        const SketchPlane* floor = drawing.addSketchPlane(drawing.addPlane(2, 0));
        for (const Block& block : blocks) {
            const XYZ low = kMm * block.low, high = kMm * block.high;
            ExtrusionElem::create(
                &doc,
                drawing.addSketch(floor,
                                  {{low.x, low.y, 0}, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}}),
                low.z, high.z);
        }
    };
    expect(createFamilyOfCategory(&doc, category, false) && !change(doc, name, draw), name);
    expect(!DocumentFile::saveAs(&doc, (m_folder + "/" + name + ".family").c_str()), name);
    loadFamily(m_doc, name);
}

// The back of each piece points along its Y axis.
void HouseStory::furnish() {
    // The top is 1800 by 900 mm, and the legs of 60 by 60 stand 60 mm in from its edges.
    saveFurniture("Table", OST_Furniture,
                  {{{-900, -450, 700}, {900, 450, 740}},
                   {{-840, -390, 0}, {-780, -330, 700}},
                   {{780, -390, 0}, {840, -330, 700}},
                   {{780, 330, 0}, {840, 390, 700}},
                   {{-840, 330, 0}, {-780, 390, 700}}});
    saveFurniture("Chair", OST_Furniture, {{{-220, -220, 420}, {220, 220, 450}}, {{-220, 170, 450}, {220, 220, 900}}});
    saveFurniture("Sofa", OST_Furniture,
                  {{{-1050, -450, 0}, {1050, 450, 420}},
                   {{-1050, 250, 420}, {1050, 450, 800}},
                   {{-1050, -450, 420}, {-850, 250, 600}},
                   {{850, -450, 420}, {1050, 250, 600}}});
    // Unlike the other pieces, the counter has its origin in the middle of its back edge, so that
    // it can be placed right at the face of a wall.
    saveFurniture("Counter", OST_Casework,
                  {{{-1820, -600, 0}, {1820, 0, 900}},
                   {{-1100, -500, 900}, {-500, -100, 905}},
                   {{500, -520, 900}, {1100, -80, 905}}});
    // Positions are in millimetres and turns in degrees, counter-clockwise. The sofa's back turns
    // from north to west and ends at x = 700 - 450 = 250, just off the wall's face at 200. The
    // counter, 3640 wide, fills the kitchen from 6159 to 9799, with 1 mm to spare on each side.
    const struct {
        const char* name;
        double x, y, turn;
    } rows[] = {{"Sofa", 700, 5400, 90},   {"Table", 2600, 5400, 90}, {"Table", 4600, 1600, 0},
                {"Chair", 4150, 2250, 0},  {"Chair", 5050, 2250, 0},  {"Chair", 4150, 950, 180},
                {"Chair", 5050, 950, 180}, {"Counter", 7979, 7800, 0}};
    const int result = change(m_doc, "Furniture", [&] {
        // The x of the door is read from the partition's own line, so the door follows if the
        // partition is built elsewhere.
        const double y = 6600 * kMm;
        expect(
            m_drawing.place(findType("Door", "900 x 2100"), {m_partition->getCurve()->getEnd(0).x, y, 0}, m_partition),
            "a door between the rooms");
        m_inserts[0]->flipY();  // the front door opens inwards again
        for (const auto& row : rows) {
            XYZ at = kMm * XYZ(row.x, row.y, 0);
            const double turn = row.turn * kDegree;
            // The direction of the piece's X axis: a turn of 90 gives (0, 1, 0), which makes the
            // back point to -X.
            const double direction[] = {std::cos(turn), std::sin(turn), 0};
            m_drawing.draw(FamilyInstance::create(&m_doc, at.data(), findType(row.name, row.name)->getId(), direction,
                                                  ElementId(), m_floors[0]->getId()));
        }
    });
    expect(!result, "the furniture");
}
