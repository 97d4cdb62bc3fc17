// In older documents, offsets of beams and braces are stored in their curve driver, and extensions are computed by
// formulas of their family. Converts both to positioning cells, without moving anything.
#include "Annora/DBViewSchedule.h"
#include "Annora/TagNote.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/DD.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/GeomPos.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/LabelParams.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// Null for members without an offset, and for all members if positioning is disabled.
const FamInstCurveDriver* findDriver(const FamilyInstance& instance) {
    const bool isFraming =
        instance.getStructType() == StructuralType::Beam || instance.getStructType() == StructuralType::Brace;
    return isFraming && GeomPos::isGeomJustificationEnabled() ? instance.getFamInstCurveDriver() : nullptr;
}

// The values of a positioning cell.
struct Position {
    // Each array is indexed by the end, 0 or 1. The struct is a copy: changes reach the cell only
    // through `store`.
    double extensions[2], cutbacks[2], yOffsets[2], zOffsets[2];
    YJustification::Enum yJustification[2];
    ZJustification::Enum zJustification[2];
    YZJustificationOption::Enum option;

    // Reads every value that `store` writes, so whatever an upgrade doesn't change goes back as it
    // was. A new value in the cell has to be added to both.
    explicit Position(const GeomPositioningCell& cell) : option(cell.getYZJustification()) {
        for (const int end : {0, 1}) {
            extensions[end] = cell.getExtension(end);
            cutbacks[end] = cell.getCutback(end);
            yOffsets[end] = cell.getYOffset(end);
            zOffsets[end] = cell.getZOffset(end);
            yJustification[end] = cell.getYJustification(end);
            zJustification[end] = cell.getZJustification(end);
        }
    }
    void store(GeomPositioningCell* cell) const {
        cell->initParameters(extensions, cutbacks, option, yJustification, yOffsets, zJustification, zOffsets);
    }
};

// ---- Braces --------------------------------------------------------------------------------------------------------

// The end of a brace at a rotated beam was at the beam's solid, not at its line.
XYZ findAttachedEnd(const FamilyInstance& brace, const FamInstCurveDriver& driver, int end, const XYZ& onLine) {
    // The end serves as the slot number here, so only the first reference of each end is
    // considered.
    const auto* beam = driver.isStructJoinedAtEnd(&brace, end, false)
                           ? brace.getDocument()->getElementAs<FamilyInstance>(driver.getStructRef(end))
                           : nullptr;
    const StructCurveDriverBase* ofBeam = beam ? beam->getStructCurveDriverBase() : nullptr;
    XYZ point;
    // Without a noticeable rotation, or without positioning for the beam, the end stays on the
    // line.
    const bool isTurned = ofBeam && GeomPosUtil::isGeomJustificationEnabledForStructType(beam) &&
                          beam->getStructType() == StructuralType::Beam &&
                          std::fabs(ofBeam->getUserRotationValue(beam)) > kVecTolerance;
    // The call returns zero on success. If it fails, the end on the line is used instead.
    return isTurned && !GeomPosUtil::getAttachmentPoint(beam, driver.attachmentData(), end, point) ? point : onLine;
}

// The offset between the brace's solid and its line: sideways and upwards.
void computeBraceAttachmentOffsets(const FamilyInstance& brace, const FamInstCurveDriver& driver, double (&y)[2],
                                   double (&z)[2]) {
    // For an end that isn't at a turned beam, the attached point equals the end of the line.
    XYZ ends[2], attached[2];
    driver.getEnds(&ends[0], &ends[1]);
    for (const int end : {0, 1})
        attached[end] = findAttachedEnd(brace, driver, end, ends[end]);
    const GLine line(attached[0], attached[1]), driving(ends[0], ends[1]);
    const XYZ along = attached[1] - attached[0];
    XYZ upwards;
    // On failure `y` and `z` keep what the caller put in, so the caller has to start them at zero.
    if (GeomPosUtil::getCurveZDir(&brace, &line, upwards, true))
        return;
    // Gives the positive direction for `y`. With a brace along (1, 0, 0) and upwards (0, 0, 1),
    // sideways is (0, -1, 0).
    const XYZ sideways = vecCross(along, upwards);
    for (const int end : {0, 1}) {
        XYZ at, up, rest;
        // Cuts the driving line with the plane across the brace at its attached end, then splits
        // the way from that end to the cut into an upward part and the rest. If either step fails,
        // this end keeps its zeros.
        if (intersectPlaneWithLine(Plane(along, attached[end]), driving, false, false, nullptr, nullptr, &at) !=
                IntersectionResult::Points ||
            vecDecompose(at - attached[end], upwards.unit(), &up, &rest))
            continue;
        // The lengths get their signs from the two directions. With sideways (0, -1, 0) and
        // upwards (0, 0, 1), a way of (0, -3, 4) gives y = 3 and z = 4, and (0, 3, 4) gives y =
        // -3.
        y[end] = std::copysign(vecLength(rest), vecDot(rest, sideways));
        z[end] = std::copysign(vecLength(up), vecDot(up, upwards));
    }
}

