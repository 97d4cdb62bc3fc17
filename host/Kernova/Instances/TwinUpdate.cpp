#include "Kernova/Instances/TwinUpdate.h"

#include "Kernova/Instances/Instance.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"

Err TwinUpdate::run() {
    if (m_areOnFaces) {
        m_hosts = findOwnHosts(*m_doc, listPlaced(), m_former);
        m_faces = findOwnFaces(*m_doc, listPlaced(), m_former);
        std::erase_if(m_faces, [this](const auto& face) { return m_staying.count(face.first) != 0; });
    }
    if (const Err err = updateTwins(m_doc, m_originals, &m_twins, m_former))
        return err;
    if (const Err err = takeOver())
        return err;
    if (m_areOnFaces) {
        kvo::Set<ElementId> onFaces = m_staying;
        for (const auto& [twin, face] : m_faces)
            onFaces.insert(twin);
        m_moving.merge(detachFromFaces(m_doc, listPlaced(), onFaces));
    }
    kvo::Set<ElementId> all = m_moving;
    all.insert(m_inPlace.begin(), m_inPlace.end());
    if (const Err err = transformToStorey(m_doc, m_moving, m_way, all))
        return err;
    if (const Err err = returnToFaces(m_doc, listPlaced(), m_way.trf, m_faces))
        return err;
    restoreSettings();
    return Err_Success;
}

Err TwinUpdate::findCarriers(bool isRegenerated, bool* waits) {
    TwinIds originals;
    for (const auto& [original, twin] : listPlaced())
        if (!m_staying.count(twin))
            originals[twin] = original;
    for (const auto& [twin, original] : originals)
        if (auto* instance = m_doc->getElementAs<Instance>(twin))
            if (const Err err = findCarrier(instance, originals, isRegenerated, waits))
                return err;
    return Err_Success;
}

Err TwinUpdate::findCarrier(Instance* twin, const TwinIds& originals, bool isRegenerated, bool* waits) {
    return findCarrierOfTwin(twin, originals, m_hosts, m_way.trf, isRegenerated, waits);
}
