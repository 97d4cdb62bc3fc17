// The settings of individual components.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/InstanceParam.h"
#include "Placement/DrawnHeight.h"
#include "Placement/Placing.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

using Comparison = RegisterSettings::Comparison;

// Includes requested values that haven't been applied yet.
FamilyParams getValues(const FamilyInstance& instance) {
    // The input parameters are laid over the stored ones, so where both hold an id the requested
    // value wins. The reverse order would hide pending changes from compareValues and copyValues.
    FamilyParams values = instance.getInstanceParams();
    values.setOrAddParams(nullptr, instance.getInputInstanceParams());
    return values;
}

// The id of the corresponding parameter in the other component's family, which may be a different one of the same
// series.
ElementId findParamOf(const FamilyInstance& other, ElementId paramId) {
    const Family* family = other.getFamInstFamily();
    // The id is also kept when there is no family to ask.
    if (!family || family->getDefaultParams()->lookup(paramId))
        return paramId;
    // If no parameter of that name exists either, the original id is returned instead of an
    // invalid one. A lookup in the other component then fails, and compareValues treats the value
    // as new.
    const ElementId sameName = findParamOfSameName(*family, paramId);
    return sameName.isValid() ? sameName : paramId;
}

// Between doors and other categories, lengths are not transferred, because their sizes are not comparable.
bool keepsLengths(const FamilyInstance& own, const FamilyInstance& target) {
    // Door to door and window to furniture keep lengths, door to window doesn't.
    const ElementId before = own.getCategoryId(), now = target.getCategoryId();
    return before == now || (before != OST_Doors && now != OST_Doors);
}
// An id without a value definition counts as no length, so copyValues doesn't hold it back between
// categories.
bool isLength(const ADocument* doc, ElementId paramId) {
    const auto* definition = asKindOf<const ParamDefValue>(getParamDef(doc, paramId));
    return definition && definition->getUnitType() == UnitType::Length;
}

// Whether the value wasn't set by the user: it comes from a formula, or is new and equals the type's value.
bool isAutomaticValue(const FamilyInstance& own, const FamilyParam& param, bool isNew) {
    const FamilySymbol* type = own.getMasterFamilySymbol();
    ParamStorage ofType;
    // The lookup fills `ofType` before the comparison reads it, so these two conditions can't
    // change places. An expression in the type makes the value automatic even if it isn't new.
    // Without a type, nothing is automatic.
    return type && (type->getParams().getExpression(param.m_id) ||
                    (isNew && !type->getParams().getParam_(param.m_id, &ofType) && ofType == param.m_value));
}

// Walks the named parameters of `own`, so one that only `other` has is not reported. The reported
// ids are those of the family of `own`; copyValues translates them for its target.
void compareValues(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    const FamilyParams params = getValues(own), due = getValues(other);
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId id = params[i].m_id, theirs = findParamOf(other, id);
        // Equal ids mean that `other` is a former state of the same component. If a width of 900
        // is then found under another id, it is reported although 900 equals 900, because it now
        // belongs to a different parameter.
        const bool isRenamed = own.getId() == other.getId() && theirs != id;  // it has changed to another family
        ParamStorage value;
        // `value` is only meaningful if this lookup succeeds; the condition below tests `isNew`
        // first and so doesn't compare an unset value.
        const bool isNew = due.getParam_(theirs, &value) != Err_Success;
        if ((isNew || isRenamed || value != params[i].m_value) && !isAutomaticValue(own, params[i], isNew))
            differing->insert(id);
    }
}

// Changes `names` while it runs: each id handled here is replaced by the matching id in the family
// of `to`, even if the value itself is then not transferred.
void copyValues(const FamilyInstance& from, FamilyInstance* to, SettingNames* names) {
    const FamilyParams params = getValues(from);
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId id = params[i].m_id;
        // Erasing also tells whether the name was requested at all, so parameters that weren't are
        // left alone.
        if (!names->erase(id))
            continue;
        const ElementId theirs = findParamOf(*to, id);
        names->insert(theirs);
        // Whether it can be changed is asked for the id of the target, but whether it is a length
        // for the id of the source, since that is where the value comes from.
        if (to->isParameterModifiable(theirs) && (keepsLengths(from, *to) || !isLength(to->getDocument(), id)))
            to->setParameterValue(theirs, ParameterValue::create(params[i].m_value).get());
    }
}

