/*
 * Works out the rows of a schedule, one per listed element with one text per column, and keeps
 * them current while the document regenerates. RowValues reads the texts of one element.
 * ScheduleRowsStep names the atoms that can affect rows, then has either fill() build them all
 * again or updateRow() check the few elements concerned. m_listedIds and the rows of m_data belong
 * together index by index, sorted by id, so whatever changes one must change the other. Deleted
 * elements are taken out in updateForDeletion().
 */
#include "Annora/DBViewSchedule.h"

#include "Annora/ShownValue.h"
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/WeakPointer.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/PreviewTempElementsTracking.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostInView.h"
#include "Wallix/HostObj.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomsWithin.h"

#include <algorithm>
#include <utility>
#include <vector>

A_CLASS_DEF(ScheduleData, AObject, A_CREATE)
A_FIELDS(ScheduleData, 2, A_F(m_widths), A_F(m_height), A_F(m_rows))
A_CLASS_DEF(DBViewSchedule, DBView, A_CREATE)
A_FIELDS(DBViewSchedule, 2, A_F(m_schema), A_F(m_data), A_F(m_listedIds), A_F(m_titleTextTypeId),
         A_F(m_headerTextTypeId), A_F(m_bodyTextTypeId))

// The same atom as for the schedules of a title block, which take their rows from here.
static constexpr int kRowsAtom = AtomType::TitleBlockSchedules;

// Goes through getRow(), so a null row becomes an empty one and the indexes stay in step with
// m_listedIds.
Arr<ScheduleData::Row> ScheduleData::getRows() const {
    Arr<Row> rows;
    for (int i = 0; i < m_rows.size(); ++i)
        rows.append(getRow(i));
    return rows;
}

const ScheduleData::Row& ScheduleData::getRow(int index) const {
    static const Row none;
    return m_rows[index] ? *m_rows[index] : none;  // null in a damaged file
}

void ScheduleData::setRows(const Arr<Row>& rows) {
    m_rows.clear();
    for (const Row& row : rows)
        m_rows.append(SharedConst<Row>(new Row(row)));
}

DBViewSchedule::DBViewSchedule(ElementId viewTypeId, ADocument* doc, const ScheduleSchema& schema,
                               const ScheduleData& data)
    : DBView(doc, viewTypeId), m_schema(schema), m_data(data) {}

void DBViewSchedule::setSchema(const ScheduleSchema& schema) {
    preTouch();
    m_schema = schema;
    // The columns may differ now, so checking single rows would not be enough: a schedule that
    // isn't filled makes the step call fill(). Touching the rows atom gets that step to run.
    m_isFilled = false;
    markAtomTouched(kRowsAtom);
    markAtomTouched(AtomType::Finish);
}

AString DBViewSchedule::getTitle() const {
    AString name;
    return m_schema.getAltScheduleTitle_().isEmpty() ? getName(&name) : m_schema.getAltScheduleTitle_();
}

void DBViewSchedule::setTextTypeIds(ElementId title, ElementId header, ElementId body) {
    preTouch();
    m_titleTextTypeId = title;
    m_headerTextTypeId = header;
    m_bodyTextTypeId = body;
    markAtomTouched(AtomType::Finish);
}

// ---- Rows ---------------------------------------------------------------------------------------------------------

namespace {

// Whether the parameter is the number or name of the room that contains the element.
bool namesRoom(ElementId paramId) { return isOneOf(paramId, {ELEM_ROOM_ID, INSTANCE_ROOM_NAME, INSTANCE_ROOM_NUMBER}); }

// Whether the parameter may be affected by cuts.
bool isAreaOrVolume(ElementId paramId) { return isOneOf(paramId, {HOST_AREA_COMPUTED, HOST_VOLUME_COMPUTED}); }

// The values of one element. Formula columns read the columns that they refer to.
class RowValues : public FormulaEvaluateHelper {
public:
    RowValues(const DBViewSchedule& schedule, const Element& element)
        : m_schedule(schedule),
          m_schema(schedule.getSchema_()),
          m_element(element),
          m_phaseId(schedule.getViewPhaseId()) {}