// ---- Converting single members -------------------------------------------------------------------------------------

class FramingUpgrade {
public:
    // Expects a member without a positioning cell; `kPositions` sorts out the others. One object
    // serves the whole document, so that what is found for a family or type is reused for its
    // other members.
    void convert(FamilyInstance* member);

private:
    // A parameter of the member with which its family extends one end, and its value for no extension.
    struct Extension {
        // Stays invalid if the member has no usable value, which is how `findExtensions` notices a
        // missing end.
        ElementId param;
        double neutral = 0.0, current = 0.0;
        // A neutral value of 0.5 and a current one of 0.75 mean an extension of 0.25.
        double get() const { return current - neutral; }
    };
    // False if the family has no such parameters.
    bool findExtensions(const FamilyInstance& member, const Family& family, Extension (&extensions)[2]);
    void findWoodCutbacks(const FamilyInstance& member, const double (&setbacks)[2], const Extension (&extensions)[2],
                          Position* position);
    // A factor, not a length: 1.0 means no difference.
    static double getStretchOfArc(const FamilyInstance& member, const GCurve* curve, const Position& position);

    // The parameter and its neutral value for each end. An empty list means that the family was
    // searched without success.
    kvo::Map<ElementId, Arr<std::pair<ElementId, double>>> m_extensionsOfFamily;
    kvo::Map<ElementId, std::pair<double, double>> m_cutbacksOfType;  // for wood
};

bool FramingUpgrade::findExtensions(const FamilyInstance& member, const Family& family, Extension (&extensions)[2]) {
    // Only the first member of a family has its formulas analysed. A failure is kept as an empty
    // list, so the search isn't repeated for each member.
    const auto [at, isNew] = m_extensionsOfFamily.try_emplace(family.getId());
    if (isNew && !GeomPosUtil::findExtensionParamFormulasInFamily(&family, &at->second))
        at->second.clear();
    for (int end = 0; end < 2 && at->second.size() == 2; ++end) {
        const auto& [param, neutral] = at->second[end];
        // A missing value, or one that isn't a double, leaves this end's extension with its
        // defaults.
        if (const Owner<ParameterValue> value = member.getParameterValue(param); value && value->isDouble())
            extensions[end] = {param, neutral, value->asDouble()};
    }
    // One end alone doesn't count. The caller then leaves the parameters of both ends as they are.
    return extensions[0].param.isValid() && extensions[1].param.isValid();
}

void FramingUpgrade::findWoodCutbacks(const FamilyInstance& member, const double (&setbacks)[2],
                                      const Extension (&extensions)[2], Position* position) {
    const ElementId type = member.getComputedSymbolId();
    // The first member of a type for which the calculation succeeds decides for all later members
    // of that type. A failure isn't stored, so the next member tries again.
    if (!m_cutbacksOfType.contains(type)) {
        // These are the raw parameter values, not the differences from neutral. They are 0 if the
        // family has no such parameters.
        const double current[] = {extensions[0].current, extensions[1].current};
        if (!GeomPosUtil::calculateCutbackOffsets(&member, setbacks, current, position->cutbacks))
            return;
        m_cutbacksOfType[type] = {position->cutbacks[0], position->cutbacks[1]};
    }
    std::tie(position->cutbacks[0], position->cutbacks[1]) = m_cutbacksOfType[type];
}

