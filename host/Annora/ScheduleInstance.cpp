/*
 * Places schedules on sheets and draws them there, and collects the schedules of a family as data
 * that can be used without the family's document. In a family, the helper behind getFamilyHelper
 * walks the instances and passes them to AllScheduleInstanceRegenData::add, which keeps the
 * contents once per schedule and a position and rotation per instance. On a sheet,
 * finishOrGetParents either reports what the instance depends on or has ScheduleDrawer build the
 * table at the origin, then turns and moves it into place. Both paths skip an instance whose
 * schedule can't be found.
 */
#include "Annora/ScheduleInstance.h"

#include "Annora/TextNoteAttributes.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>
#include <cmath>

A_CLASS_DEF(ScheduleInstance, Element, A_CREATE)
A_FIELDS(ScheduleInstance, 1, A_F(m_scheduleId), A_F(m_point), A_F(m_rotation))
A_CLASS_DEF(DBViewScheduleData, AObject, A_CREATE)
A_FIELDS(DBViewScheduleData, 2, A_F(m_schema), A_F(m_data), A_F(m_titleTextTypeId), A_F(m_headerTextTypeId),
         A_F(m_bodyTextTypeId))
A_CLASS_DEF(ScheduleInstanceData, AObject, A_CREATE)
A_FIELDS(ScheduleInstanceData, 1, A_F(m_schedule), A_F(m_position), A_F(m_rotation))
A_CLASS_DEF(AllScheduleInstanceRegenData, FamSymRegenData, A_CREATE)
A_FIELDS(AllScheduleInstanceRegenData, 1, A_F(m_schedules), A_F(m_instances))

// ---- In families ----------------------------------------------------------------------------------------------------

namespace {

// The first schedule of a family provides the data of all, so that types have a single list.
class ScheduleInstanceFamilyHelper : public FamilyHelper {
public:
    explicit ScheduleInstanceFamilyHelper(const ScheduleInstance* instance) : m_instance(instance) {}
    bool isUserCreated() const override { return true; }
    // Adds no nodes and only marks the visibility as processed; the schedules leave the family as
    // the data from createFamSymRegenData.
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        return Err_Success;
    }
    Owner<FamSymRegenData> createFamSymRegenData(FamSymRegenArgs*) const override {
        Owner<AllScheduleInstanceRegenData> all;
        for (ElemIter it(*m_instance->getDocument(), ScheduleInstance::s_GetARunTimeClass()); !it.isDone();
             it.increment()) {
            const auto* instance = static_cast<const ScheduleInstance*>(it.getElement());
            // Instances with another unplaced owner or without a schedule are passed over before
            // the test for the first one, so they can't take that role.
            if (instance->getUnplacedOwnerId_() != m_instance->getUnplacedOwnerId_() || !instance->getSchedule_())
                continue;
            // With instances A and B in iteration order, A's helper collects both, while B's meets
            // A first and returns null. Without this, each instance would deliver the whole list
            // again.
            if (!all && instance != m_instance)
                return nullptr;
            if (!all)
                all = Owner<AllScheduleInstanceRegenData>(new AllScheduleInstanceRegenData);
            all->add(*instance->getSchedule_(), *instance);
        }
        return all;
    }

private:
    const ScheduleInstance* m_instance;
};

}  // namespace

// Works on copies, so replacing the title below leaves the schedule's own schema as it was.
DBViewScheduleData::DBViewScheduleData(const DBViewSchedule& schedule)
    : m_schema(schedule.getSchema_()),
      m_data(schedule.getScheduleData()),
      m_titleTextTypeId(schedule.getTitleTextTypeId()),
      m_headerTextTypeId(schedule.getHeaderTextTypeId()),
      m_bodyTextTypeId(schedule.getBodyTextTypeId()) {
    m_schema.setAltScheduleTitle_(schedule.getTitle());  // the name is not available outside the family
}

void AllScheduleInstanceRegenData::add(const DBViewSchedule& schedule, const ScheduleInstance& instance) {
    // The size before appending is the index that a new schedule is about to get. Instances of
    // schedules S, T and S store the indices 0, 1 and 0, with only two contents kept. The append
    // must therefore follow directly when the entry is new.
    const auto [place, isNew] = m_places.insert({schedule.getId(), m_schedules.size()});
    if (isNew)
        m_schedules.append(new DBViewScheduleData(schedule));
    m_instances.append(new ScheduleInstanceData(place->second, instance.getPoint(), instance.getRotation()));
}