    Arr<AString> getTexts() const {
        Arr<AString> texts;
        // A column without a value still gets an empty text, so that texts and fields have the
        // same indexes.
        for (int i = 0; i < m_schema.getFieldCount(); ++i)
            texts.append(getText(m_schema.getField(i)));
        return texts;
    }
    AString getText(const ScheduleField& field) const {
        const ParamDef* definition = field.getParamDef_(m_element.getDocument());
        ParamStorage value;
        const bool hasValue = definition && getValue(ElementId(field.getFieldId()), &value);
        return hasValue ? getShownText(*definition, m_element.getDocument(), value) : AString();
    }

    bool getValue(ElementId fieldId, ParamStorage* value) const override {
        const ScheduleField* field = m_schema.findField(fieldId.getInt());
        // If formula A refers to B and B back to A, the second request for A finds it in m_asked
        // and gets no value, instead of recursing without end.
        if (!field || std::ranges::find(m_asked, field) != m_asked.end())
            return false;  // formulas in a damaged file may refer to each other
        if (!field->getExpression_())
            return field->getParameterId().isValid() && read(*field, value);
        m_asked.push_back(field);
        const Err err = field->getExpression_()->evaluate(*this, value);
        m_asked.pop_back();
        return err == Err_Success;
    }

private:
    // If the element doesn't have the value, its type may. Families have separate parameters for the same purpose;
    // these are matched by name.
    bool read(const ScheduleField& field, ParamStorage* value) const {
        const ElementId paramId = field.getParameterId();
        // Only a schedule with a phase looks up the room itself. If readRoom() fails, the
        // parameter is read like any other.
        if (m_phaseId.isValid() && namesRoom(paramId) && readRoom(paramId, value))
            return true;
        if (isAreaOrVolume(paramId) && readAsShown(paramId, value))
            return true;
        const Element* const sources[] = {&m_element, m_element.getDocument()->getElement(m_element.getTypeId())};
        for (const Element* source : sources)
            if (source && readFrom(*source, paramId, value))
                return true;
        // Names are tried only after the id has failed on both the element and its type. The
        // current name goes before the first one, and each is looked for on the element, then on
        // the type. The first namesake decides, even if its value can't be read.
        for (const AString& name : {field.getName(m_element.getDocument()), field.getFirstName()})
            for (const Element* source : sources)
                if (const ElementId namesake = source ? findNamesake(*source, paramId, name) : ElementId();
                    namesake.isValid())
                    return readFrom(*source, namesake, value);
        return false;
    }
    // Ignores openings of elements that don't exist in the schedule's phase and options.
    bool readAsShown(ElementId paramId, ParamStorage* value) const {
        if (const auto* room = asKindOf<RoomElem>(&m_element); room && paramId == HOST_AREA_COMPUTED) {
            *value = ParamStorage(getFreeArea(*room, &m_schedule));
            return true;
        }
        const Owner<Element> shown = makeHostInView(m_element, m_schedule);
        const TypeInView type(m_element, m_schedule);
        // If there is neither a separate element nor a type for this view, returns false, and
        // read() goes on with the stored value.
        return (shown || type.getType()) && readFrom(shown ? *shown : m_element, paramId, value);
    }
    // By default, an element reports its room in the last phase.
    bool readRoom(ElementId paramId, ParamStorage* value) const {
        constexpr int containing = 0;  // a RoomRelationType
        constexpr ElementId allPotentialOptions(-2);
        ElementId roomId;
        if (DLLAccess_Tarnhold::getInstance()->getRoomIdForElement(&m_element, containing, ElementId(), m_phaseId,
                                                                   ElementId(), allPotentialOptions, &roomId, nullptr))
            return false;
        const Element* room = m_element.getDocument()->getElement(roomId);
        // A room gives its own number or name. Without a room, these columns get an empty text
        // that still counts as found, so read() doesn't fall back to the element's own parameter,
        // which reports the last phase.
        if (room && paramId != ELEM_ROOM_ID)
            return readFrom(*room, paramId == INSTANCE_ROOM_NUMBER ? ROOM_NUMBER : ROOM_NAME, value);
        *value = paramId == ELEM_ROOM_ID ? ParamStorage(roomId) : ParamStorage(AString());
        return true;
    }
    static bool readFrom(const Element& source, ElementId paramId, ParamStorage* value) {
        const Owner<ParameterValue> found = source.getParameterValue(paramId);
        // On failure, `value` is left as it was and the caller can try the next source.
        if (!found || getErrFromParameterValue(found) != Err_Success)
            return false;
        *value = found->asStorage();
        return true;
    }
    static ElementId findNamesake(const Element& source, ElementId paramId, const AString& name) {
        const ParamDef* wanted = getParamDef(source.getDocument(), paramId);
        Arr<ElementId> ids;
        if (!wanted || source.listParams(&ids) != Err_Success)
            return ElementId();
        // The wanted id itself is passed over, as read() has already tried it. Sharing the name
        // isn't enough: the definition must be of the same kind too.
        for (const ElementId id : ids)
            if (const ParamDef* other = getParamDef(source.getDocument(), id);
                other && id != paramId && isOfSameKind(*other, *wanted) && other->getName() == name)
                return id;
        return ElementId();
    }