// How much longer the solid of an arched member is than its line, because of its offset.
double FramingUpgrade::getStretchOfArc(const FamilyInstance& member, const GCurve* curve, const Position& position) {
    const auto* arc = asKindOf<GArc>(curve);
    double y = 0.0, z = 0.0;
    XYZ normal;
    // Straight members, arcs with practically no radius and failed computations all count as not
    // stretched. The offset is taken from end 0 and applied to the whole arc.
    if (!arc || arc->getRadius() < kVecTolerance ||
        GeomPosUtil::computeGeomJustificationOffsets(&member, position.yJustification[0], position.zJustification[0],
                                                     position.zOffsets[0], y, z, true, false) ||
        FamInstUtil::getSketchOrComputedPlaneParams(&member, nullptr, &normal, true))
        return 1.0;
    // The offset is measured against the member's plane. If the arc's normal points the other way,
    // the sign has to be turned so that positive means away from the centre.
    const double outwards = vecDot(arc->getNorm(), normal) > 0 ? y : -y;
    // Length grows with the radius: with radius 10, an offset of 0.5 outwards gives 1.05, and 0.5
    // inwards gives 0.95.
    return (arc->getRadius() + outwards) / arc->getRadius();
}

void FramingUpgrade::convert(FamilyInstance* member) {
    member->preTouch();
    GeomPositioningCell* cell = GeomPosUtil::getOrAddGeomPositioningCell(member);
    const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
    if (!cell || !driver)
        return;
    // Starts from the values in the cell, so those that aren't set below are stored again
    // unchanged.
    Position position(*cell);
    const Family& family = *member->getComputedSymbol()->getSymbolFamily();
    const StructuralMaterialType::Enum material = family.getStructMaterialType();
    const bool isBrace = member->getStructType() == StructuralType::Brace;
    const double setbacks[] = {driver->getSetBack(0), driver->getSetBack(1)};

    Extension extensions[2];
    const bool isExtended = findExtensions(*member, family, extensions);
    // Must come before the extension parameters are reset below, because it uses their current
    // values. It also fills in the cut-backs from which the extensions are subtracted later.
    if (material == StructuralMaterialType::Wood)
        findWoodCutbacks(*member, setbacks, extensions, &position);

    // The old justification applied to the whole member, so both ends get the same values. Braces
    // are treated as having justification Origin and elevation 0.
    for (const int end : {0, 1}) {
        GeomPosUtil::TranslateOldHJust2NewYJust(isBrace ? BeamHJustification::Origin : driver->getBeamHJustification(),
                                                &position.yJustification[end]);
        GeomPosUtil::TranslateOldVJust2NewZJust(isBrace ? BeamVJustification::Origin : driver->getBeamVJustification(),
                                                isBrace ? 0.0 : member->getElevation(), &position.zJustification[end],
                                                &position.zOffsets[end]);
    }
    if (isBrace) {
        double y[2] = {}, z[2] = {};
        computeBraceAttachmentOffsets(*member, *driver, y, z);
        // If both ends have the same offsets, such as y = {3, 3} and z = {4, 4}, the option stays
        // as it is. With z = {4, 0} the ends must be independent, or they couldn't keep different
        // values.
        if (!almostEqual(y[0], y[1]) || !almostEqual(z[0], z[1]))
            position.option = YZJustificationOption::Independent;
        for (const int end : {0, 1}) {
            position.yOffsets[end] = y[end];
            // Added to the offset from the translation above, whereas the sideways offset is
            // simply set.
            position.zOffsets[end] += z[end];
        }
    }
    if (isExtended && material != StructuralMaterialType::Concrete) {
        // Depends on the justifications and offsets found above, so it can't be moved up.
        const double stretch = getStretchOfArc(*member, driver->getGeomCurve(), position);
        for (const int end : {0, 1}) {
            // At an end with a set-back, an extension makes the cut-back smaller. At other ends it
            // becomes the cell's own extension.
            if (setbacks[end] > kVecTolerance) {
                const double more = (stretch - 1) * setbacks[end];
                // With stretch 1.05, set-back 2, no cut-back so far and extension 0.5, this is
                // -0.5 * 1.05 = -0.525. The correction of 0.05 * 2 = 0.1 then makes it -0.425. On
                // a straight member the stretch is 1 and the result is just -0.5.
                position.cutbacks[end] = (position.cutbacks[end] - extensions[end].get()) * stretch;
                if (std::fabs(more) > kVecTolerance) {
                    position.cutbacks[end] += more;
                    member->markAtomTouched(AtomType::TypeChoice);
                }
            } else {
                position.extensions[end] = extensions[end].get() * stretch;
            }
            // The cell now holds the extension. If the parameter kept its value, the family would
            // extend the end a second time.
            const DoubleParameterValue neutral(extensions[end].neutral);
            member->setParameterValue(extensions[end].param, &neutral);
        }
    }
    position.store(cell);
}

