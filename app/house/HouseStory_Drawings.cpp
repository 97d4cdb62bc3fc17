// Creates the drawings of the house with annotations (a plan, a section and a front elevation), and writes them to
// files.
#include "Annora/IndependentTag.h"
#include "Annora/TagNote.h"
#include "Annora/TextNoteAttributes.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "HouseStory.h"
#include "Inkwell/ViewPicture.h"
#include "Instances/FamilyInstance.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DoorTags.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"

namespace {

constexpr double kScale = 0.02;                                   // 1:50
// The line of the west wall is x = 0 and so has no constant. Between these lines the house
// measures 10000 by 9000 mm.
constexpr double kWidth = 10000, kFront = -1000, kBack = 8000;    // the lines of the outer walls, in millimetres
// The inner faces of the outer walls are thus at x = 200 and 9800 and at y = -800 and 7800, and
// the partition takes up x = 6042 to 6158.
constexpr double kInside = 200, kPartition = 6100, kBeside = 58;  // half the thickness of the walls

// From bottom to top.
void nameLevels(ADocument* doc) {
    // Levels and names are matched by position alone, so a new level needs its name at the same
    // place in this list. Levels beyond the fifth keep the names they have.
    const char* const names[] = {"Ground floor", "Canopy", "First floor", "Second floor", "Roof"};
    Arr<ElementId> levels;
    findAllLevels(doc, &levels, ElementId(), ElementId());
    for (int i = 0; i < levels.size() && i < static_cast<int>(std::size(names)); ++i)
        doc->getElementAs<Level>(levels[i])->setDatumName(names[i]);
}

// The category of the thick ground line.
ElementId addGroundCategory(Drawing* drawing) {
    const ElementId id = drawing->draw(new CategoryElem(drawing->paper, "Ground", OST_Lines))->getId();
    drawing->draw(new GStyleElem(drawing->paper, id, GStyleType::Projection))->setLineWeight(7);
    return id;
}

// A view to the north that includes the ground line.
DBViewSection* addView(Drawing* drawing, DBViewSection::SectionOrElevation::Enum kind, double y, ElementId ground) {
    auto* view = drawing->draw(new DBViewSection(ElementId(), drawing->paper, ElementId(), kind));
    // Right and up fix the direction of the view: their cross product (0, -1, 0) points back at
    // the viewer, so the view looks along +Y.
    const XYZ origin(0, y * kMm, 0), right(1, 0, 0), up(0, 0, 1);
    view->setViewFrameInfo(kScale, &origin, &right, &up, nullptr);
    const SketchPlane* plane = drawing->addSketchPlane(drawing->addPlane(1, origin.y));
    // The ground line lies in the view's own plane. Only x and the height are converted here,
    // because origin.y already has been.
    const auto at = [&](double x) { return XYZ(x * kMm, origin.y, HouseStory::kGround * kMm); };
    CurveElem* line = CurveElem::create(drawing->paper, Owner<GCurve>(new GLine(at(-1500), at(kWidth + 1500))),
                                        plane->getId(), CurveElem::Type::Detail);
    line->setCategoryId(ground);
    // Section and front each own a separate ground line, since their planes are at different
    // depths.
    line->setOwnerDBViewId(view->getId());
    return view;
}

}  // namespace