// Flipping an in-place component moves it. In an array, only the first member decides.
void compareFlips(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    // This skips only the comparison with a different component. With equal ids it is a former
    // state of the same one, and its flips are still reported.
    if (const Family* family = own.getFamInstFamily(); own.getId() != other.getId() && family && family->isInPlace())
        return;
    if (own.flippedX() != other.flippedX())
        differing->insert(Setting::FlippedX);
    if (own.getRawFlippedY() != other.getRawFlippedY())
        differing->insert(Setting::FlippedY);
}

// The flip calls toggle, so each is made only if the two states differ. That makes a repeated call
// harmless, which copyHost relies on.
void copyFlips(const FamilyInstance& from, bool alsoX, bool alsoY, FamilyInstance* to) {
    if (alsoX && to->flippedX() != from.flippedX())
        to->flipX();
    if (alsoY && to->getRawFlippedY() != from.getRawFlippedY())
        to->flipY();
}

// Parameters that the family doesn't define: built-in ones, and those of nested parts.
Arr<ElementId> listOtherParams(const FamilyInstance& own) {
    // Collects from three sources in turn without removing duplicates. Callers must not take the
    // result for a list of unique ids.
    Arr<ElementId> ids;
    // A parameter without an `isListed` function counts as listed. One whose changeability is
    // anything but a definite True is left out.
    for (const InstanceParam* param : InstanceParam::getAll())
        if (param->repeated != InstanceParam::Repeated::DescribesPosition &&
            (!param->isListed || param->isListed(own)) && param->isChangeable(own) == TrueFalseMaybe::True)
            ids.append(param->id);
    if (const FamInstUserData* data = own.getFamInstUserData())
        data->listParams(&own, &ids);
    Arr<ElementId> ofCells;
    for (int i = 0; i < own.getCells().size(); ++i)
        own.getCells().getCellByIndex(i)->listParams(&ofCells);
    // Unlike the ids from the user data, those of the cells are filtered here, so that read-only
    // ones don't show up as settings.
    for (const ElementId id : ofCells)
        if (own.isParameterModifiable(id))
            ids.append(id);
    return ids;
}

// For parameters that keep their choice, returns the user's choice instead of the resulting value.
Owner<ParameterValue> readSetting(const FamilyInstance& instance, ElementId id) {
    // Ids from user data or cells may have no entry here; they are read as ordinary parameter
    // values.
    const InstanceParam* param = InstanceParam::find(id);
    ParamStorage choice;
    if (!param || param->repeated != InstanceParam::Repeated::KeepsItsChoice)
        return instance.getParameterValue(id);
    // The result is an empty owner if the choice can't be read.
    return instance.getParameterStorage(id, &choice) ? ParameterValue::create(choice) : Owner<ParameterValue>();
}

// A value that `other` can't have depends on another setting, such as the slant of a column.
void compareOtherParams(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    for (const ElementId id : listOtherParams(own)) {
        const Owner<ParameterValue> value = readSetting(own, id), due = readSetting(other, id);
        // If `other` has no readable value, this counts as a difference only between two
        // components. For a former state of the same one, the value appeared as a consequence of
        // another setting, which is reported itself.
        const bool isOther = getErrFromParameterValue(due) ? own.getId() != other.getId() : !due->isEqual(*value);
        if (!getErrFromParameterValue(value) && isOther)
            differing->insert(id);
    }
}

// Ids are applied to the target unchanged, without the mapping to its family that copyValues does.
void copyOtherParams(const FamilyInstance& from, FamilyInstance* to, const SettingNames& names) {
    for (const ElementId id : listOtherParams(from))
        if (names.count(id))
            to->setParameterValue(id, from.getParameterValue(id).get());
}

// Whether the ends may join others.
constexpr ElementId kJoins[] = {Setting::StartJoin, Setting::EndJoin};

// A join is reported only if both components have a curve driver. `end` is also the index into
// kJoins: 0 for the start, 1 for the end.
void compareJoins(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    const FamInstCurveDriver *due = other.getFamInstCurveDriver(), *driver = own.getFamInstCurveDriver();
    for (const int end : {0, 1})
        if (due && driver && driver->noJoinAtEnd(end) != due->noJoinAtEnd(end))
            differing->insert(kJoins[end]);
}

// Expects names as compareJoins reports them, that is with a curve driver on the source, which is
// why that driver is read directly. The target's driver is requested for writing only for an end
// that is named.
void copyJoins(const FamilyInstance& from, FamilyInstance* to, const SettingNames& names) {
    for (const int end : {0, 1})
        if (FamInstCurveDriver* driver = names.count(kJoins[end]) ? to->getFamInstCurveDriverForWrite() : nullptr)
            driver->setNoJoinAtEnd(to, end, from.getFamInstCurveDriver()->noJoinAtEnd(end));
}

