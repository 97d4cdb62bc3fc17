// Keeps the justification, offsets, extensions and join gaps for the two ends of a framing member
// and presents them as parameters of its element. One table ties each parameter to a kind of value
// and an end, and reading, writing and listing rely on it. A parameter edit goes through the
// public setters, which pass a changed value to one routine that announces the change, stores it
// and marks the parameter's atom. The uniform or independent option decides which set of
// justification parameters users see, and which one is marked when a value of end 0 changes.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningCell"
#include "Positioning/GeomPositioningCell.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Validation.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/GeomPos.h"

#include <algorithm>
#include <iterator>

A_CLASS_DEF(GeomPositioningCell, Cell, A_CREATE)
A_FIELDS(GeomPositioningCell, 3, A_F(m_locationLineOffsetData), A_F(m_cutbacks), A_F(m_extensions), A_F(m_yOffsets),
         A_F(m_zOffsets), A_F(m_yJustification), A_F(m_yzJustification), A_F(m_zJustification))

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningCell.gen", signature }

namespace {

// Must run before an index is used, as the per-end arrays hold exactly two elements.
void checkEnd(const EntryPoint& ep, int line, int end) {
    ep.check<ArgumentException>(line, end == 0 || end == 1, "idx", "idx must be 0 or 1");
}

enum class Value { Extension, Cutback, Option, YJust, YOffset, ZJust, ZOffset };
// Uniform rows are hidden while the option is Independent, and Independent rows are hidden
// otherwise. Always rows are never hidden by the option.
enum class Shown { Always, Uniform, Independent };
// Two rows may lead to the same stored value: Y_OFFSET_VALUE and START_Y_OFFSET_VALUE both stand
// for element 0 of m_yOffsets. A search by value and end therefore also has to look at shown,
// while a search by parameter finds one row.
struct Row {
    ElementId param;
    Value value;
    // Index into the two-element arrays. The Option row has 0 here although its value belongs to
    // no end.
    int end;
    Shown shown;
};
// In the order displayed to users.
constexpr Row kRows[] = {
    {START_EXTENSION, Value::Extension, 0, Shown::Always},
    {END_EXTENSION, Value::Extension, 1, Shown::Always},
    {START_JOIN_CUTBACK, Value::Cutback, 0, Shown::Always},
    {END_JOIN_CUTBACK, Value::Cutback, 1, Shown::Always},
    {YZ_JUSTIFICATION, Value::Option, 0, Shown::Always},
    {Y_JUSTIFICATION, Value::YJust, 0, Shown::Uniform},
    {Y_OFFSET_VALUE, Value::YOffset, 0, Shown::Uniform},
    {Z_JUSTIFICATION, Value::ZJust, 0, Shown::Uniform},
    {Z_OFFSET_VALUE, Value::ZOffset, 0, Shown::Uniform},
    {START_Y_JUSTIFICATION, Value::YJust, 0, Shown::Independent},
    {START_Y_OFFSET_VALUE, Value::YOffset, 0, Shown::Independent},
    {START_Z_JUSTIFICATION, Value::ZJust, 0, Shown::Independent},
    {START_Z_OFFSET_VALUE, Value::ZOffset, 0, Shown::Independent},
    {END_Y_JUSTIFICATION, Value::YJust, 1, Shown::Independent},
    {END_Y_OFFSET_VALUE, Value::YOffset, 1, Shown::Independent},
    {END_Z_JUSTIFICATION, Value::ZJust, 1, Shown::Independent},
    {END_Z_OFFSET_VALUE, Value::ZOffset, 1, Shown::Independent},
};

// Users see either the common values for both ends or the separate ones.
Shown getHidden(bool isIndependent) { return isIndependent ? Shown::Uniform : Shown::Independent; }

// The parameter that shows a value. Values of end 1 always use the same one.
ElementId findParam(Value value, int end, bool isIndependent) {
    // For YOffset at end 0 in independent mode, Y_OFFSET_VALUE is hidden and skipped, so
    // START_Y_OFFSET_VALUE is found. The result is dereferenced without a test, so the table needs
    // a row for every value and end that the setters pass.
    return std::find_if(std::begin(kRows), std::end(kRows),
                        [&](const Row& row) {
                            // The justification rows of end 1 are all Independent. Without the
                            // exception for end 1, a search in uniform mode would reject them and
                            // run off the table.
                            return row.value == value && row.end == end &&
                                   (end == 1 || row.shown != getHidden(isIndependent));
                        })
        ->param;
}

// Null means that the parameter isn't in the table; the parameter methods then leave it to Cell.
const Row* findRow(ElementId param) {
    const Row* row = std::find_if(std::begin(kRows), std::end(kRows), [&](const Row& r) { return r.param == param; });
    return row == std::end(kRows) ? nullptr : row;
}

// Appends in table order and only on an exact match, so callers add the Always rows themselves.
void listShown(Shown shown, Arr<ElementId>* ids) {
    for (const Row& row : kRows)
        if (row.shown == shown)
            ids->push_back(row.param);
}

// Returns null, after a warning, if the owning element isn't a family instance, so callers have to
// test the result.
const FamilyInstance* findMember(const CellInterface& cell) {
    const auto* member = asKindOf<const FamilyInstance>(cell.getElement_());
    if (!member)
        A_WARN("No family instance!");
    return member;
}

const FamInstCurveDriver* findDriver(const FamilyInstance& member) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    if (!driver)
        A_WARN("No curve driver!");
    return driver;
}

