// The permanent sketch planes of a document by what they stand on and how they lie on it. Seen from its reference a
// plane does not change when the reference moves, so entries stay true. Frames are filed under one number that nearly
// always differs between different ones.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/AppInfo.h"

#include <map>
#include <unordered_map>

class GeomRef;
class SketchPlane;

class SketchPlaneIndex : public AppInfo {
    A_CLASS(SketchPlaneIndex)
public:
    static constexpr int kInfoType = 5001;

    SketchPlaneIndex() = default;
    explicit SketchPlaneIndex(ADocument* doc) : AppInfo(doc) {}

    static SketchPlaneIndex* get(ADocument* doc);
    static SketchPlaneIndex* find(const ADocument* doc);

    ElementId findSame(const SketchPlane& plane) const;

    void insert(const SketchPlane* plane);
    void erase(ElementId id);
    void refile(const SketchPlane* plane);

    // AppInfo
    int getInfoType() const override { return kInfoType; }
    bool copyAppInfoForUndo() const override { return false; }
    void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) override;
    Err onElementAddition(ElementId id, ADocument* doc) override { return onElementReplaced(id, doc); }
    Err onElementSetTransient(ElementId id, ADocument* doc) override { return onElementReplaced(id, doc); }
    Err onElementReplaced(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument*) override;

private:
    struct Key {
        ElementId refElement;
        double number = 0.0;
    };
    static constexpr double kSlack = 1e-7;

    static GeomRef refOf(const SketchPlane& plane);
    static Key keyOf(const SketchPlane& plane);

    // A new one, and that of an opened or copied document, knows no planes yet.
    void complete();

    bool m_isComplete = false;
    std::unordered_map<ElementId, std::multimap<double, ElementId>> m_planes;  // by what they stand on
    std::unordered_map<ElementId, Key> m_keys;
};
