// The parameters that show how structural members are attached, and change it.
#define A_SOURCE "Elem\\FamInstStructAttachment"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "FramingEnds/UnjoinStructElement.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/ElemsCoexist.h"

namespace {

// For columns, beams and other members, each with both ends.
enum Kind { Column, Beam, Other };
using Params = ElementId[3][2];

// Rows follow the order of Kind and columns are the ends, 0 then 1, so choose() can index with
// [kind][end]. A new kind needs a row at the same position in all four tables.
constexpr Params kTypes = {{STRUCTURAL_ATTACHMENT_BASE_TYPE, STRUCTURAL_ATTACHMENT_TOP_TYPE},
                           {STRUCTURAL_BEAM_START_ATTACHMENT_TYPE, STRUCTURAL_BEAM_END_ATTACHMENT_TYPE},
                           {STRUCTURAL_ATTACHMENT_START_TYPE, STRUCTURAL_ATTACHMENT_END_TYPE}};
constexpr Params kDistances = {{STRUCTURAL_ATTACHMENT_BASE_DISTANCE, STRUCTURAL_ATTACHMENT_TOP_DISTANCE},
                               {STRUCTURAL_BEAM_START_ATTACHMENT_DISTANCE, STRUCTURAL_BEAM_END_ATTACHMENT_DISTANCE},
                               {STRUCTURAL_ATTACHMENT_START_VALUE_DISTANCE, STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE}};
// Beams share their ratio parameters with the other members, so a ratio id alone can't tell these
// two kinds apart.
constexpr Params kRatios = {{STRUCTURAL_ATTACHMENT_BASE_RATIO, STRUCTURAL_ATTACHMENT_TOP_RATIO},
                            {STRUCTURAL_ATTACHMENT_START_VALUE_RATIO, STRUCTURAL_ATTACHMENT_END_VALUE_RATIO},
                            {STRUCTURAL_ATTACHMENT_START_VALUE_RATIO, STRUCTURAL_ATTACHMENT_END_VALUE_RATIO}};
constexpr Params kEnds = {
    {STRUCTURAL_ATTACHMENT_BASE_REFERENCEDEND, STRUCTURAL_ATTACHMENT_TOP_REFERENCEDEND},
    {STRUCTURAL_BEAM_START_ATTACHMENT_REFCOLUMN_END, STRUCTURAL_BEAM_END_ATTACHMENT_REFCOLUMN_END},
    {STRUCTURAL_ATTACHMENT_START_REFELEMENT_END, STRUCTURAL_ATTACHMENT_END_REFELEMENT_END}};

// Levels and elevations depend on the end only, so one pair of ids serves every kind of member.
constexpr ElementId kLevels[2] = {STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE,
                                  STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE};
constexpr ElementId kElevations[2] = {STRUCTURAL_ATTACHMENT_START_VALUE_ELEVATION,
                                      STRUCTURAL_ATTACHMENT_END_VALUE_ELEVATION};

// The end and value that a parameter refers to.
struct ParamOfEnd {
    enum Value { Nothing, Type, Distance, Ratio, ReferencedEnd, LevelReference, Elevation } value = Nothing;
    int end = 0;
    // The table row in which the parameter was found, which isn't looked up from an actual
    // instance.
    Kind kind = Other;
};

// The reverse of choose(): finds the id in the tables and gives its value, end and kind. For
// STRUCTURAL_ATTACHMENT_TOP_RATIO nothing matches at end 0; at end 1 the Column row of kRatios
// does, which gives {Ratio, 1, Column}. An unrelated id gives Nothing together with end 0, so the
// value must be checked before the end means anything.
ParamOfEnd getParamOfEnd(ElementId param) {
    const struct {
        const Params& params;
        ParamOfEnd::Value value;
    } tables[] = {{kTypes, ParamOfEnd::Type},
                  {kDistances, ParamOfEnd::Distance},
                  {kRatios, ParamOfEnd::Ratio},
                  {kEnds, ParamOfEnd::ReferencedEnd}};
    for (int end = 0; end < 2; ++end) {
        // The first match wins. Other is tried before Beam, so the ratio ids that both rows
        // contain are reported as Other.
        for (const auto& table : tables)
            for (const Kind kind : {Column, Other, Beam})
                if (table.params[kind][end] == param)
                    return {table.value, end, kind};
        if (kLevels[end] == param)
            return {ParamOfEnd::LevelReference, end, Other};
        if (kElevations[end] == param)
            return {ParamOfEnd::Elevation, end, Other};
    }
    return {};
}

// Picks the id for the instance's own kind; being a curve-driven column is tested before the
// structural type. A null instance asserts and yields a default ElementId. Any end except 0 counts
// as end 1.
ElementId choose(const Params& params, const FamilyInstance* instance, int end) {
    if (!A_ASSERT(instance))
        return ElementId();
    const Kind kind = instance->isCurveDrivenColumn()                     ? Column
                      : instance->getStructType() == StructuralType::Beam ? Beam
                                                                          : Other;
    return params[kind][end != 0];
}

}  // namespace

