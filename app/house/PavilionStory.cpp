/*
 * Builds a small pavilion in m_doc, compares it with values worked out from its dimensions, and
 * tells the results. The chapters have a fixed order, since later ones use members that earlier
 * ones set: m_front and m_view come from build, m_gable from fillGable and m_sunshade from
 * hangSunshade. The two panel families are drawn in documents of their own, saved to the story's
 * folder and loaded from there, while Door.family must already be in that folder. Sizes are
 * written in millimetres and multiplied by kMm on their way into a document.
 */
#include "PavilionStory.h"

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Inkwell/ViewPicture.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Ostrel/Outline.h"
#include "PanelFamilies.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"

namespace {

// Width and depth are measured between the centre lines of the walls, so the outer faces are
// kThickness / 2 further out. The roof rises by 1800 mm over half the width of 3000 mm, a slope of
// 0.6.
constexpr double kWidth = 6000, kDepth = 4000, kEaves = 2400, kRidge = 4200, kThickness = 200;  // in millimetres
constexpr double kDoorWidth = 1200, kDoorHeight = 2100, kTile = 600, kPanel = 40;

using Points = AdaptiveComponentInstanceUtils;

}  // namespace

XYZ PavilionStory::at(double x, double y, double z) { return kMm * XYZ(x, y, z); }

// m_drawing is given the address of m_doc, so m_doc must stay declared before it.
PavilionStory::PavilionStory(const std::string& folder) : Story(folder), m_drawing(&m_doc) { listenTo(m_doc); }

bool PavilionStory::play() {
    // m_isRight is tested before each chapter, because a chapter would otherwise use pointers that
    // a failed one left null.
    for (const auto chapter : {&PavilionStory::build, &PavilionStory::fillGable, &PavilionStory::hangSunshade,
                               &PavilionStory::pullCorner, &PavilionStory::saveAndReopen})
        if (m_isRight)
            (this->*chapter)();
    return m_isRight;
}

// ---- The steps of the demo ---------------------------------------------------------------------------------------

