// The height of a storey. Levels are sorted by elevation, then by id.
#pragma once
#include "Kernova/Datums/DatumPlane.h"
#include "Ostrel/Arr.h"

#include <functional>

class Level : public DatumPlane {
    A_CLASS(Level)
public:
    Level() = default;
    Level(ADocument* doc, ElementId requestedId, ElementId typeId, const XYZ& cutVec, const XYZ& from, const XYZ& to,
          const AString& name, double bubbleSize);

    static Level* create(ADocument* doc, ElementId requestedId, ElementId typeId, const XYZ& cutVec, const XYZ& from,
                         const XYZ& to, const AString& name, double bubbleSize, bool withExtents);

    // The height from which "relative" elevations are measured; for mode 0, the project's zero.
    static double getReferenceHeightForRelativeElevation(const ADocument* doc, int mode);

    double getElevation() const;

    // Everything that belongs to the level moves with it. Err_InvalidInput if the elevation is out of range.
    Err setElevation_(double elevation);

    bool hasViews() const { return m_hasViews; }
    void setHasViews(bool value);

private:
    double m_bubbleSize = 0.0;
    bool m_hasViews = false;
};

// Levels of a design option (-2: the main model) and an unplaced owner, lowest first.
void findAllLevels(const ADocument* doc, Arr<ElementId>* levels, ElementId designOption, ElementId unplacedOwner);
ElementId findLowestLevel(const ADocument* doc, ElementId designOption, ElementId unplacedOwner);
// If two levels are equally near, returns the upper one. Null if `mayBe` accepts none.
const Level* findNearestLevel(const ADocument* doc, double height, ElementId designOption, ElementId unplacedOwner,
                              const std::function<bool(const Level&)>& mayBe = nullptr);

// Finds the level for an element at a height. With `forceDefaultOffset`, this is the level nearest to `height -
// defaultOffset`; otherwise the highest level that isn't above it, or the lowest level. `found` is set if the level is
// within the tolerance.
Err findLevelNear(const ADocument* doc, double height, double defaultOffset, double tolerance, bool forceDefaultOffset,
                  ElementId* level, bool* found, ElementId designOption, ElementId unplacedOwner);

// Creates the first level of a new document and its plan view, and returns the view's id.
ElementId addBaseLevelAndPlanView(ADocument* doc, ElementId* level, bool withCeilingPlan);

// Sizes of annotation in feet on paper, by AnnotationSetting. Metric documents use round metric sizes.
double annotationSetting(const ADocument* doc, int setting);