void AllScheduleInstanceRegenData::transform(const Trf& trf) {
    for (ScheduleInstanceData* instance : m_instances) {
        // The angle is carried over by mapping the direction of the table's upper edge and
        // measuring it again. For rotation 0 and a quarter turn, (1, 0) becomes (0, 1), and atan2
        // gives pi/2. A uniform scale doesn't matter, since atan2 depends only on the ratio and
        // signs.
        const XYZ line = trf.mapVector({std::cos(instance->m_rotation), std::sin(instance->m_rotation), 0});
        instance->m_position = trf.mapPoint(instance->m_position);
        instance->m_rotation = std::atan2(line.y, line.x);
    }
}

FamilyHelper* ScheduleInstance::getFamilyHelper() {
    return makeOnce<ScheduleInstanceFamilyHelper>(m_oFamilyHelper, this);
}
// Shares the helper with the overload above, so a const caller may be the one that creates it.
const FamilyHelper* ScheduleInstance::getFamilyHelper() const {
    return const_cast<ScheduleInstance*>(this)->getFamilyHelper();
}

// ---- On sheets ------------------------------------------------------------------------------------------------------

ScheduleInstance::ScheduleInstance() = default;
ScheduleInstance::ScheduleInstance(ADocument* doc, ElementId scheduleId, const XYZ& point, double rotation)
    : Element(doc), m_scheduleId(scheduleId), m_point(point), m_rotation(rotation) {}
ScheduleInstance::~ScheduleInstance() = default;

ScheduleInstance* ScheduleInstance::createTitleblockRevisionSchedule(ADocument* doc, ElementId sheetId,
                                                                     ElementId scheduleId, const XYZ& point,
                                                                     double rotation) {
    auto* instance = new ScheduleInstance(doc, scheduleId, point, rotation);
    // The owner view is set before the instance enters the document, so it is never there without
    // its sheet.
    instance->setOwnerDBViewId(sheetId);
    doc->addElement(instance);
    return instance;
}

// Null without a document or if the id doesn't lead to a schedule; callers have to check.
const DBViewSchedule* ScheduleInstance::getSchedule_() const {
    return getDocument() ? getDocument()->getElementAs<DBViewSchedule>(m_scheduleId) : nullptr;
}

Err ScheduleInstance::move(const double* vector, Arr<Atom>* atoms) {
    // With a list, the call only names the atom that a move would touch and leaves the point
    // unchanged.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Finish, getId()));
        return Err_Success;
    }
    // The order matters: preTouch announces the change before m_point is modified, and touching
    // Finish afterwards has the graphics built again at the new point.
    preTouch();
    m_point = m_point + XYZ(vector);
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

void ScheduleInstance::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                          DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // Makes the instance depend on its schedule, so that it doesn't outlive it.
    parents->insert(m_scheduleId);
}

// ---- Graphics -------------------------------------------------------------------------------------------------------

namespace {

// Draws from the upper left corner to the right and down.
class ScheduleDrawer {
public:
    ScheduleDrawer(const DBViewSchedule& schedule, double viewScale, GGroup* graphics)
        : m_schedule(schedule), m_viewScale(viewScale), m_graphics(graphics) {}

    void draw() {
        const AString title = m_schedule.getTitle();
        const double titleSize = getTextSize(m_schedule.getTitleTextTypeId());
        addText(title, titleSize, 0.0, -kRow * titleSize);
        // Sets up the top of the table and the bottom of the title row. addRow continues from the
        // last entry, and the column lines start at entry 1 so that they don't cross the title.
        m_rowBottoms = {0.0, -kRow * titleSize};
        addRow(m_schedule.getSchema_().getHeadings(), getTextSize(m_schedule.getHeaderTextTypeId()));
        for (const Arr<AString>& row : m_schedule.getScheduleData().getRows())
            addRow(row, getTextSize(m_schedule.getBodyTextTypeId()));
        // A schedule may be higher than its rows need. If the rows end at -1.0 and the height is
        // 1.5, a last line at -1.5 leaves an empty strip; a height of 0.8 changes nothing.
        const double height = m_schedule.getScheduleData().getHeight() / m_viewScale;
        if (-height < m_rowBottoms.back())
            m_rowBottoms.append(-height);

        double right = 0.0;
        // Here right is still the left edge of the current column and advances by the larger of
        // the width its texts need and the width set in the schedule. Column 0 gets no line, as
        // the outer frame provides it.
        for (int column = 0; column < m_columns.size(); ++column) {
            if (column > 0)
                addLine({right, m_rowBottoms[1], 0}, {right, m_rowBottoms.back(), 0});
            for (const Cell& cell : m_columns[column].cells)
                addText(cell.text, cell.size, right, cell.bottom);
            right +=
                std::max(m_columns[column].width, m_schedule.getScheduleData().getColumnWidth(column) / m_viewScale);
        }
        // A title wider than all columns widens the frame, and the extra space falls to the last
        // column. This also gives a table without columns its width.
        right = std::max(right, getWidth(title, titleSize));
        for (const double y : m_rowBottoms)
            addLine({0, y, 0}, {right, y, 0});
        for (const double x : {0.0, right})
            addLine({x, 0, 0}, {x, m_rowBottoms.back(), 0});
    }

private:
    static constexpr double kRow = 2.0, kMargin = 0.5;  // multiples of the text size
    struct Cell {
        AString text;
        double size, bottom;
    };
    struct Column {
        Arr<Cell> cells;
        double width = 0.0;  // required by its texts
    };