    const DBViewSchedule& m_schedule;
    const ScheduleSchema& m_schema;
    const Element& m_element;
    const ElementId m_phaseId;
    // The formula columns being evaluated at the moment, innermost last. It is mutable because
    // getValue() is const and yet has to keep track of them.
    mutable std::vector<const ScheduleField*> m_asked;
};

// The classes that can be listed. They don't include schedules or the elements that display them.
const std::vector<const ARuntimeClass*>& getListedClasses() {
    // Looked up once, at the first call; a name that has no class by then is left out for good. No
    // class here should derive from another one, or fill() could come across an element twice.
    static const std::vector<const ARuntimeClass*> kClasses = [] {
        std::vector<const ARuntimeClass*> classes;
        for (const char* name : {"Instance", "HostObj", "RoomElem", "Rebar", "MEPCurve", "Railing", "Truss", "DPart"})
            if (const ARuntimeClass* found = ARuntimeClass::findClassByPersistentName(name))
                classes.push_back(found);
        return classes;
    }();
    return kClasses;
}

bool canBeListed(const Element* element) {
    const auto isOne = [&](const ARuntimeClass* listed) { return element->isKindOf(listed); };
    // Tests for null first, so callers can pass the result of getElement() for a deleted element.
    // The class is only a first condition; lists() decides the rest.
    return element && std::ranges::any_of(getListedClasses(), isOne);
}

// Rooms can be created, changed and deleted without changing the elements in them.
bool followsRooms(const ScheduleSchema& schema) {
    // LIGHT_UTILIZATION_COEFFICIENT counts here although namesRoom() leaves it out: it is read
    // like other parameters, but its rows must be checked when rooms change.
    for (int i = 0; i < schema.getFieldCount(); ++i)
        if (const ElementId id = schema.getField(i).getParameterId();
            namesRoom(id) || id == LIGHT_UTILIZATION_COEFFICIENT)
            return true;
    return false;
}

bool isAreaOrVolume(const ScheduleSchema& schema) {
    for (int i = 0; i < schema.getFieldCount(); ++i)
        if (isAreaOrVolume(schema.getField(i).getParameterId()))
            return true;
    return false;
}

// Numeric columns don't change when an element is renamed.
bool dependsOnNames(const ScheduleSchema& schema, const ADocument* doc) {
    // A column counts as depending on names unless its definition is a ParamDefValue or
    // ParamDefInt. One without a definition doesn't count.
    for (int i = 0; i < schema.getFieldCount(); ++i)
        if (const ParamDef* definition = schema.getField(i).getParamDef_(doc);
            !asKindOf<const ParamDefValue>(definition) && !asKindOf<const ParamDefInt>(definition))
            return true;
    return false;
}

// The elements whose rows may depend on the given ones: through their types and families (including hidden ones), their
// levels, or the names of their hosts.
kvo::Set<ElementId> findDependentElements(const kvo::Set<ElementId>& shown, const ADocument* doc) {
    kvo::Set<ElementId> ids;
    std::vector<ElementId> ways(shown.begin(), shown.end()), listed;
    kvo::Set<ElementId> known = shown;
    // The walk goes on through elements that can't be listed, such as a family's types, and stops
    // at those that can. `known` keeps it from visiting an element twice or running in circles. It
    // uses an index because `ways` grows meanwhile.
    for (size_t i = 0; i < ways.size(); ++i)
        for (const ElementId user : ElemDepFunctions::getUsers(doc, ways[i]))
            if (known.insert(user).second)
                (canBeListed(doc->getElement(user)) ? listed : ways).push_back(user);
    ids.insert(listed.begin(), listed.end());
    // One step further, to the users of listed elements, such as a door whose row names its wall.
    // The result may hold elements that no schedule lists; updateRow() passes over them.
    for (const ElementId carrier : listed)
        for (const ElementId user : ElemDepFunctions::getUsers(doc, carrier)) {
            ids.insert(user);
            if (doc->getElementAs<SketchPlane>(user))  // signs are hosted on a wall face
                ids.merge(ElemDepFunctions::getUsers(doc, user));
        }
    return ids;
}

// All schedules ask the same question, one after another, so the result is cached. Elements that become dependent in
// the meantime have changed themselves, and are checked anyway.
const kvo::Set<ElementId>& getCachedDependentElements(const kvo::Set<ElementId>& shown, const ADocument* doc) {
    struct Answer {
        // A weak pointer, so that a new document at the address of a destroyed one isn't taken for
        // it.
        WeakPointer<const ADocument> doc;
        long transaction = 0;
        kvo::Set<ElementId> shown, ids;
    };
    static thread_local Answer last;
    const long transaction = doc->getTransactions().getStamp(0);
    // Document, transaction and question must all match. The returned reference keeps its content
    // until the next call on this thread that asks something else.
    if (last.doc.get() != doc || last.transaction != transaction || last.shown != shown)
        last = {doc, transaction, shown, findDependentElements(shown, doc)};
    return last.ids;
}

void addPlaceOf(const Element* room, Arr<Outline>* places) {
    Outline place;
    // Takes the bounding box of the outline, which can include elements next to the room; they are
    // merely checked in vain. Something that isn't a room, or has no outline, adds nothing.
    if (const auto* known = asKindOf<RoomElem>(room))
        for (const GCurve* edge : known->getOutline())
            edge->addToBBox(&place);
    if (!place.isEmpty())
        places->append(place);
}

}  // namespace