void PavilionStory::build() {
    // The first side is the front gable at y = 0, and the third is the gable at the back.
    const XYZ corners[] = {at(kWidth, 0, 0), at(0, 0, 0), at(0, kDepth, 0), at(kWidth, kDepth, 0)};
    const int result = change(m_doc, "Pavilion", [&] {
        initStyleSettings(&m_doc, UnitSystem::Metric);
        m_ground = m_drawing.addLevel(0);
        m_ground->setDatumName("Ground");
        const auto* type = m_drawing.draw(new BasicWallType(&m_doc, kThickness * kMm, WallFunction::Exterior));
        Arr<ElementId> ids;
        for (int i = 0; i < 4; ++i) {
            // Walls 0 and 2 are the gables and go up to the ridge at 4200 mm; walls 1 and 3 stop
            // at the eaves at 2400 mm.
            VWall* wall = makeNewWall(WallClass::Basic, &m_doc, GLine(corners[i], corners[(i + 1) % 4]), type->getId(),
                                      m_ground->getId(), (i % 2 ? kEaves : kRidge) * kMm);
            ids.push_back(wall->getId());
            m_front = i ? m_front : wall;
        }
        // Joining needs the ids of all four walls, so it comes after the loop.
        autoJoin(&m_doc, false, ids);
        // Both gables end at the slopes of the roof.
        for (int i : {0, 2}) {
            // Here i is the index of the wall in ids: wall 0 stands at y = 0, wall 2 at y =
            // kDepth.
            const double y = i ? kDepth : 0;
            const SketchPlane* plane = m_drawing.addSketchPlane(m_drawing.addPlane(1, y * kMm));
            // Each cut runs 500 mm past the wall's axis and past the ridge, so that no sliver is
            // left at the ends.
            const double slope = (kRidge - kEaves) / (kWidth / 2), out = 500;
            for (const double side : {0.0, kWidth}) {
                // Mirrors the cut for the right half. On the left it runs from (-500, 2100) to
                // (3500, 4500), on the right from (6500, 2100) to (2500, 4500).
                const double way = side ? -1 : 1;
                const XYZ low = at(side - way * out, y, kEaves - slope * out);
                const XYZ high = at(kWidth / 2 + way * out, y, kRidge + slope * out);
                // The triangle covers what lies above the slope. Its third corner reuses
                // coordinates of low and high, which at() has already converted, so it must not be
                // converted again.
                Opening::create(&m_doc, ids[i], m_drawing.addSketch(plane, {low, high, {low.x, low.y, high.z}}));
            }
        }
        // The profile lies halfway along the depth, so the roof can extend equally far to both
        // sides.
        const SketchPlane* middle = m_drawing.addSketchPlane(m_drawing.addPlane(1, kDepth / 2 * kMm));
        auto* profile = m_drawing.draw(new Sketch(&m_doc, middle->getId()));
        // The roof overhangs the axes of the side walls by 300 mm at the same slope, so its lower
        // edges are at 2400 - 180 = 2220 mm and its lines still pass through the eaves.
        const double drop = 300 * (kRidge - kEaves) / (kWidth / 2);
        const XYZ eaves[] = {at(-300, kDepth / 2, kEaves - drop), at(kWidth + 300, kDepth / 2, kEaves - drop)};
        const XYZ ridge = at(kWidth / 2, kDepth / 2, kRidge);
        profile->addCurve(Owner<GCurve>(new GLine(eaves[0], ridge)));
        profile->addCurve(Owner<GCurve>(new GLine(ridge, eaves[1])));
        // 2000 + 300 = 2300 mm each way, which is 300 mm beyond the axis of either gable.
        const double reach = (kDepth / 2 + 300) * kMm;
        expect(ProfileRoof::create(&m_doc, type->getId(), profile, -reach, reach), "its roof");
        auto* view = m_drawing.draw(
            new DBViewSection(ElementId(), &m_doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
        // The frame lies 8 m in front of the gable. With x to the right and z upwards, the view
        // looks along positive y.
        const XYZ before = at(0, -2 * kDepth, 0), right(1, 0, 0), up(0, 0, 1);
        view->setViewFrameInfo(0.02, &before, &right, &up, nullptr);
        m_view = view;
    });
    expect(!result, "the pavilion");
    // The door needs m_front and m_ground, which are only usable if the first change succeeded.
    if (!m_isRight)
        return;
    const FamilySymbol* door = loadFamily("Door");
    expect(door && !change(m_doc, "Door",
                           [&] {
                               XYZ middle = at(kWidth / 2, 0, 0);
                               m_drawing.draw(FamilyInstance::create(&m_doc, middle.data(), door->getId(), nullptr,
                                                                     m_front->getId(), m_ground->getId()));
                           }),
           "its door");
    tell("A pavilion of 6 x 4 m under a pitched roof, with a door of %.0f x %.0f mm in the gable.", kDoorWidth,
         kDoorHeight);
}

void PavilionStory::fillGable() {
    const FamilySymbol* panel =
        loadPanel("Panel", {{0, 0, 0}, {kTile, 0, 0}, {kTile, kTile, 0}, {0, kTile, 0}}, kPanel);
    expect(panel && !change(m_doc, "Divide",
                            [&] {
                                // These types must exist before find is called, as its result is
                                // used without a test.
                                TilePatternType::createHardcodedTilePatternTypes(&m_doc);
                                m_gable = DividedSurface::create(
                                    &m_doc, GeomRef(m_front->getId(), m_front->getSideFaceId(0, true)),
                                    TilePatternType::find(&m_doc, 1)->getId(), kTile * kMm);
                                if (m_gable)
                                    m_gable->setPanelTypeId(panel->getId());
                            }),
           "the panels of the gable");
    // Tested separately, since the change itself can succeed with m_gable still null.
    expect(m_gable, "a divided gable");
    if (!m_isRight)
        return;
    const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(m_gable, nullptr);
    int numCut = 0;
    double area = 0;
    for (const auto& [tile, id] : m_gable->getPanels()) {
        numCut += cells->isPartialBorderTile(tile, nullptr);
        // Areas arrive in square feet. Dividing by kMm twice gives square millimetres, and by 1e6
        // square metres.
        area += cells->getTileArea(tile) / (1e6 * kMm * kMm);
    }
    int numShapes = 0;
    for (ElementId id : m_doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
        const auto* type = m_doc.getElementAs<FamilySymbol>(id);
        // Counts the dependent types of the panel's family. The check below wants exactly one,
        // however many panels are trimmed.
        numShapes += type->isASlave() && type->getSymbolFamilyId() == panel->getSymbolFamilyId();
    }
    tell("The gable is divided into tiles of 600 mm. Each gets a panel: %d in all, on %.2f m2.",
         static_cast<int>(m_gable->getPanels().size()), area);
    tell("  %d of them are trimmed, along the slopes of the roof and round the door. They share one panel type.",
         numCut);
    // The outer face is 100 mm wider than the axes at either end, and there the slope has come
    // down to 2400 - 100 * 0.6 = 2340 mm.
    const double corner = kThickness / 2, atCorner = kEaves - corner * (kRidge - kEaves) / (kWidth / 2);
    // Two trapezoids less the door: 3100 * (2340 + 4200) - 1200 * 2100 square millimetres, or
    // 17.754 m2. The sum of the tile areas must match this.
    const double gable = ((kWidth / 2 + corner) * (atCorner + kRidge) - kDoorWidth * kDoorHeight) * 1e-6;
    expect(isAbout(area, gable, 1e-4) && numCut > 0 && numShapes == 1, "the tiles of the gable");
}

void PavilionStory::hangSunshade() {
    // The inner edge keeps clear of half the wall and the thickness of a gable panel: -100 - 40 =
    // -140 mm.
    const double left = kWidth / 2 - 900, right = kWidth / 2 + 900, wall = -kThickness / 2 - kPanel, out = -1200;
    const XYZ corners[] = {{left, wall, 2300}, {left, out, 2300}, {right, out, 2300}, {right, wall, 2300}};
    // The family is drawn as a flat square. Its corners go round in the same order as those above,
    // because the points are paired by index.
    const FamilySymbol* type = loadPanel("Sunshade", {{0, 0, 0}, {0, -1000, 0}, {1000, -1000, 0}, {1000, 0, 0}}, 30);
    expect(type && !change(m_doc, "Sunshade",
                           [&] {
                               Arr<ElementId> points;
                               // The points are only asked for if the instance was created. On
                               // failure the array stays empty and the loop below does nothing.
                               expect(!Points::createAdaptiveComponentInstance(&m_doc, type, &m_sunshade) &&
                                          !Points::getInstancePlacementPointElementRefIds(m_sunshade, &points) &&
                                          points.size() == 4,
                                      "its corners");
                               for (int i = 0; i < points.size(); ++i)
                                   m_doc.getElementAs<PointElement>(points[i])->setPosition(kMm * corners[i]);
                           }),
           "the sunshade");
    if (!m_isRight)
        return;
    const double volume = Drawing::volumeOfAll(m_sunshade) / kCubicMetre;
    tell("A sunshade over the door is placed by its four corners, and has %.4f m3.", volume);
    // 1800 mm wide, 1200 - 140 = 1060 mm deep and 30 mm thick, which makes 0.0572 m3.
    expect(isAbout(volume, 1.8 * 1.06 * 0.03), "its volume");
    showPicture("Pavilion.svg", "The front");
}

void PavilionStory::pullCorner() {
    // Must be read before the change, as the box is that of the sunshade's current shape.
    const double before = getLowestPoint().z / kMm;
    expect(!change(m_doc, "Pull",
                   [&] {
                       Arr<ElementId> points;
                       Points::getInstancePlacementPointElementRefIds(m_sunshade, &points);
                       // Point 2 is the outer right corner. Moving one of four corners takes it
                       // out of the plane of the others, which makes the panel fold.
                       Drawing::move(m_doc.getElement(points[2]), {0, 0, -500 * kMm});
                   }),
           "a lower corner");
    const double after = getLowestPoint().z / kMm;
    tell("One corner is pulled down by 500 mm: the sunshade folds, and reaches down to %.0f instead of %.0f mm.", after,
         before);
    expect(isAbout(before - after, 500, 50), "the lower corner");
    showPicture("PavilionPulled.svg", "The front with the folded sunshade");
}

void PavilionStory::saveAndReopen() {
    const AString path = (m_folder + "/Pavilion.project").c_str();
    expect(!DocumentFile::saveAs(&m_doc, path), "the saved file");
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    // A file that can't be opened gives no document and counts as a difference. The comparison is
    // of text, made from both documents in the same way.
    const bool isSame = opened.document && contentAsText(*opened.document) == contentAsText(m_doc);
    tell("The pavilion is saved and reopened: %s.", isSame ? "nothing has changed" : "something has changed");
    expect(isSame, "the same content");
}

// ---- Families and pictures -----------------------------------------------------------------------------------------

FamilySymbol* PavilionStory::loadFamily(const char* name) {
    ElementId id;
    const AString path = (m_folder + "/" + name + ".family").c_str();
    // id receives the loaded family, not a type, so the loop below looks for a type that belongs
    // to it.
    expect(!ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&m_doc, path, &id), name);
    for (ElementId typeId : m_doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
        if (auto* type = m_doc.getElementAs<FamilySymbol>(typeId); type->getSymbolFamilyId() == id) {
            AString typeName;
            // The door must have the size in kDoorWidth and kDoorHeight, since the area in
            // fillGable relies on it. For other families the first type found will do.
            if (std::string(name) != "Door" || type->getName(&typeName) == "1200 x 2100")
                return type;
        }
    return nullptr;
}

FamilySymbol* PavilionStory::loadPanel(const char* name, const std::vector<XYZ>& corners, double thickness) {
    ADocument doc;
    listenTo(doc);
    initStyleSettings(&doc, UnitSystem::Metric);
    std::vector<XYZ> inFeet;
    for (const XYZ& corner : corners)
        inFeet.push_back(kMm * corner);
    // The steps stop at the first failure, so a family that couldn't be drawn isn't saved.
    expect(createFamilyOfCategory(&doc, OST_GenericModel, false) &&
               !change(doc, name, [&] { drawPanel(&doc, inFeet, thickness * kMm); }) &&
               !DocumentFile::saveAs(&doc, (m_folder + "/" + name + ".family").c_str()),
           name);
    // Null also after an earlier failure, so callers test the result before they use it.
    return m_isRight ? loadFamily(name) : nullptr;
}

// The lower corner of the bounding box. Only its z is sure to be reached by the sunshade; x and y
// are just the limits of the box.
XYZ PavilionStory::getLowestPoint() const {
    Outline box;
    m_sunshade->getBBox(&box);
    return box.getMin();
}

void PavilionStory::showPicture(const char* file, const char* what) {
    // Made anew for each call, so the second picture shows the pulled corner.
    const ViewPicture picture(m_view);
    tell("%s is drawn in %s.", what, file);
    expect(!picture.writeSvg((m_folder + "/" + file).c_str()), "the picture's file");
}

// Called by the demo program.
extern "C" __attribute__((visibility("default"))) bool playPavilionStory(const char* folder) {
    // The folder must not be null, since it becomes a std::string. The story and its document last
    // only for this call.
    return PavilionStory(folder).play();
}