// Members of wood and concrete now determine their own cut-back at joins.
void prepareJoinCutbacks(ADocument& doc, const kvo::Set<ElementId>& typesOfToday) {
    for (const ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
        auto* type = doc.getElementAs<FamilySymbol>(id);
        const Family* family = type->getCategoryId() == OST_StructuralFraming ? type->getSymbolFamily() : nullptr;
        const auto material = family ? family->getStructMaterialType() : StructuralMaterialType::Undefined;
        // Types in `typesOfToday` have members that already came with a cell, so their references
        // are left alone. Types outside structural framing have material Undefined here and are
        // skipped too.
        if ((material != StructuralMaterialType::Concrete && material != StructuralMaterialType::Wood) ||
            typesOfToday.count(id))
            continue;
        type->preTouch();
        for (int i = 0; i < type->getNumRefs(); ++i)
            if (auto* end = asKindOf<StructSetbackSymFamRef>(type->getFamilyRef(i)))
                end->initJoinCutbackForMaterial(material);
    }
}

// Replaces the old height of a beam above its line in tags.
void upgradeStructuralFramingTags(ADocument& doc) {
    for (const ElementId familyId : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = doc.getElementAs<FamilyBase>(familyId);
        if (family->getFamilyCategoryId() != OST_StructuralFramingTags)
            continue;
        bool isChanged = false;
        for (const auto& [id, index] : family->getContents()) {
            auto* tag = doc.getElementAs<TagNote>(id);
            if (!tag)
                continue;
            // The replacement is done in a copy, and the tag is touched only if something was
            // replaced.
            Arr<ParamFormatting> labels = *tag->getParamFormattingArr();
            if (!replaceParamInLabel(&labels, BEAM_V_JUSTIFICATION_OTHER_VALUE, Z_OFFSET_VALUE))
                continue;
            tag->preTouch();
            tag->setParamFormattingArr(labels);
            isChanged = true;
        }
        // Marked once after the loop, however many of its tags were changed.
        if (isChanged)
            family->markAtomTouched(AtomType::FamilyContents);
    }
}

// Replaces schedule columns for the position of beams relative to their line.
void upgradeStructuralFramingSchedules(ADocument& doc) {
    static constexpr std::pair<ElementId, ElementId> kParams[] = {
        {BEAM_V_JUSTIFICATION, Z_JUSTIFICATION},
        {BEAM_V_JUSTIFICATION_OTHER_VALUE, Z_OFFSET_VALUE},
        {BEAM_H_JUSTIFICATION, Y_JUSTIFICATION},
    };
    for (DBViewSchedule* schedule : getAll<DBViewSchedule>(doc)) {
        ScheduleSchema schema = schedule->getSchema_();
        bool isChanged = false;
        // The category is part of the loop condition, so schedules of other categories have no
        // turns and aren't stored.
        for (int i = 0; schema.getCategoryId() == OST_StructuralFraming && i < schema.getFieldCount(); ++i)
            for (const auto& [old, current] : kParams)
                if (ScheduleField& field = schema.getField(i); field.getParameterId() == old) {
                    field.setParameterId_(current);
                    // Has to follow the change of the parameter, so that the heading shows the new
                    // name. It replaces whatever heading the column had.
                    field.setColumnHeading(field.getName(&doc));
                    isChanged = true;
                }
        if (isChanged)
            schedule->setSchema(schema);
    }
}