// The order matters: furnish adds the door in the partition and flips the front door, and tagDoors
// counts the doors and picks the side of each tag by its flip. The pictures come last because they
// show all of it.
void HouseStory::drawPictures() {
    addLayers();
    furnish();
    addRooms();
    tagDoors();
    addDimensions();
    const DBViewSection *section = nullptr, *front = nullptr;
    expect(!change(m_doc, "Views",
                   [&] {
                       using Kind = DBViewSection::SectionOrElevation;
                       nameLevels(&m_doc);
                       const ElementId ground = addGroundCategory(&m_drawing);
                       // The plane at 4000 lies between the front and back walls and cuts the
                       // house. The one at -8000 stands 7 m in front of the front wall and cuts
                       // nothing, hence the 0 expected for that picture.
                       section = addView(&m_drawing, Kind::Section, 4000, ground);
                       front = addView(&m_drawing, Kind::Elevation, -8000, ground);
                   }),
           "the views");
    // The numbers of cut parts. Plan: walls, door frames, window frame and pane, posts. Section: walls, slabs, wide
    // door.
    showPicture("Plan.svg", "The plan of the ground floor", *m_plans[0], 11850, 13200, 5 + 3 + 2 + 3);
    showPicture("Section.svg", "A section through the middle", *section, 13970, 8800, 7 + 4 + 2);
    showPicture("Front.svg", "The front", *front, 13970, 8800, 0);
}

// ---- The plan ------------------------------------------------------------------------------------------------------

// There is a room on each side of the partition, with a tag that shows its name and area.
void HouseStory::addRooms() {
    // The name comes first because the first label gets the larger letters. The family is loaded
    // before the change below, where findType looks it up.
    saveTagFamily("RoomTag", OST_RoomTags, {ROOM_NAME, ROOM_NUMBER, HOST_AREA_COMPUTED});
    struct Row {
        const char *number, *name;
        double from, to, tagAt;
    };
    // The rooms reach from face to face of the walls: the living room from 200 to 6042 and the
    // kitchen from 6158 to 9800. Both are 8600 deep, so the living room has about 50.2 square
    // metres.
    const Row rows[] = {{"1", "Living room", kInside, kPartition - kBeside, 4200},
                        {"2", "Kitchen", kPartition + kBeside, kWidth - kInside, 4200}};
    const double low = kFront + kInside, high = kBack - kInside;
    const auto at = [](double x, double y) { return kMm * XYZ(x, y, 0); };
    const int result = change(m_doc, "Rooms", [&] {
        m_plans[0]->setViewFrameInfo(kScale, nullptr, nullptr, nullptr, nullptr);
        for (const Row& row : rows) {
            // The corners run counter-clockwise from the south-west one.
            RoomElem* room = RoomElem::create(
                &m_doc, makePolygon({at(row.from, low), at(row.to, low), at(row.to, high), at(row.from, high)}),
                2600 * kMm);
            const StringParameterValue number(row.number), name(row.name);
            expect(room && !room->setParameterValue(ROOM_NUMBER, &number) && !room->setParameterValue(ROOM_NAME, &name),
                   row.name);
            // The tag is centred between the side walls, at x = 3121 and 7979. Family and type
            // have the same name, as in all lookups of tags here.
            m_drawing.draw(new IndependentTag(&m_doc, m_plans[0]->getId(), HostOrLinkElementId(room->getId()),
                                              at((row.from + row.to) / 2, row.tagAt), false, 0,
                                              findType("RoomTag", "RoomTag")->getId()));
        }
    });
    expect(!result, "the rooms");
}

void HouseStory::tagDoors() {
    saveTagFamily("DoorTag", OST_DoorTags, {DOOR_NUMBER});
    int count = 0;
    const int result = change(m_doc, "Numbers of doors", [&] {
        // The table holds furniture and windows too, so instances are sorted out by category, and
        // the numbers D1, D2 and D3 follow the order in which it returns the doors.
        for (const ElementId id : m_doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            auto* door = m_doc.getElementAs<FamilyInstance>(id);
            if (door->getCategoryId() != OST_Doors)
                continue;
            const StringParameterValue number(AString::format("D%d", ++count));
            expect(!door->setParameterValue(DOOR_NUMBER, &number), "the number of a door");
            // On the side that the door doesn't open to.
            const XYZ beside = (door->flippedY() ? -650 : 650) * kMm * door->getTrf().getY();
            // The offset of 650 mm follows the door's own Y axis, so it suits doors in walls of
            // any direction.
            m_drawing.draw(new IndependentTag(&m_doc, m_plans[0]->getId(), HostOrLinkElementId(id),
                                              door->getTrf().getOrigin() + beside, false, 0,
                                              findType("DoorTag", "DoorTag")->getId()));
        }
    });
    // The three include the door that furnish puts in the partition, so this fails if furnish
    // hasn't run.
    expect(!result && count == 3, "the tags of the doors");
}