// Of components that stand alone on a level.
void compareLevels(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own,
                   SettingNames* differing) {
    // The level is compared with the twin of the original's level. If level 3 has the twin 7, a
    // copy on level 7 shows no difference, while one on level 8 does.
    if (isFreeFamilySymbolElement(own.getComputedSymbol()) && !own.isWorkPlaneBasedInst() && !own.getCurveDriver() &&
        !hasLevelRefs(&own, true) && own.getAssocLevelId() != comparison.twinOf(other.getAssocLevelId()))
        differing->insert(FAMILY_LEVEL_PARAM);
}

void copyLevel(const FamilyInstance& from, FamilyInstance* to, const SettingNames& names) {
    const ElementIdParameterValue level(from.getAssocLevelId());
    // Must precede copyHeight, which does nothing as long as the two levels differ.
    if (names.count(FAMILY_LEVEL_PARAM) && to->getAssocLevelId() != from.getAssocLevelId())
        to->setParameterValue(FAMILY_LEVEL_PARAM, &level);
}

// How much higher it is mounted than another one, because it has another type or size.
double getRiseFrom(const FamilyInstance& other, const FamilyInstance& own) {
    // Without a type to compare with, no rise is assumed.
    const FamilySymbol* type = other.getComputedSymbol();
    return type ? getRiseInWall(own, *type) : 0.0;
}

// Doors and windows rise with their wall. Returns how much higher its base is than that of its original, or of the wall
// that contained the same door before.
double getRiseOfWall(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own) {
    const ADocument& doc = *own.getDocument();
    const auto* wall = doc.getElementAs<VWall>(own.getRawHostId());
    if (!wall || getPlacing(own) != Placing::InWall)
        return 0.0;
    ElementId dueId = other.getRawHostId();
    // The twins pair originals with their copies. With the pairs 1 to 5 and 2 to 6, a door from
    // wall 1 whose copy now stands in wall 6 is measured against wall 2, the original of its
    // present wall.
    if (!comparison.twins.empty() && comparison.twinOf(dueId) != wall->getId()) {  // it was moved to another wall
        const auto isWall = [wall](const auto& pair) { return pair.second == wall->getId(); };
        const auto found = std::ranges::find_if(comparison.twins, isWall);
        // A wall that is no copy has no original to measure against. The invalid id finds no wall
        // below, and the rise becomes 0.
        dueId = found != comparison.twins.end() ? found->first : ElementId();
    }
    double height = 0.0, dueHeight = 0.0;
    // Both heights are read only if both walls exist. Otherwise both stay 0, rather than the full
    // height of one wall passing for a rise. With bases at 500 and 200 the rise is 300.
    if (const auto* due = doc.getElementAs<VWall>(dueId)) {
        wall->getHeightAboveLevel(&height);
        due->getHeightAboveLevel(&dueHeight);
    }
    return height - dueHeight;
}

// The height above its level or face. Columns extend between levels, and members of groups are moved by their group.
void compareHeights(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own,
                    SettingNames* differing) {
    // A component without a work plane counts as being on a level; for the others,
    // getWorkPlaneRefId decides.
    bool isOnLevel = !own.isWorkPlaneBasedInst();
    if (!isOnLevel)
        own.getWorkPlaneRefId(&isOnLevel);
    // The rise of the whole comparison applies only to components on a level that don't follow a
    // curve. The rise of the wall is added in either case.
    const double rise =
        (isOnLevel && !own.getCurveDriver() ? comparison.rise : 0.0) + getRiseOfWall(comparison, other, own);
    // Only a height that the known rises don't explain is a setting. If the other one is at 1000,
    // its wall adds 300 and the type 50, then 1350 is expected and not reported.
    if (!hasLevelRefs(&own, true) && own.getGroupId() == other.getGroupId() &&
        !almostEqual(own.getHeightAboveLevel(), other.getHeightAboveLevel() + rise + getRiseFrom(other, own)))
        differing->insert(INSTANCE_ELEVATION_PARAM);
}

