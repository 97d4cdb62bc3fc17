// Brings a copy in line with its originals: another group of the same type, or another member of a row. The copy
// follows in everything except what is its own, such as the levels, hosts and faces that it has at its position.
//
// The order of the steps matters:
//  1. Own hosts and faces are noted first, because twins lose them when they are replaced.
//  2. Twins are created, or replaced with copies of their originals. They are where those are, on their levels.
//  3. The row or group takes them over, and deletes what it no longer has. Until now, other twins depended on that.
//  4. Twins leave the faces of their originals, otherwise they couldn't be moved away from them.
//  5. They are moved to their position, on the matching levels.
//  6. They return to their own faces, which can only be measured from there.
//  7. Settings of the copy are restored before hosts are searched, because its own type may need another host.
//  8. Components without a host of their own find one at their position. Faces and floors can only be found after a
//     regeneration.
#pragma once

#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/TwinCarriers.h"

class Instance;

class TwinUpdate {
public:
    virtual ~TwinUpdate() = default;
    TwinUpdate(const TwinUpdate&) = delete;
    TwinUpdate& operator=(const TwinUpdate&) = delete;

    virtual Err run();  // steps 1 to 7
    // Step 8. It must be called again after a regeneration if `waits` is set. Members of groups that find no host are
    // refused, unless they are collected in `hostless`.
    virtual Err findCarriers(bool isRegenerated, bool* waits, TwinIds* hostless = nullptr);

protected:
    using FormerElements = kvo::Map<ElementId, const Element*>;
    // `former` contains changed originals as they were when their twins matched.
    TwinUpdate(ADocument* doc, const FormerElements& former) : m_doc(doc), m_former(former) {}

    virtual Err takeOver() = 0;  // step 3; adds the twins to be moved to `m_moving`
    // The twins that this update places. Members of repeated groups are placed by their group.
    virtual TwinIds listPlaced() const { return m_twins; }
    virtual TwinIds listCarried() const;  // those that may need another host
    virtual void noteSettings() {}        // of the copy, before they are replaced in step 2
    virtual void restoreSettings() {}     // step 7

    ADocument* const m_doc;
    const FormerElements& m_former;
    kvo::Set<ElementId> m_originals;  // to be created or replaced
    TwinIds m_twins;                  // all that are known, by original; run() adds the new ones
    StoreyTransform m_way;            // from the originals to the copy, with the matching levels
    bool m_areOnFaces = true;         // false if twins stay on the planes of their originals
    kvo::Set<ElementId> m_moving;     // twins to be moved; everything else follows them

    // What is the copy's own. Twins keep their hosts and faces unless their originals have got others.
    kvo::Set<ElementId> m_staying;  // twins that aren't changed
    TwinIds m_hosts;                // by twin
    TwinIds m_faces;                // by twin
};