const Upgrade kPositions(
    "GeometryPositioningUpgrader", ReleaseVersion::Release6, "6FE7572E-1CAE-4B82-A41F-8A3722228F90",
    [](ADocument& doc) {
        if (!GeomPos::isGeomJustificationEnabled())
            return;
        FramingUpgrade upgrade;
        kvo::Set<ElementId> typesOfToday;  // these determine the extent of their members
        // The end of a brace is found from the attachment point of the beam it joins, so that beam
        // must have its cell first. Hence the whole table is walked twice.
        for (const StructuralType::Enum type : {StructuralType::Beam, StructuralType::Brace})  // braces depend on beams
            for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
                if (auto* member = doc.getElementAs<FamilyInstance>(id); member->getStructType() != type)
                    continue;
                else if (GeomPosUtil::hasGeomPositioningCell(member))
                    typesOfToday.insert(member->getComputedSymbolId());
                else
                    upgrade.convert(member);
        // Needs the complete set of types, so it can't run before all members have been visited.
        prepareJoinCutbacks(doc, typesOfToday);
        upgradeStructuralFramingSchedules(doc);
        upgradeStructuralFramingTags(doc);
    });

// ---- Ends ----------------------------------------------------------------------------------------------------------

void initCutbacks(FamilyInstance& member) {
    const FamInstCurveDriver* driver = findDriver(member);
    for (int end = 0; driver && end < 2; ++end) {
        const double setback = driver->getSetBack(end);
        // A set-back of 0.5 always adds a cut-back. One of -0.5 does so only if the member isn't
        // primary at that end, and one close to zero never does.
        const bool adds =
            setback > kVecTolerance ||
            (setback < -kVecTolerance && !DLLAccess_Trussel::getInstance().isPrimaryAtEnd(&member, end, true));
        // The driver is opened for writing only if the stored flag is different.
        if (adds != driver->getAddCutback(end))
            member.getFamInstCurveDriverForWrite()->initAddCutback(end, adds);
    }
}
const Upgrade kCutbacks("InitializeAddCutbackForFamInstCurveDriverUpgrader", ReleaseVersion::Release7,
                        "F32AC5F0-E286-4ADD-B639-6BFEB9E0739D", initCutbacks);

// Recreates the ends of concrete members at walls, which are now cleaned up differently.
void remakeEndsAtWalls(FamilyInstance& member) {
    const FamInstCurveDriver* driver = findDriver(member);
    for (int end = 0; driver && end < 2; ++end) {
        const ConcreteJoinGStep* step = ConcreteJoinGStep::getConcreteJoinGStep(&member, end);
        Arr<EndInfo> joined;
        // Without a step at this end, `joined` stays empty and the loop below has no turns, so
        // `step` isn't used when it is null.
        if (step)
            driver->getElemsAtControlJoin(end, &joined);
        for (const EndInfo& other : joined)
            if (const auto* wall = member.getDocument()->getElementAs<VWall>(other.getElementId());
                wall && StructJoinCleanup::shouldHaveJoinGeometryCleaned(wall))
                step->markMyAtomTouched();
    }
}
const Upgrade kEndsAtWalls("BeamToWallConcreteJoinGStepUpgrader", ReleaseVersion::Release8,
                           "0C53868B-9F1C-462C-B054-12FECC4FE258", remakeEndsAtWalls);

// ---- Stored cells --------------------------------------------------------------------------------------------------

// Offsets from the left and from the top had the opposite sign.
void turnOffsets(GeomPositioningCell& cell, const ClassUpgradeContext&) {
    Position position(cell);
    for (const int end : {0, 1}) {
        // Each end is judged by its own justification, and the two directions are independent.
        // Left with 0.5 becomes -0.5; offsets from other sides, and those close to zero, are kept.
        if (position.yJustification[end] == YJustification::Left && std::fabs(position.yOffsets[end]) > kVecTolerance)
            position.yOffsets[end] *= -1;
        if (position.zJustification[end] == ZJustification::Top && std::fabs(position.zOffsets[end]) > kVecTolerance)
            position.zOffsets[end] *= -1;
    }
    position.store(&cell);
}

// Registered for the class of the cell and not for elements, so it works on the stored cells
// themselves. A second run on the same cell would turn the signs back, so it must run only once.
const DDInit kClassUpgrades([](DD& dd) { dd.addUpgrade("4171C694-C3EE-45C8-BBB4-37F1A5AD22DB", turnOffsets); });

}  // namespace
