/*
 * Notes the ends of the beams in all copies on construction, and later detaches what has stayed
 * behind at the ends of those that moved. The object must therefore be created before the copies
 * change, and detachRemainingEnds() called afterwards. Beams are kept by id and looked up again,
 * so one deleted in between is skipped.
 */
#include "Replico/EndsOfCopies.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Document/ADocument.h"

EndsOfCopies::EndsOfCopies(ADocument* doc, const Arr<ArrayCopy>& copies) : m_doc(doc) {
    for (const ArrayCopy& copy : copies)
        for (const auto& [original, id] : copy.m_twins)
            if (const CurveDriver* driver = findDriver(id))
                driver->getEnds(&m_ends[id].ends[0], &m_ends[id].ends[1]);
}

void EndsOfCopies::detachRemainingEnds(const kvo::Set<ElementId>& members) const {
    // Twins of every copy count as moved, in addition to the given members.
    const kvo::Closure1<ElementId, bool> isMovedToo = [&](ElementId id) {
        return members.count(id) || m_ends.count(id);
    };
    for (const auto& [id, before] : m_ends) {
        const CurveDriver* driver = findDriver(id);
        XYZ now[2];
        if (driver && !driver->getEnds(&now[0], &now[1]))
            ::detachRemainingEnds(m_doc, id, before.ends, now, isMovedToo);
    }
}

// Only for beams: walls handle their own corners.
const CurveDriver* EndsOfCopies::findDriver(ElementId id) const {
    const auto* member = m_doc->getElementAs<Instance>(id);
    return member ? member->getCurveDriver() : nullptr;
}