    // Nothing is drawn yet, because the column widths depend on all texts.
    void addRow(const Arr<AString>& texts, double size) {
        // Y decreases downwards, so a row with text size 0.1 after a bottom of -0.2 ends at -0.4.
        m_rowBottoms.append(m_rowBottoms.back() - kRow * size);
        // Rows may differ in length: the longest one sets the number of columns, and shorter ones
        // leave cells out.
        if (m_columns.size() < texts.size())
            m_columns.resize(texts.size());
        for (int i = 0; i < texts.size(); ++i) {
            m_columns[i].cells.append({texts[i], size, m_rowBottoms.back()});
            m_columns[i].width = std::max(m_columns[i].width, getWidth(texts[i], size));
        }
    }
    double getTextSize(ElementId typeId) const {
        // Sizes are divided by the view scale once here, so the layout uses a single unit. The
        // height and column widths of the schedule are divided in draw for the same reason.
        return TextNoteAttributes::getTextSizeOf(m_schedule.getDocument(), typeId) / m_viewScale;
    }
    static double getWidth(const AString& text, double size) {
        double width = 0.0, height = 0.0;
        GText::measure(text, size, &width, &height);
        return width + 2 * kMargin * size;
    }
    void addLine(const XYZ& from, const XYZ& to) { m_graphics->attachSubNode(Owner<GNode>(new GLine(from, to))); }
    void addText(const AString& text, double size, double left, double rowBottom) {
        // GText takes the undivided size together with the scale, hence the multiplication.
        Owner<GText> node(new GText(text, size * m_viewScale, m_viewScale));
        // Leaves half a text size to the left and below the row's top: with size 0.1 and a bottom
        // at -0.4, the text is at -0.25 and the row's top at -0.2.
        node->setCoord({left + kMargin * size, rowBottom + (kRow - kMargin) * size, 0});
        m_graphics->attachSubNode(std::move(node));
    }

    const DBViewSchedule& m_schedule;
    double m_viewScale;
    GGroup* m_graphics;
    Arr<double> m_rowBottoms;  // starting with the top of the first row
    Arr<Column> m_columns;
};

}  // namespace

Err ScheduleInstance::finishOrGetParents(Arr<Atom>* parents) {
    // A call with a list only collects dependencies; the one with null does the drawing. Both must
    // end in the base class.
    if (parents) {
        parents->push_back(Atom(AtomType::Finish, m_scheduleId));
        parents->push_back(Atom(AtomType::TitleBlockSchedules, m_scheduleId));  // its rows
        return Element::finishOrGetParents(parents);
    }
    if (const DBViewSchedule* schedule = getSchedule_()) {
        Owner<GRep> graphics(createBaseGRep());
        const DBView* sheet = getOwnerDBView();
        // Without an owner view the scale is 1, which also keeps the divisions in the drawer
        // valid.
        ScheduleDrawer(*schedule, sheet ? sheet->getViewScale_() : 1.0, graphics.get()).draw();
        Trf place;
        // The table's upper left corner is at the origin while it is drawn, so the rotation turns
        // it around that corner, which then lands on m_point.
        place.setToRotation({0, 0, 1}, m_rotation);
        place.setOrigin(m_point);
        graphics->transform(place);
        addGRep(std::move(graphics));
    }
    return Element::finishOrGetParents(nullptr);
}