bool DBViewSchedule::lists(const Element& element) const {
    const ADocument* doc = getDocument();
    // An element must belong to the same family as the document itself, which keeps out the
    // content of loaded families.
    if (element.getFamilyId() != doc->getOwnerFamilyId() || element.isTransient() || element.isDummy() ||
        element.isMoribund() || element.isUnplaced_())
        return false;
    // With a note family, the family of the element's type decides, so an element without a type
    // is left out. Otherwise the category decides.
    const auto* type = doc->getElementAs<ElementType>(element.getTypeId());
    const bool isOfKind = m_schema.getNoteFamilyId().isValid()
                              ? type && type->getSymbolFamilyId() == m_schema.getNoteFamilyId()
                              : element.getCategoryId() == m_schema.getCategoryId();
    if (!isOfKind || getPresence(*this, element) != Presence::There)
        return false;
    if (const GRep* shown = element.getGRep(); shown && shown->getDisplayCode() == DisplayCode::Hidden)
        return false;  // such as a panel whose cell contains a wall
    if (const auto* host = asKindOf<HostObj>(&element); host && host->isInfill()) {
        // `inView` owns the geometry that `solid` points to, so it has to last until the test.
        // Without a version for this view, the host's own geometry counts.
        const Owner<Element> inView = makeHostInView(*host, *this);
        const Geometry* solid = (inView ? inView.get() : host)->getGeometry();
        if (!solid || !solid->hasFaces())
            return false;  // a new window has replaced the old one
    }
    return std::ranges::all_of(getDrawFilters(), [&](const DrawFilter* filter) { return filter->isShown(element); });
}

