// Finds permanent sketch planes by their reference and their position relative to it. That position doesn't change when
// the reference moves, so entries stay valid. Frames are hashed to a single number.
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

    ElementId findSame(const SketchPlane& plane, ElementId groupId) const;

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

    // The index is empty after creation and after a document was opened or copied.
    void complete();

    bool m_isComplete = false;
    std::unordered_map<ElementId, std::multimap<double, ElementId>> m_planes;  // by reference
    std::unordered_map<ElementId, Key> m_keys;
};