ElementId FamInstStructuralAttachment::getAttachmentTypeParam(const FamilyInstance* instance, int end) {
    return choose(kTypes, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentDistanceParam(const FamilyInstance* instance, int end) {
    return choose(kDistances, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentRatioParam(const FamilyInstance* instance, int end) {
    return choose(kRatios, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentEndParam(const FamilyInstance* instance, int end) {
    return choose(kEnds, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentLevelParam(const FamilyInstance*, int end) {
    return kLevels[end != 0];
}

// Appends five ids for the end whether or not they apply to the member at present;
// listAttachmentParams makes that choice. Elevations aren't among them.
void FamInstStructuralAttachment::getAttachmentParamsMappedToAtomStructuralAttachment(const FamilyInstance* instance,
                                                                                      int end, Arr<ElementId>& params) {
    // The getters can share one list because their signatures are the same, which is why
    // getAttachmentLevelParam takes an instance that it doesn't use.
    for (auto getParam : {&getAttachmentTypeParam, &getAttachmentDistanceParam, &getAttachmentRatioParam,
                          &getAttachmentEndParam, &getAttachmentLevelParam})
        params.append(getParam(instance, end));
}

// Appends four atoms: the attachment of ends 0 and 1, then the attachment type of ends 0 and 1.
void FamInstStructuralAttachment::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    for (const int type : {AtomType::StructEndAttachment, AtomType::StructEndAttachmentType})
        for (int end = 0; end < 2; ++end)
            atoms->append(Atom(type, element->getId(), end));
}

// ---- Applicable parameters -----------------------------------------------------------------------------------------

namespace {

// Attachment stands for the type and, where it applies, the measure and referenced end; Level
// stands for the level reference and elevation.
enum class Shown { Nothing, Attachment, Level };

// Chooses the group of parameters for one end. Columns and beams show attachment parameters or
// nothing; the other members always show something, because they fall back to the level.
Shown getShown(const FamilyInstance& instance, const StructCurveDriverBase& driver, int end) {
    if (instance.isCurveDrivenColumn())
        return FamInstStructuralAttachment::isEndAttached(&instance, end) ? Shown::Attachment : Shown::Nothing;
    // Filled by isAttachedToColumn and read only after isOnColumn has been tested, so the order of
    // the conditions for beams matters.
    ElementId column;
    const bool isOnColumn = driver.isAttachedToColumn(&instance, end, &column);
    // The height above a level is shown for an end on a column or wall, and also for a free end.
    // Only an end attached to something else, such as a beam, shows attachment parameters.
    if (instance.getStructType() != StructuralType::Beam)
        return !isOnColumn && !driver.isAttachedToWall(&instance, end, nullptr) &&
                       FamInstStructuralAttachment::isEndAttached(&instance, end)
                   ? Shown::Attachment
                   : Shown::Level;
    const FamInstCurveDriver* beam = instance.getFamInstCurveDriver();
    // A beam and a column that no longer exist at the same time may stay attached until the beam is joined again.
    return isOnColumn && mayRelyOn(&instance, instance.getDocument()->getElement(column)) &&
                   !instance.isJoistSystemBeam() && beam && !beam->isCurvedBeam(&instance) &&
                   !beam->isPrimaryBeamInColumnJoin(&instance, end)
               ? Shown::Attachment
               : Shown::Nothing;
}

}  // namespace

// Appends to `params` without clearing it. Elements that aren't family instances, and truss
// members, add nothing. A brace with end 0 on a beam by ratio and end 1 free adds five ids: type,
// ratio and referenced end for end 0, then level and elevation for end 1.
void FamInstStructuralAttachment::listAttachmentParams(const Element* element, Arr<ElementId>* params) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    if (!instance || instance->isTrussMember())
        return;
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    if (!A_ASSERT(driver))
        return;
    for (int end = 0; end < 2; ++end) {
        const Shown shown = getShown(*instance, *driver, end);
        if (shown == Shown::Level) {
            params->append(kLevels[end]);
            params->append(kElevations[end]);
        }
        if (shown != Shown::Attachment)
            continue;
        params->append(getAttachmentTypeParam(instance, end));
        const AttachmentType::Enum type = driver->attachmentDataPtr()->getAttachmentType(end);
        // Beams are never listed by ratio: a beam whose type is Ratio shows the type alone.
        const bool isByRatio = type == AttachmentType::Ratio && instance->getStructType() != StructuralType::Beam;
        // For beams getShown has looked for a column but not called isEndAttached, so it's tested
        // here before a measure is offered. Types other than distance and ratio have no measure to
        // show.
        if (!isEndAttached(instance, end) || (type != AttachmentType::Distance && !isByRatio))
            continue;
        params->append(isByRatio ? getAttachmentRatioParam(instance, end) : getAttachmentDistanceParam(instance, end));
        params->append(getAttachmentEndParam(instance, end));
    }
}

// ---- Reading and writing -------------------------------------------------------------------------------------------

Err FamInstStructuralAttachment::getParameterValueAtoms_(ElementId param, Arr<Atom>* atoms) const {
    const ParamOfEnd shown = getParamOfEnd(param);
    // Only distances are tied to the atom of their own parameter on the owner; other ids,
    // elevations included, are left to the base class.
    if (shown.value != ParamOfEnd::Distance || !A_ASSERT(getElement_()))
        return CellInterface::getParameterValueAtoms_(param, atoms);
    atoms->append(Atom(AtomType::Param, ownerId(), param.getInt()));
    return Err_Success;
}

Owner<ParameterValue> FamInstStructuralAttachment::getParameterValue_(ElementId param) const {
    const ParamOfEnd shown = getParamOfEnd(param);
    const int end = shown.end;
    const auto give = [](ParameterValue* value) { return Owner<ParameterValue>(value); };
    const auto* instance = asKindOf<const FamilyInstance>(getElement_());
    switch (shown.value) {
        case ParamOfEnd::Type:
            return give(new IntegerParameterValue(m_attachmentType[end]));
        case ParamOfEnd::ReferencedEnd:
            return give(new IntegerParameterValue(m_endOfReferencedElement[end]));
        // Distance and elevation are two views of one stored number. For an end placed by level it
        // is the height above that level.
        case ParamOfEnd::Distance:
        case ParamOfEnd::Elevation:
            return give(new DoubleParameterValue(m_attachmentDistance[end]));
        case ParamOfEnd::Ratio:
            return give(new DoubleParameterValue(m_attachmentRatio[end]));
        // Unlike the other values, the level is worked out from the instance, so without one the
        // result is Err_NotFound, as for an unknown parameter.
        case ParamOfEnd::LevelReference:
            if (instance)
                return give(new ElementIdParameterValue(getLevelReference(instance, end)));
            break;
        case ParamOfEnd::Nothing:
            break;
    }
    return give(new SpecialParameterValue(Err_NotFound));
}

// Refuses a distance with which the end would leave its beam.
static void refuseBeyondBeam(const FamilyInstance* instance, int end, double distance) {
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    ElementId beam;
    // Owns the curve that `line` points to, so it has to live until the length has been compared.
    Owner<GCurve> copy;
    const GCurve* line = driver->isAttachedToBeam(instance, end, &beam)
                             ? driver->getReferencedElementsCurve(instance, end, copy, nullptr)
                             : nullptr;
    // The tolerance lets the end sit exactly at the beam's end: on a beam 20 long, 20 passes and
    // 21 posts the error. Without a beam or its curve there is no limit. Nothing is returned, so
    // the caller goes on to set the distance.
    if (line && distance > line->exactLengthSlowlyComputed() + kVecTolerance)
        postCannotKeepJoinedError(instance->getDocument(), instance->getId(), end, {instance->getId(), beam});
}

Err FamInstStructuralAttachment::setParameterValue_(ElementId param, const ParameterValue* value) {
    auto* instance = asKindOf<FamilyInstance>(getElement_());
    const StructCurveDriverBase* driver = instance ? instance->getStructCurveDriverBase() : nullptr;
    // The setters below work through the instance, so this record must be the one that its driver
    // holds.
    if (!A_ASSERT(driver && driver->attachmentDataPtr() == this))
        return Err_NotFound;
    const ParamOfEnd shown = getParamOfEnd(param);
    const int end = shown.end;
    switch (shown.value) {
        case ParamOfEnd::Type:
            return setAttachmentType(instance, end, static_cast<AttachmentType::Enum>(value->asInteger()));
        case ParamOfEnd::ReferencedEnd:
            return setEndOfReferencedElement(instance, end, value->asInteger(), true, true);
        case ParamOfEnd::Distance:
            refuseBeyondBeam(instance, end, value->asDouble());
            return setAttachmentDistance(instance, end, value->asDouble(), true);
        // Goes to the same setter as a distance, but without the check against a beam's length.
        case ParamOfEnd::Elevation:
            return setAttachmentDistance(instance, end, value->asDouble(), true);
        case ParamOfEnd::Ratio:
            return setAttachmentRatio(instance, end, value->asDouble());
        case ParamOfEnd::LevelReference: {
            // The end stays in place.
            const ADocument* doc = instance->getDocument();
            const auto* old = doc->getElementAs<Level>(m_levelReferenceId[end]);
            XYZ ends[2];
            // The stored distance is relative to the level, so it's converted before the reference
            // changes. From a level at 10 with distance 3 to one at 14 it becomes 10 + 3 - 14 =
            // -1, and the end stays at 13. With no old level, a free end takes its actual height:
            // z = 12 above a level at 10 gives 2. In other cases the distance is kept and only the
            // reference changes.
            if (const auto* level = doc->getElementAs<Level>(value->asElementId()); old && level)
                setAttachmentDistance(instance, end,
                                      old->getElevation() + m_attachmentDistance[end] - level->getElevation(), true);
            else if (level && !isEndAttached(instance, end) && !instance->getEnds(&ends[0], &ends[1]))
                setAttachmentDistance(instance, end, ends[end].z - level->getElevation(), true);
            return setLevelReference(instance, end, value->asElementId(), true);
        }
        case ParamOfEnd::Nothing:
            break;
    }
    return Err_NotFound;
}

// Answers from the parameter's kind and the end's current attachment type. Maybe means that the
// parameter isn't one of this record's, or that there is no instance to judge by.
TrueFalseMaybe FamInstStructuralAttachment::isParameterModifiable_(ElementId param) const {
    const auto* instance = asKindOf<const FamilyInstance>(getElement_());
    const ParamOfEnd shown = getParamOfEnd(param);
    if (!instance || shown.value == ParamOfEnd::Nothing)
        return TrueFalseMaybe::Maybe;
    const auto is = [](bool answer) { return answer ? TrueFalseMaybe::True : TrueFalseMaybe::False; };
    bool isFixed = false;
    // Nothing at a fixed truss member can be edited. The test goes by the parameter's row, so it
    // also covers levels, elevations and the shared ratios, which count as Other.
    if (shown.kind != Column && instance->isTrussMember(&isFixed) && isFixed)
        return TrueFalseMaybe::False;
    const AttachmentType::Enum type = m_attachmentType[shown.end];
    if (shown.value == ParamOfEnd::Type)
        return is(isEndAttached(instance, shown.end));
    // A measure can be edited only while it is the one in use. The referenced end follows the
    // distance for beams only; for columns and other members it goes on to the base class, as do
    // levels and elevations.
    if (shown.value == ParamOfEnd::Distance || (shown.value == ParamOfEnd::ReferencedEnd && shown.kind == Beam))
        return is(type == AttachmentType::Distance);
    if (shown.value == ParamOfEnd::Ratio)
        return is(type == AttachmentType::Ratio);
    return CellInterface::isParameterModifiable_(param);
}

// ---- Columns -------------------------------------------------------------------------------------------------------

namespace {

// `end` is written in every case and is Top for unrelated parameters, so it counts only if the
// result is true.
bool isAlignment(ElementId param, FamInstBaseOrTop::Enum* end) {
    *end = param == SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE ? FamInstBaseOrTop::Base : FamInstBaseOrTop::Top;
    return param == SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE || param == SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP;
}

}  // namespace

Owner<ParameterValue> ColumnStructuralAttachment::getParameterValue_(ElementId param) const {
    FamInstBaseOrTop::Enum end;
    // Alignments have to be caught first, because the base class knows only the ids in its tables
    // and would answer Err_NotFound.
    if (isAlignment(param, &end))
        return Owner<ParameterValue>(new IntegerParameterValue(getEndGeometryAlignment(end)));
    return FamInstStructuralAttachment::getParameterValue_(param);
}

Err ColumnStructuralAttachment::setParameterValue_(ElementId param, const ParameterValue* value) {
    FamInstBaseOrTop::Enum end;
    if (!isAlignment(param, &end))
        return FamInstStructuralAttachment::setParameterValue_(param, value);
    const int alignment = value->asInteger();
    // Both bounds are valid values. Anything outside is turned down before the cast, with the
    // column unchanged.
    if (alignment < SCEndGeometryAlignment::Top || alignment > SCEndGeometryAlignment::LocationLine)
        return Err_InvalidInput;
    setEndGeometryAlignment(asKindOf<FamilyInstance>(getElement_()), end,
                            static_cast<SCEndGeometryAlignment::Enum>(alignment));
    return Err_Success;
}