bool DBViewSchedule::fill() {
    Arr<ElementId> ids;
    Arr<Arr<AString>> rows;
    for (const ARuntimeClass* listed : getListedClasses())
        for (ElemIter it(*getDocument(), listed); !it.isDone(); it.increment())
            if (lists(*it.getElement()))
                ids.append(it.elementId());
    // The ids come class by class, but updateRow() finds rows by binary search, so they have to be
    // sorted.
    std::sort(ids.begin(), ids.end());
    for (ElementId id : ids)
        rows.append(RowValues(*this, *getDocument()->getElement(id)).getTexts());
    // Set before the early return, since rows that turn out to be equal are up to date as well.
    m_isFilled = true;
    // Compared before preTouch(), so a schedule whose rows stay the same is neither touched nor
    // reported as changed.
    if (ids == m_listedIds && rows == m_data.getRows())
        return false;
    preTouch();
    m_listedIds = ids;
    m_data.setRows(rows);
    return true;
}

bool DBViewSchedule::updateRow(ElementId id) {
    const Element* element = getDocument()->getElement(id);
    const bool isListed = canBeListed(element) && lists(*element);
    // Gives the row of the element or the place to insert it. With ids 3, 7 and 9, id 7 gives row
    // 1 and was listed; id 8 gives row 2, before 9, and was not.
    const int row = std::lower_bound(m_listedIds.begin(), m_listedIds.end(), id) - m_listedIds.begin();
    const bool wasListed = row < m_listedIds.size() && m_listedIds[row] == id;
    const Arr<AString> texts = isListed ? RowValues(*this, *element).getTexts() : Arr<AString>();
    if (isListed == wasListed && (!isListed || texts == m_data.getRow(row)))
        return false;
    preTouch();
    if (isListed && wasListed) {
        m_data.setRow(row, texts);
    } else if (isListed) {
        // Ids and rows change at the same index, or all later rows would belong to the wrong
        // elements.
        m_listedIds.insertAt(row, id);
        m_data.insertRow(row, texts);
    } else {
        m_listedIds.removeAt(row);
        m_data.removeRow(row);
    }
    return true;
}

// The rooms may have moved, possibly more than once, so elements there may be in a different room.
void DBViewSchedule::addElementsInRooms(const kvo::Set<ElementId>& rooms, kvo::Set<ElementId>* ids) {
    const ADocument* doc = getDocument();
    const long transaction = doc->getTransactions().getStamp(0);
    // Places are collected over the calls within one transaction. If a room goes from A to B and
    // later to C, all three are kept, so an element at A is still checked after the second move. A
    // new transaction starts afresh.
    if (std::exchange(m_lastTransaction, transaction) != transaction)
        m_placesOfRooms.clear();
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    for (const ElementId id : rooms) {
        // The former element gives the place that the room has left. For a deleted room, this is
        // the only one.
        if (const auto before = former.find(id); before != former.end())
            addPlaceOf(before->second, &m_placesOfRooms);
        addPlaceOf(doc->getElement(id), &m_placesOfRooms);
    }
    for (const Outline& place : m_placesOfRooms)
        DLLAccess_Tarnhold::getInstance()->findInstancesInRoomAt(doc, place, ids);
}

// Only checks the changed elements and the ones whose rows depend on them: a building has thousands of components, and
// most edits change few of them.
class ScheduleRowsStep : public RegenStep {
public:
    explicit ScheduleRowsStep(ElementId schedule) : RegenStep(kRowsAtom, schedule) {}
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* schedule = doc->getElementAs<DBViewSchedule>(getElementId());
        if (!schedule || !schedule->getSchema_().isFilled())
            return Err_Success;
        // The step is called in two ways: with `parents` to name the atoms that the rows depend
        // on, and without it to do the work. During a preview, the rows stay as they are.
        if (parents)
            addParents(schedule->getSchema_(), parents);
        else if (PreviewTempElementsTracking::isOn(*doc.getDocument()))
            setStepDidNothing(true);  // temporary elements for a preview
        else
            update(schedule);
        return Err_Success;
    }