// Doubles are compared with a tolerance, so a change within it counts as no change: store then
// keeps the old number and touches nothing.
bool isSame(double a, double b) { return almostEqual(a, b); }
template <class E>
bool isSame(E a, E b) {
    return a == b;
}

// Lets A_VALUE make the same call for both kinds of value. Doubles pass here; lengths that arrive
// as parameters are tested in setParameterValue_.
void checkValue(const EntryPoint&, int, double) {}
template <class E>
void checkValue(const EntryPoint& ep, int line, E value) {
    ep.named(line, value, "justification");
}

}  // namespace

GeomPositioningCell::GeomPositioningCell() { m_locationLineOffsetData.setOwnerCell(this); }

// The delegated constructor and the member initializers run first, so the loop only overrides what
// differs. A wooden beam gets cutbacks of 0.0 and keeps Origin and Top; a brace that isn't wood
// keeps kSteelGap and gets Origin for z; a type that is neither beam nor brace gets cutbacks of
// 0.0 and Left for y.
GeomPositioningCell::GeomPositioningCell(StructuralType::Enum structuralType, StructuralMaterialType::Enum materialType)
    : GeomPositioningCell() {
    A_ENTRY(
        "__cdecl GeomPositioningCell::GeomPositioningCell(enum StructuralType::Enum,"
        "enum StructuralMaterialType::Enum)");
    ep.named(__LINE__, structuralType, "structuralType");
    ep.named(__LINE__, materialType, "materialType");
    const bool isFraming = structuralType == StructuralType::Beam || structuralType == StructuralType::Brace;
    if (!isFraming)
        A_WARN("Unexpected structural type.");
    for (int end = 0; end < 2; ++end) {
        if (!isFraming || materialType == StructuralMaterialType::Wood)
            m_cutbacks[end] = 0.0;
        if (!isFraming)
            m_yJustification[end] = YJustification::Left;
        if (structuralType == StructuralType::Brace)
            m_zJustification[end] = ZJustification::Origin;
    }
}

// ---- Values

template <class T>
void GeomPositioningCell::store(T& stored, const T& value, ElementId param) {
    // Leaving early keeps an unchanged value from touching the element and whatever depends on it.
    if (isSame(stored, value))
        return;
    // Comes before the assignment, so the element is told of the change while the old value is
    // still stored.
    preTouchElement();
    stored = value;
    // The cell may have no element yet; the value is stored all the same and there is no atom to
    // mark.
    if (const Element* element = getElement_())
        element->markAtomTouched(AtomType::Param, param);
}

// Each use defines one getter and one setter over a two-element array. In the setter, checkEnd has
// to come before the last line, because both the array access and findParam rely on a valid end.
#define A_VALUE(T, text, Name, member, kind)                                     \
    T GeomPositioningCell::get##Name(int idx) const {                            \
        A_ENTRY(text " __cdecl GeomPositioningCell::get" #Name "(int) const");   \
        checkEnd(ep, __LINE__, idx);                                             \
        return member[idx];                                                      \
    }                                                                            \
    void GeomPositioningCell::set##Name(int idx, T value) {                      \
        A_ENTRY("void __cdecl GeomPositioningCell::set" #Name "(int," text ")"); \
        checkValue(ep, __LINE__, value);                                         \
        checkEnd(ep, __LINE__, idx);                                             \
        store(member[idx], value, findParam(kind, idx, isIndependent()));        \
    }
A_VALUE(double, "double", Cutback, m_cutbacks, Value::Cutback)
A_VALUE(double, "double", Extension, m_extensions, Value::Extension)
A_VALUE(double, "double", YOffset, m_yOffsets, Value::YOffset)
A_VALUE(double, "double", ZOffset, m_zOffsets, Value::ZOffset)
A_VALUE(YJustification::Enum, "enum YJustification::Enum", YJustification, m_yJustification, Value::YJust)
A_VALUE(ZJustification::Enum, "enum ZJustification::Enum", ZJustification, m_zJustification, Value::ZJust)