// `rise` is the result of getRiseFrom before the component got its type and sizes.
void copyHeight(const FamilyInstance& from, double rise, FamilyInstance* to, const SettingNames& names) {
    // There are two cases: a requested height is taken over from the source, otherwise the target
    // keeps its own height and is only corrected for its new type or size.
    const bool isOwn = names.count(INSTANCE_ELEVATION_PARAM);
    // Heights above different levels can't be transferred, not even a requested one. Without a
    // request, a rise within the tolerance changes nothing.
    if (to->getAssocLevelId() != from.getAssocLevelId() || (!isOwn && std::abs(rise) <= kVecTolerance))
        return;
    // Without a requested height, a target at 900 with a rise of -100 goes to 800.
    const DoubleParameterValue height(isOwn ? from.getHeightAboveLevel() : to->getHeightAboveLevel() + rise);
    // The first parameter that can be changed and accepts the value ends the search. The order
    // therefore decides which one is used, and a failed attempt moves on to the next.
    for (const ElementId id : {INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_FREE_HOST_OFFSET_PARAM, INSTANCE_ELEVATION_PARAM})
        if (to->isParameterModifiable(id) && !to->setParameterValue(id, &height))
            return;
}

// The vertical extent of a column. A copy on another storey has the levels of that storey. A slanted column ends where
// its line does.
constexpr ElementId kOffsets[] = {FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM};

// Columns with different base levels aren't compared at all. So for the base only the offset can
// differ, while for the top it can be the level or the offset. For slanted columns only the top
// level remains.
void compareReach(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    const bool isComparable = hasLevelRefs(&own, true) && own.getRefId(0) == other.getRefId(0);
    for (const int end : {0, 1})
        if (isComparable &&
            (own.getRefId(end) != other.getRefId(end) ||
             (!own.isSlantedColumn() && !almostEqual(own.getRefLevelOffset(end), other.getRefLevelOffset(end)))))
            differing->insert(kOffsets[end]);
}

void copyReach(const FamilyInstance& from, FamilyInstance* to, const SettingNames& names) {
    for (const int end : {0, 1}) {
        if (!hasLevelRefs(&from, true) || !names.count(kOffsets[end]))
            continue;
        // The level is set before the offset that is measured from it.
        to->setRefId(end, from.getRefId(end));
        if (const DoubleParameterValue offset(from.getRefLevelOffset(end)); !from.isSlantedColumn())
            to->setParameterValue(kOffsets[end], &offset);
    }
}

void compareHosts(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own,
                  SettingNames* differing) {
    // The host is compared with the twin of the other's host, so a door copied along with its wall
    // shows no difference as long as it stays in the copied wall.
    if (!isFreeFamilySymbolElement(own.getComputedSymbol()) &&  // its host depends on the surroundings
        own.getRawHostId() != comparison.twinOf(other.getRawHostId()))
        differing->insert(Setting::Host);
}

void copyHost(const FamilyInstance& from, FamilyInstance* to, const SettingNames& names) {
    // The wall of the source may be gone from the document; the target then keeps its present
    // host.
    if (!names.count(Setting::Host) || !to->getDocument()->getElement(from.getRawHostId()))
        return;
    to->changeHost(from.getRawHostId(), from.getHostParam());
    // Both flips are matched here even if they weren't requested, as the earlier call in copy came
    // before the change of host.
    copyFlips(from, true, true, to);  // it may have been rotated in the new wall
}

// The parameter along the host counts as well as the point, and a difference in either is enough.
// The name is only reported; copy has no step for it.
void comparePositions(const FamilyInstance& other, const FamilyInstance& own, SettingNames* differing) {
    XYZ place, due;
    own.getInstanceOrigin(&place, true);
    other.getInstanceOrigin(&due, true);
    if (!vecAlmostEqual(place, due) || !almostEqual(own.getHostParam(), other.getHostParam()))
        differing->insert(Setting::Position);
}

void compareTypes(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own,
                  SettingNames* differing) {
    // Returning here means that Unlocked is reported only together with a change of type.
    if (own.getTypeId() == comparison.twinOf(other.getTypeId()))
        return;
    differing->insert(Setting::Type);
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    if (grids.isGridMember(&own) && !grids.isControlledByCurtainGrid(&own))
        differing->insert(Setting::Unlocked);
}

// Without those that have been deleted since.
kvo::Set<ElementId> listCuts(const ADocument& doc, const FamilyInstance& instance) {
    kvo::Set<ElementId> ids;
    // Collecting into a set makes the comparison independent of the order in which the cuts were
    // made.
    for (const ElementId id : instance.getExplicitHostIds())
        if (doc.getElement(id))
            ids.insert(id);
    return ids;
}

void compareCuts(const Comparison& comparison, const FamilyInstance& other, const FamilyInstance& own,
                 SettingNames* differing) {
    kvo::Set<ElementId> due;
    // Deleted elements are dropped before the ids are translated to their twins, so a cut that no
    // longer exists doesn't count as a difference.
    for (const ElementId id : listCuts(*own.getDocument(), other))
        due.insert(comparison.twinOf(id));
    if (listCuts(*own.getDocument(), own) != due)
        differing->insert(Setting::Cuts);
}

