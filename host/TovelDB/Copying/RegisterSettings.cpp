/*
 * Finds the settings in which an element differs from its counterpart, and copies chosen settings
 * between elements. Both walk the registered pairs of functions, and three pairs are registered
 * here: stored parameter values, phases and the design option. A comparison yields a set of names,
 * which are parameter ids or the negative ids in Setting, and a set of the same kind tells the
 * copying functions what to take over.
 */
#include "TovelDB/Copying/RegisterSettings.h"

#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Project/ElemsCoexist.h"

SettingNames RegisterSettings::findDifferences(const Comparison& comparison) {
    SettingNames differing;
    // Called without a null check, so a registration must have a comparison, while copying is
    // optional.
    for (const RegisterSettings* one : getAll())
        one->m_compare(comparison, &differing);
    return differing;
}

void RegisterSettings::copy(const Element& from, Element* to, SettingNames* names) {
    for (const RegisterSettings* one : getAll())
        if (one->m_copy)
            one->m_copy(from, to, names);
}

// Values that elements of any kind store, such as names and comments.
static Arr<ElementId> listValues(const Element& element) {
    Arr<ElementId> ids;
    element.getIntParams().listParams(&ids);
    element.getDoubleParams().listParams(&ids);
    element.getAStringParams().listParams(&ids);
    element.getElementIdParams().listParams(&ids);
    return ids;
}

// Numbers are unique to each element, and the height depends on its position.
static void compareValues(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    for (const ElementId id : listValues(comparison.own)) {
        ParamStorage own, other;
        comparison.own.getParameterStorage(id, &own);
        const bool isKnown = comparison.other.getParameterStorage(id, &other);
        // References are translated before they are compared: if the other element refers to 10
        // and the twins map 10 to 20, an own value of 20 counts as equal.
        if (isKnown && other.getStorageType() == StorageTypeEnum::STU_ELEMENTID)
            other = ParamStorage(comparison.twinOf(other.getElemId()));
        // A value that the other element doesn't have counts as different, whatever it is.
        if (id != ROOM_NUMBER && id != INSTANCE_ELEVATION_PARAM && !(isKnown && other == own))
            differing->insert(id);
    }
}
static void copyValues(const Element& from, Element* to, SettingNames* names) {
    // A named parameter that `from` doesn't store leaves `to` as it was.
    for (const ElementId id : listValues(from))
        if (ParamStorage value; names->count(id) && from.getParameterStorage(id, &value))
            to->setParameterStorage(id, value);
}
static const RegisterSettings kValues(compareValues, copyValues);

static void comparePhases(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    // A difference in either phase gives the same name, so the two are reported as one setting.
    if (comparison.own.getCreatedPhaseId() != comparison.other.getCreatedPhaseId() ||
        comparison.own.getDemolishedPhaseId() != comparison.other.getDemolishedPhaseId())
        differing->insert(Setting::Phases);
}
static void copyPhases(const Element& from, Element* to, SettingNames* names) {
    if (names->count(Setting::Phases))
        takePhasesOf(to, from);
}
static const RegisterSettings kPhases(comparePhases, copyPhases);

static void compareOptions(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    if (comparison.own.getDesignOptionId() != comparison.other.getDesignOptionId())
        differing->insert(Setting::Option);
}
static void copyOption(const Element& from, Element* to, SettingNames* names) {
    if (names->count(Setting::Option))
        to->setDesignOptionId(from.getDesignOptionId());
}
static const RegisterSettings kOption(compareOptions, copyOption);
