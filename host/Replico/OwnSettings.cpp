/*
 * Finds the settings in which a copy differs from its original, and applies them again after the
 * copy has been rebuilt. The constructor must run before the rebuild and restoreSettings() after
 * it. Both keep to the id of the twin, so a copy that no longer exists is skipped.
 */
#include "Replico/OwnSettings.h"

#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"

static bool haveSamePhases(const Element& a, const Element& b) {
    return a.getCreatedPhaseId() == b.getCreatedPhaseId() && a.getDemolishedPhaseId() == b.getDemolishedPhaseId();
}

OwnSettings::OwnSettings(ADocument* doc, const TwinIds& twins, const TwinIds& ownHosts, double rise,
                         const std::function<const Element*(ElementId original, ElementId twin)>& findOriginal)
    : m_doc(doc), m_twins(twins), m_rise(rise) {
    // The former original matters here: if it has just changed from A to B, a copy that still has
    // A has no setting of its own.
    for (const auto& [id, twin] : twins) {
        const Element *original = findOriginal(id, twin), *copy = doc->getElement(twin);
        const bool hasDefaultHost = ownHosts.count(twin) != 0;
        if (original && copy && !copy->isInAFamily() &&
            (RegisterSettings::areOthers({*original, *copy, twins, hasDefaultHost, false, rise}) ||
             !haveSamePhases(*original, *copy)))
            m_settings.push_back({twin, ADocument::copyOfCopy(*original), doc->copyElement(twin), hasDefaultHost});
    }
}

void OwnSettings::restoreSettings() const {
    for (const Setting& each : m_settings)
        if (Element* copy = m_doc->getElement(each.id)) {
            RegisterSettings::takeOver({*each.original, *each.own, m_twins, each.hasDefaultHost, false, m_rise}, copy);
            if (!haveSamePhases(*each.original, *each.own))
                takePhasesOf(copy, *each.own);
        }
}
