// A storey height. Levels are listed in order of elevation, equal ones by id.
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

    // What "relative" elevations are measured from: the project's zero for mode 0.
    static double getReferenceHeightForRelativeElevation(const ADocument* doc, int mode);

    double getElevation() const;

    // Refuses with Err_InvalidInput what is not a length; otherwise all that belongs to the level goes along.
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
// Of two levels that are as near, the upper one. Null when none may be it.
const Level* findNearestLevel(const ADocument* doc, double height, ElementId designOption, ElementId unplacedOwner,
                              const std::function<bool(const Level&)>& mayBe = nullptr);

// The level for something at a height. One that must stand at the default offset gets the level from which that comes
// nearest, anything else the highest level that is not above it, or the lowest. `found`: it fits within the tolerance.
Err findLevelNear(const ADocument* doc, double height, double defaultOffset, double tolerance, bool forceDefaultOffset,
                  ElementId* level, bool* found, ElementId designOption, ElementId unplacedOwner);

// The base level of a new document with its plan view (returned); the level's id goes to `level`.
ElementId addBaseLevelAndPlanView(ADocument* doc, ElementId* level, bool withCeilingPlan);

// Sizes of annotation in feet on paper, by AnnotationSetting; metric documents have round metric ones.
double annotationSetting(const ADocument* doc, int setting);