void GeomPositioningCell::initParameters(const double extensions[], const double cutbacks[],
                                         YZJustificationOption::Enum yzJustification,
                                         const YJustification::Enum yJustification[], const double yOffsets[],
                                         const ZJustification::Enum zJustification[], const double zOffsets[]) {
    A_ENTRY(
        "void __cdecl GeomPositioningCell::initParameters(double [],double [],enum YZJustificationOption::Enum,"
        "enum YJustification::Enum [],double [],enum ZJustification::Enum [],double [])");
    // All checks precede the first copy, so a check that throws leaves the cell as it was. Each
    // array must hold at least two elements, which can't be checked here.
    ep.notNull(__LINE__, extensions, "extensions");
    ep.notNull(__LINE__, cutbacks, "cutbacks");
    ep.notNull(__LINE__, yJustification, "yJustification");
    ep.notNull(__LINE__, yOffsets, "yOffsets");
    ep.notNull(__LINE__, zJustification, "zJustification");
    ep.notNull(__LINE__, zOffsets, "zOffsets");
    ep.named(__LINE__, yzJustification, "yzJustification");
    std::copy_n(extensions, 2, m_extensions);
    std::copy_n(cutbacks, 2, m_cutbacks);
    m_yzJustification = yzJustification;
    std::copy_n(yJustification, 2, m_yJustification);
    std::copy_n(yOffsets, 2, m_yOffsets);
    std::copy_n(zJustification, 2, m_zJustification);
    std::copy_n(zOffsets, 2, m_zOffsets);
}

void GeomPositioningCell::setYZJustification(YZJustificationOption::Enum justification) {
    A_ENTRY("void __cdecl GeomPositioningCell::setYZJustification(enum YZJustificationOption::Enum)");
    ep.named(__LINE__, justification, "justification");
    // The early return in store wouldn't be enough, since the copying below would still run. With
    // y offsets of 1.0 and 2.0, setting Independent again would turn them into 1.0 and 1.0.
    if (m_yzJustification == justification)
        return;
    store(m_yzJustification, justification, YZ_JUSTIFICATION);
    // Reads the option just stored. On a change to Uniform, the values of end 1 stay in place but
    // hidden, and the next change to Independent overwrites them with those of end 0.
    if (!isIndependent())
        return;
    // Plain assignments suffice for announcing the change, because store has already called
    // preTouchElement.
    m_yOffsets[1] = m_yOffsets[0];
    m_zOffsets[1] = m_zOffsets[0];
    m_yJustification[1] = m_yJustification[0];
    m_zJustification[1] = m_zJustification[0];
}

// Stores nothing itself. The atom is identified by the end, not by a parameter as in store.
void GeomPositioningCell::preTouchElementAndTouchOffsetAtom(int idx) {
    A_ENTRY("void __cdecl GeomPositioningCell::preTouchElementAndTouchOffsetAtom(int)");
    checkEnd(ep, __LINE__, idx);
    preTouchElement();
    if (const Element* element = getElement_())
        element->markAtomTouched(AtomType::LocationLineOffset, idx);
}

// ---- Elements that the location line refers to

// The member isn't deleted with them.
void GeomPositioningCell::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*,
                                             DependencySets*, kvo::Set<ElementId>* referenced) const {
    // Only the referenced set is passed on; the set of parents stays as it is.
    m_locationLineOffsetData.addDeletionParents(referenced);
}

bool GeomPositioningCell::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                            const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    m_locationLineOffsetData.updateForDeletion(element, isDeleted);
    return false;
}

// ---- Parameters

void GeomPositioningCell::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    const auto add = [&](ElementId param) {
        atoms->push_back(Atom(AtomType::Param, element->getId(), param.getInt()));
    };
    const bool hasCutbacks = GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(element);
    if (hasCutbacks) {
        add(START_EXTENSION);
        add(END_EXTENSION);
    }
    // Takes the rows of both modes, whatever the current option, so the list of atoms stays the
    // same when the option changes.
    if (GeomPos::isGeomJustificationEnabled())
        for (const Row& row : kRows)
            if (row.shown != Shown::Always)
                add(row.param);
    // Both ends are listed without asking the curve driver, unlike in listParams_.
    if (hasCutbacks) {
        add(START_JOIN_CUTBACK);
        add(END_JOIN_CUTBACK);
    }
}

void GeomPositioningCell::listParams_(Arr<ElementId>* ids) const {
    const FamilyInstance* member = findMember(*this);
    if (!member)
        return;
    if (GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(member)) {
        ids->push_back(START_EXTENSION);
        ids->push_back(END_EXTENSION);
        // A missing driver costs only the cutbacks, as the extensions are already listed. With a
        // gap at end 1 alone, a member that isn't a dummy lists END_JOIN_CUTBACK but not
        // START_JOIN_CUTBACK.
        if (const FamInstCurveDriver* driver = findDriver(*member))
            for (int end = 0; end < 2; ++end)
                if (driver->getAddCutback(end) || member->isDummy())
                    ids->push_back(end == 0 ? START_JOIN_CUTBACK : END_JOIN_CUTBACK);
    }
    if (GeomPosUtil::isGeomJustificationEnabledForStructType(member)) {
        // Added by hand because its row is Always, which the call below doesn't match.
        ids->push_back(YZ_JUSTIFICATION);
        listShown(isIndependent() ? Shown::Independent : Shown::Uniform, ids);
    }
    Cell::listParams_(ids);
}