void copyCuts(const FamilyInstance& from, FamilyInstance* to) {
    // Hands over the complete list of the source, not just the cuts that the target lacks.
    const kvo::Set<ElementId> ids = listCuts(*to->getDocument(), from);
    to->setExplicitHostIds({ids.begin(), ids.end()});
}

// Nested parts get their settings from the component that contains them.
void compare(const Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const FamilyInstance>(&comparison.other),
               *own = asKindOf<const FamilyInstance>(&comparison.own);
    if (!other || !own || own->getSuperInstanceId().isValid())
        return;
    // A former state that was deleted from its document can't look up its category.
    const_cast<FamilyInstance*>(other)->setCachedCategoryIdIfUnset(own->getCategoryId());
    // These steps only add names and none reads what another has added, so their order doesn't
    // matter. The category, however, has to be set before them.
    compareTypes(comparison, *other, *own, differing);
    compareCuts(comparison, *other, *own, differing);
    compareValues(*other, *own, differing);
    compareFlips(*other, *own, differing);
    compareOtherParams(*other, *own, differing);
    compareJoins(*other, *own, differing);
    compareLevels(comparison, *other, *own, differing);
    compareHeights(comparison, *other, *own, differing);
    compareReach(*other, *own, differing);
    compareHosts(comparison, *other, *own, differing);
    comparePositions(*other, *own, differing);
}

void copy(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const FamilyInstance>(&from);
    auto* instance = asKindOf<FamilyInstance>(to);
    if (!own || !instance || own->getSuperInstanceId().isValid())
        return;
    // Has to be read before the type changes, because it compares the present type of the target
    // with the source. Afterwards the difference in mounting height would be lost to copyHeight.
    const double rise = getRiseFrom(*instance, *own);
    // Unlocking comes before the change of type that it accompanies.
    if (names->count(Setting::Unlocked))
        instance->getMoveHelper()->setLocked(false);
    // The type comes before the values, because copyValues looks up parameters in the family that
    // the target has by then and asks whether they can be changed there.
    if (names->count(Setting::Type))
        instance->changeTypeIdInternal(own->getTypeId(), nullptr, false);
    if (names->count(Setting::Cuts))
        copyCuts(*own, instance);
    // From here on, `names` holds parameter ids of the target's family.
    copyValues(*own, instance, names);
    copyFlips(*own, names->count(Setting::FlippedX), names->count(Setting::FlippedY), instance);
    copyOtherParams(*own, instance, *names);
    copyJoins(*own, instance, *names);
    copyLevel(*own, instance, *names);
    copyHeight(*own, rise, instance, *names);
    copyReach(*own, instance, *names);
    // Comes after copyFlips, since changing the host can turn the component, and copyHost then
    // matches the flips again.
    copyHost(*own, instance, *names);
}
// Constructing this object registers the pair: compare collects the names of differing settings,
// and copy applies those it is given. Both ignore elements that aren't family instances.
const RegisterSettings kSettings(compare, copy);

// The type of an in-place component, which it doesn't share with others.
bool isOwnType(const FamilySymbol* type) { return type && !type->isASlave() && type->isInplaceFamSym(); }

// Reports ids of the type in `own`, which is where copyOwnType looks them up.
void compareOwnTypes(const Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const FamilySymbol>(&comparison.other),
               *own = asKindOf<const FamilySymbol>(&comparison.own);
    if (!other || !isOwnType(own))
        return;
    const FamilyParams& due = other->getParams();
    for (int i = 0; i < due.getNumNamedParams(); ++i) {
        // The parameters of the original are translated to their twins before the lookup. One that
        // has no counterpart in `own` is skipped, not reported.
        const ElementId id = comparison.twinOf(due[i].m_id);
        if (ParamStorage value; own->getParams().getParam_(id, &value) == Err_Success && value != due[i].m_value)
            differing->insert(id);
    }
}

void copyOwnType(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const FamilySymbol>(&from);
    // If the source is no in-place type, or no type at all, the loop runs over an empty set and
    // copies nothing. Otherwise it runs over a copy of the names, which stay unchanged.
    for (const ElementId id : isOwnType(own) ? *names : SettingNames())
        if (ParamStorage value; own->getParams().getParam_(id, &value) == Err_Success && to->isParameterModifiable(id))
            to->setParameterValue(id, ParameterValue::create(value).get());
}
// A separate pair for types, because the values of an in-place component's type belong to that
// component alone and the pair above handles only instances.
const RegisterSettings kSettingsOfOwnType(compareOwnTypes, copyOwnType);

}  // namespace