// All lines are centred, and the first one is larger.
void HouseStory::saveTagFamily(const char* name, ElementId category, const std::vector<ElementId>& labels) {
    // Each family is drawn in a document of its own and reaches the house only through the saved
    // file.
    ADocument doc;
    listenTo(doc);
    initStyleSettings(&doc, UnitSystem::Metric);
    Drawing drawing(&doc);
    const auto draw = [&] {
        // The distance of the next label below the first one. It is zero only for the first label,
        // which the choice of the size relies on.
        double below = 0;
        for (const ElementId param : labels) {
            // Several labels start with letters of 4 mm and go on with 2.5 mm, while a single one
            // gets 2.5 mm. The three labels of the room tag are therefore at 0, -6 and -9.75 mm.
            const double size = below || labels.size() == 1 ? 2.5 : 4;
            const auto* letters = drawing.draw(new TextNoteAttributes(&doc, "Letters", size * kMm));
            auto* label = drawing.draw(new TagNote(&doc, letters->getId(), {0, -below * kMm, 0}));
            ParamFormatting shown;
            shown.m_paramId = param;
            shown.m_format = param == HOST_AREA_COMPUTED ? FormatOptions(1) : FormatOptions();
            label->setParamFormattingArr({shown});
            label->setCentred(true);
            below += 1.5 * size;
        }
    };
    // The document has to become a family before anything is drawn in it. If that fails, the &&
    // skips the drawing.
    expect(createFamilyOfCategory(&doc, category, false) && !change(doc, name, draw), name);
    expect(!DocumentFile::saveAs(&doc, (m_folder + "/" + name + ".family").c_str()), name);
    loadFamily(m_doc, name);
}

// Along the front: from corner to corner, with the door and the window in between.
void HouseStory::addDimensions() {
    const auto refToSide = [](const FamilyInstance* insert, FamilyInstanceReferenceType::Enum side) {
        GeomRef ref;
        // If the insert offers no reference for this side, the GeomRef goes back as it was
        // constructed.
        const OwnerArr<Pick> found = insert->getReferences(side);
        if (!found.empty())
            insert->convertPickToGeomRef(*found[0], &ref);
        return ref;
    };
    const int result = change(m_doc, "Dimensions", [&] {
        // Walls 3 and 1 are the west and east walls of the ground floor, as m_walls starts with
        // south, east, north, west.
        const GeomRef corners[] = {GeomRef(m_walls[3]->getId(), m_walls[3]->getSideFaceId(0, true)),
                                   GeomRef(m_walls[1]->getId(), m_walls[1]->getSideFaceId(0, true))};
        // Six references in the end: the two corners, then both sides of the door and of the
        // window. They aren't sorted from west to east.
        Arr<GeomRef> openings = {corners[0], corners[1]};
        for (const int insert : {0, 2})
            for (const auto side : {FamilyInstanceReferenceType::Left, FamilyInstanceReferenceType::Right})
                openings.append(refToSide(m_inserts[insert], side));
        // The detailed dimension is moved by -4300 mm and the overall one by -4800, so the total
        // is on the outside. The 500 mm between them are 10 mm on paper at 1:50.
        double away = 3300;
        for (const Arr<GeomRef>& refs : {openings, Arr<GeomRef>{corners[0], corners[1]}}) {
            LinearConstraint* dimension = LinearConstraint::create(&m_doc, refs, {1, 0, 0}, {0, 0, 1});
            expect(dimension, "a dimension");
            if (!dimension)
                return;
            dimension->setOwnerDBViewId(m_plans[0]->getId());
            Drawing::move(dimension, kMm * XYZ(0, kFront - away, 0));
            away += 500;
        }
    });
    expect(!result, "the dimensions");
}