// Hidden values are copied, too.
void GeomPositioningCell::listAdditionalParamsToCopy_(Arr<ElementId>* ids) const {
    const FamilyInstance* member = findMember(*this);
    if (!member || !GeomPosUtil::isGeomJustificationEnabledForStructType(member))
        return;
    // The complement of what listParams_ shows: in uniform mode these are the eight START and END
    // parameters, in independent mode the four common ones.
    listShown(getHidden(isIndependent()), ids);
    if (GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(member)) {
        // Both are added whatever the driver says, since listParams_ leaves out an end without a
        // gap.
        ids->push_back(START_JOIN_CUTBACK);
        ids->push_back(END_JOIN_CUTBACK);
    }
}

// Hidden parameters can be read as well. In either mode, Y_OFFSET_VALUE and START_Y_OFFSET_VALUE
// return the same number.
Owner<ParameterValue> GeomPositioningCell::getParameterValue_(ElementId paramId) const {
    const Row* row = findRow(paramId);
    if (!row)
        return Cell::getParameterValue_(paramId);
    const auto length = [](double value) { return Owner<ParameterValue>(new DoubleParameterValue(value)); };
    const auto number = [](int value) { return Owner<ParameterValue>(new IntegerParameterValue(value)); };
    switch (row->value) {
        case Value::Extension:
            return length(m_extensions[row->end]);
        case Value::Cutback:
            return length(m_cutbacks[row->end]);
        case Value::YOffset:
            return length(m_yOffsets[row->end]);
        case Value::ZOffset:
            return length(m_zOffsets[row->end]);
        case Value::YJust:
            return number(m_yJustification[row->end]);
        case Value::ZJust:
            return number(m_zJustification[row->end]);
        case Value::Option:
            break;
    }
    return number(m_yzJustification);
}

Err GeomPositioningCell::setParameterValue_(ElementId paramId, const ParameterValue* value) {
    const Row* row = findRow(paramId);
    if (!row)
        return Cell::setParameterValue_(paramId, value);
    // The null test has to come first, as the rest uses the value. Only doubles are tested here;
    // integers are left to the setters.
    if (!value || (value->isDouble() && !DoubleValidation::isLength_(value->asDouble())))
        return Err_InvalidInput;
    switch (row->value) {
        case Value::Extension:
            // Going through the setters adds their checks, the comparison with the old value and
            // the touching. END_EXTENSION, for example, becomes setExtension(1, ...).
            setExtension(row->end, value->asDouble());
            break;
        case Value::Cutback:
            setCutback(row->end, value->asDouble());
            break;
        case Value::YOffset:
            setYOffset(row->end, value->asDouble());
            break;
        case Value::ZOffset:
            setZOffset(row->end, value->asDouble());
            break;
        case Value::YJust:
            // The cast accepts any integer, so it is the setter's check that rejects a number
            // outside the enumeration.
            setYJustification(row->end, static_cast<YJustification::Enum>(value->asInteger()));
            break;
        case Value::ZJust:
            setZJustification(row->end, static_cast<ZJustification::Enum>(value->asInteger()));
            break;
        case Value::Option:
            setYZJustification(static_cast<YZJustificationOption::Enum>(value->asInteger()));
            break;
    }
    // Also returned if the value was the same and nothing was touched.
    return Err_Success;
}

TrueFalseMaybe GeomPositioningCell::isParameterModifiable_(ElementId paramId) const {
    const Row* row = findRow(paramId);
    if (!row)
        return Cell::isParameterModifiable_(paramId);
    if (row->value == Value::Extension) {  // an end with a gap to a neighbour can't be extended
        const FamilyInstance* member = findMember(*this);
        const FamInstCurveDriver* driver = member ? findDriver(*member) : nullptr;
        // Without a member or driver the gap is unknown and the answer is False. A dummy may be
        // extended even at an end with a gap.
        return driver && (!driver->getAddCutback(row->end) || member->isDummy()) ? TrueFalseMaybe::True
                                                                                 : TrueFalseMaybe::False;
    }
    // In independent mode this refuses Y_OFFSET_VALUE, while END_Y_OFFSET_VALUE goes on to Cell.
    // Always rows never match, so cutbacks and the option itself are also decided by Cell.
    if (row->shown == getHidden(isIndependent()))
        return TrueFalseMaybe::False;
    return Cell::isParameterModifiable_(paramId);
}
