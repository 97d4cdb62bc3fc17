/*
 * Replaces the twins of a copy, moves them to their position and then finds hosts for those that
 * need one. run() notes the copy's own hosts and faces before the replacement; it uses the faces
 * itself, while the hosts are kept for findCarriers(), which therefore has to come later. The
 * first error ends either function and leaves the remaining steps undone.
 */
#include "Kernova/Instances/TwinUpdate.h"

#include "Kernova/Instances/Instance.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "Wallix/VWall.h"

// Inserts that only a twin has, or that aren't replaced with it, rise with their wall. They aren't mirrored with it.
static void raiseInserts(ADocument* doc, const kvo::Set<ElementId>& originals, const TwinIds& twins) {
    for (const ElementId id : originals) {
        const auto* wall = doc->getElementAs<VWall>(id);
        const ElementId* twinId = kvo::find(twins, id);
        if (auto* twin = wall && twinId ? doc->getElementAs<VWall>(*twinId) : nullptr) {
            double height = 0.0, before = 0.0;
            wall->getHeightAboveLevel(&height);
            twin->getHeightAboveLevel(&before);
            // If the original wall is now 0.5 above its level and the twin still 0.2, the twin's
            // inserts rise by 0.3.
            if (!almostEqual(height, before))
                twin->raiseInserts(height - before, {});
        }
    }
}

Err TwinUpdate::run() {
    if (m_areOnFaces) {
        findOwnCarriers(*m_doc, listPlaced(), m_former, &m_hosts, &m_faces);
        std::erase_if(m_faces, [this](const auto& face) { return m_staying.count(face.first) != 0; });
    }
    // Has to precede updateTwins(), because the difference in height can only be read while the
    // twins are still in their former state.
    raiseInserts(m_doc, m_originals, m_twins);
    noteSettings();
    if (const Err err = updateTwins(m_doc, m_originals, &m_twins, m_former))
        return err;
    if (const Err err = takeOver())
        return err;
    if (m_areOnFaces) {
        // Twins with a face of their own need no free plane, since returnToFaces() gives them that
        // face. The free planes of the others join `m_moving`, so that they travel with their
        // twins.
        kvo::Set<ElementId> onFaces = m_staying;
        for (const auto& [twin, face] : m_faces)
            onFaces.insert(twin);
        m_moving.merge(detachFromFaces(m_doc, listPlaced(), onFaces));
    }
    kvo::Set<ElementId> all = m_moving;
    all.insert(m_staying.begin(), m_staying.end());  // furniture on an unchanged slab is already at its height
    const TwinPlacementScope placing;
    if (const Err err = transformToStorey(m_doc, m_moving, m_way, withMembersOfGroups(m_doc, all)))
        return err;
    if (const Err err = returnToFaces(m_doc, listPlaced(), m_way.trf, m_faces))
        return err;
    restoreSettings();
    return Err_Success;
}

TwinIds TwinUpdate::listCarried() const {
    TwinIds twins = listPlaced();
    std::erase_if(twins, [this](const auto& pair) { return m_staying.count(pair.second) != 0; });
    return twins;
}

Err TwinUpdate::findCarriers(bool isRegenerated, bool* waits, TwinIds* hostless) {
    TwinIds originals;
    for (const auto& [original, twin] : listCarried())
        originals[twin] = original;
    for (const auto& [twin, original] : originals) {
        auto* instance = m_doc->getElementAs<Instance>(twin);
        if (!instance)
            continue;
        FindNewHostArgs::IdMap hosts;
        // For an original in wall 1 whose twin has wall 5, the search is given the pair 1 to 5.
        if (const ElementId* own = kvo::find(m_hosts, twin))
            hosts[findHost(*m_doc, m_doc->getElement(original))] = *own;
        FindNewHostArgs args(m_doc, instance, &hosts, nullptr, nullptr);
        args.setOriginals(&originals);
        args.setModifyElementsIfNoHostFound(!hostless);
        if (const Err err = findCarrierAlongPath(instance, &args, m_way.trf, isRegenerated, waits))
            return err;
        // Collected in the first pass only; after a regeneration, a failed search just posts a
        // warning.
        if (hostless && !isRegenerated && args.failedToFindNewHost())
            (*hostless)[twin] = original;
    }
    return Err_Success;
}