private:
    // Changed values touch their own atoms, on components, types and families. The size of elements that are cut also
    // depends on the phase and option of the elements that cut them.
    void addParents(const ScheduleSchema& schema, Arr<Atom>* parents) const {
        for (const ARuntimeClass* listed : getListedClasses())
            for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
                if (isAreaOrVolume(schema))
                    parents->append(Atom(AtomType::Param, listed, phase.getInt()));
        parents->append(Atom(AtomType::Param, getElementId()));  // its phase, options and filters
        parents->append(Atom(AtomType::Finish, DesignOptionSet::s_GetARunTimeClass()));
        parents->append(Atom(AtomType::ElemName, Element::s_GetARunTimeClass()));  // such as the name of a level
        parents->append(Atom(AtomType::FamilyCategory, FamilyBase::s_GetARunTimeClass()));
        // Families have separate parameters with the same name as the column.
        parents->append(Atom(AtomType::Finish, ElementType::s_GetARunTimeClass()));
        for (const ARuntimeClass* listed : getListedClasses()) {
            parents->append(Atom(AtomType::Finish, listed));
            // Formula columns have no valid parameter id here. They need no atoms of their own, as
            // they read other columns of the same schema, which have theirs.
            for (int i = 0; i < schema.getFieldCount(); ++i)
                if (const ElementId paramId = schema.getField(i).getParameterId(); paramId.isValid())
                    parents->append(Atom(AtomType::Param, listed, paramId.getInt()));
        }
        // The same parameters once more, since read() turns to the type if the element lacks a
        // value.
        for (int i = 0; i < schema.getFieldCount(); ++i)
            if (const ElementId paramId = schema.getField(i).getParameterId(); paramId.isValid())
                for (const ARuntimeClass* source :
                     {ElementType::s_GetARunTimeClass(), FamilyBase::s_GetARunTimeClass()})
                    parents->append(Atom(AtomType::Param, source, paramId.getInt()));
    }
    void update(DBViewSchedule* schedule) {
        const ADocument* doc = schedule->getDocument();
        const bool isOfRooms = followsRooms(schedule->getSchema_()), isOfSizes = isAreaOrVolume(schedule->getSchema_()),
                   isOfNames = dependsOnNames(schedule->getSchema_(), doc);
        // Checking single rows needs complete rows to start from. The schedule's own parameters,
        // such as its phase or filters, can change which elements belong in it, so they also call
        // for fill().
        bool mayAllHaveChanged = !schedule->m_isFilled || !doc->getTransactions().isOpen() ||
                                 getRegeneratingAtoms().count(Atom(AtomType::Param, getElementId()));
        kvo::Set<ElementId> changed, shown, rooms;
        for (const Atom& atom : getRegeneratingAtoms()) {
            const Element* element = doc->getElement(atom.getElementId());
            const bool isName = atom.getType() == AtomType::ElemName;
            // Sources are elements whose values or names appear in the rows of others. They go
            // into `shown`, from which the dependent elements are found.
            const bool isSource = asKindOf<ElementType>(element) || asKindOf<FamilyBase>(element) ||
                                  (isName && (asKindOf<DatumPlane>(element) || asKindOf<DBView>(element)));
            // Renaming a type, family, level or view can't alter numeric columns, so the search
            // for dependent elements is saved.
            if (isSource && isName && !isOfNames)
                continue;
            changed.insert(atom.getElementId());
            if (isSource)
                shown.insert(atom.getElementId());
            else if (isName || asKindOf<DesignOptionSet>(element))
                mayAllHaveChanged = true;  // phases are named when they are created, which can affect all elements
            if (isOfRooms && asKindOf<RoomElem>(element))
                rooms.insert(atom.getElementId());
            // The other data of a Param atom is the parameter's id, as in addParents(). An element
            // that changes its phase may begin or cease to cut others, and this loop doesn't know
            // which.
            if (isOfSizes && atom.getType() == AtomType::Param &&
                isOneOf(ElementId(atom.getOtherData()), {PHASE_CREATED, PHASE_DEMOLISHED}))
                mayAllHaveChanged = true;
            if (const auto* insert = asKindOf<InsertableInst>(element))
                changed.insert(insert->getHostId2Cut());  // affected from the phase of the insert on
        }
        bool hasChanged = false;
        if (mayAllHaveChanged) {
            hasChanged = schedule->fill();
        } else {
            const kvo::Set<ElementId>& showing = getCachedDependentElements(shown, doc);
            changed.insert(showing.begin(), showing.end());
            schedule->addElementsInRooms(rooms, &changed);
            // updateRow() stands on the left so that it runs for every id; the other way round,
            // the first change would keep all further rows from being updated.
            for (const ElementId id : changed)
                hasChanged = schedule->updateRow(id) || hasChanged;
        }
        setStepDidNothing(!hasChanged);
    }
};

