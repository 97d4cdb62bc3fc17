// Keeps the settings that users gave to a single copy when the first member changes.
#include "Kernova/Instances/Instance.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

// A copy that is where the row has put it has the host there. Users move it to another one.
static bool hasDefaultHost(const Element& first, const Element& copy, const Trf& way) {
    const auto *original = asKindOf<const Instance>(&first), *twin = asKindOf<const Instance>(&copy);
    return original && twin &&
           vecDist2d(way.mapPoint(original->getTrf().getOrigin()), twin->getTrf().getOrigin()) < kVecTolerance;
}

SettingNames BaseArray::findDifferences(int index, ElementId original, ElementId twin) const {
    const Element *first = getDocument()->getElement(original), *copy = getDocument()->getElement(twin);
    if (!first || !copy || copy->isInAFamily())
        return {};
    const bool isOnSameLevel = first->getAssocLevelId() == copy->getAssocLevelId();
    SettingNames names = RegisterSettings::findDifferences(
        {*first, *copy, m_copies[index - 1].m_twins, isOnSameLevel ? getWayTo(index).getOrigin().z : 0.0});
    names.erase(Setting::Position);
    names.erase(Setting::Level);  // pitched roofs follow the height of the first one, and so its level
    if (getWayTo(index).getOrigin().z != 0.0)
        names.erase(FAMILY_LEVEL_PARAM);  // copies on other storeys have the level there
    if (names.count(Setting::Host) && hasDefaultHost(*first, *copy, getWayTo(index)))
        names.erase(Setting::Host);
    return names;
}

void BaseArray::setOwnSettings(int index, ElementId twin, SettingNames names) {
    const SettingNames* before = kvo::find(m_copies[index - 1].m_own, twin);
    if (before ? *before == names : names.empty())
        return;
    preTouch();
    if (names.empty())
        m_copies[index - 1].m_own.erase(twin);
    else
        m_copies[index - 1].m_own[twin] = std::move(names);
}

// A setting that agrees with that of the first member follows it again.
void BaseArray::noteOwnSettings() {
    const FormerElements former = getLatestChanges();
    const auto* before = findFormer<BaseArray>(former, *getDocument(), getId());
    if (isInAFamily() || !before || before->m_firstMember != m_firstMember || !before->m_step.isEqual(m_step))
        return;  // the copies were changed by the row, or have moved with it
    for (int i = 1; i < getCount(); ++i)
        for (const auto& [original, twin] : m_copies[i - 1].m_twins) {
            const Element *copy = getDocument()->getElement(twin), *const *copyBefore = kvo::find(former, twin);
            const SettingNames* known = kvo::find(m_copies[i - 1].m_own, twin);
            SettingNames names = known ? *known : SettingNames();
            if (copy && copyBefore && *copyBefore)
                names.merge(RegisterSettings::findDifferences({**copyBefore, *copy, {}}));
            if (names.empty())
                continue;
            const SettingNames differing = findDifferences(i, original, twin);
            std::erase_if(names, [&](ElementId name) { return !differing.count(name); });
            setOwnSettings(i, twin, std::move(names));
        }
}

static void noteSettingsOfCopies(ADocument* doc) {
    if (doc->getElementTable().getIds(BaseArray::s_GetARunTimeClass()).empty())
        return;
    kvo::Set<ElementId> rows;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (before && doc->getElement(id))
            rows.merge(ElemDepFunctions::getUsers(doc, id, BaseArray::s_GetARunTimeClass()));
    for (const ElementId row : rows)
        doc->getElementAs<BaseArray>(row)->noteOwnSettings();
}
static const RegisterSettledCheck kNoteSettings(noteSettingsOfCopies, RegisterSettledCheck::Changes::AlsoMembers);

void BaseArray::noteAllDifferences() {
    for (int i = 1; i < getCount(); ++i)
        for (const auto& [original, twin] : m_copies[i - 1].m_twins)
            setOwnSettings(i, twin, findDifferences(i, original, twin));
}