void DBViewSchedule::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(Atom(kRowsAtom, getId()));
    DBView::getAllAtoms(atoms);
}

void DBViewSchedule::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->append(new ScheduleRowsStep(getId()));
    DBView::getDetermRegenSteps(steps);
}

void DBViewSchedule::updateAllNoteblocksOnFamilyReloaded_(ADocument* doc, ElementId oldFamily, ElementId newFamily) {
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* schedule = static_cast<DBViewSchedule*>(it.getElement());
        if (schedule->m_schema.getNoteFamilyId() != oldFamily)
            continue;
        // A changed copy goes through setSchema(), which touches the atoms and has the rows filled
        // again.
        ScheduleSchema schema = schedule->m_schema;
        schema.setNoteFamilyId(newFamily);
        schedule->setSchema(schema);
    }
}

// ---- Deletion -------------------------------------------------------------------------------------------------------

void DBViewSchedule::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    DBView::addDeletionParents(args, parents, dependencies, referenced);
    // What updateForDeletion() looks for is reported here and below: the schema's references, the
    // listed elements, the rooms and the text types. A new kind of reference needs a place in both
    // methods.
    m_schema.addDeletionParents(parents, referenced);
    if (referenced)
        referenced->insert(m_listedIds.begin(), m_listedIds.end());
    // The rows hold only texts and not the rooms that they came from, so every room counts as
    // referenced.
    if (referenced && getDocument() && followsRooms(m_schema))
        for (ElemIter it(*getDocument(), RoomElem::s_GetARunTimeClass()); !it.isDone(); it.increment())
            referenced->insert(it.elementId());
    for (const ElementId id : {m_titleTextTypeId, m_headerTextTypeId, m_bodyTextTypeId})
        if (referenced && id.getInt() >= 0)
            referenced->insert(id);
}

void DBViewSchedule::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    DBView::updateForDeletion(args, isDeleted, doc);
    preTouch();
    // Runs backwards because removing an entry shifts the later ones: with ids 3, 7 and 9, taking
    // out index 1 leaves index 0, the next to be visited, in its place.
    for (int i = m_listedIds.size() - 1; i >= 0; --i)  // there is no notification for deleted elements
        if (isDeleted(m_listedIds[i])) {
            m_listedIds.removeAt(i);
            m_data.removeRow(i);
            markAtomTouched(AtomType::Finish);  // for sheets that display it
        }
    const auto isRoomGone = [&] {
        for (ElemIter it(*doc, RoomElem::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (isDeleted(it.elementId()))
                return true;
        return false;
    };
    // The schema stands on the left because its call must run in any case. Rooms are searched only
    // if it returns false and a column follows them. Deleted rows alone need no refill, as they
    // were taken out above.
    if (m_schema.updateForDeletion(doc, isDeleted) || (followsRooms(m_schema) && isRoomGone())) {
        m_isFilled = false;
        markAtomTouched(kRowsAtom);
    }
    for (ElementId* id : {&m_titleTextTypeId, &m_headerTextTypeId, &m_bodyTextTypeId})
        if (id->getInt() >= 0 && isDeleted(*id))
            *id = ElementId();
}
