// Finds the views of a target that correspond to the original views of copies: plans by level, other views by
// direction.
#pragma once

#include "Copying/LevelMatching.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Views/DBView.h"

class ParentMappingForPaste;

inline bool isPlanOfLevel(ViewType::Enum type) { return type == ViewType::FloorPlan || type == ViewType::CeilingPlan; }

struct LevelCutDBViewInfo {
    explicit LevelCutDBViewInfo(ElementId viewId) : m_viewId(viewId) {}
    explicit LevelCutDBViewInfo(const DBView* view);
    bool operator<(const LevelCutDBViewInfo& other) const { return m_viewId < other.m_viewId; }

    ElementId m_viewId;
    ViewType::Enum m_viewType = ViewType::None;
    double m_levelElevation = 0.0;
    XYZ m_origin;
    XYZ m_viewDirs[3];         // right, up, towards the viewer
    ElementId m_levelId;       // for plans
    ElementId m_areaSchemeId;  // for area plans
};

// The first view of this type on a level; -1 if there is none.
ElementId findDBViewByLevel(const ADocument* doc, ViewType::Enum type, ElementId levelId);
// The same, but prefers the plan of the given area scheme, then that of any other one.
ElementId findDBViewByLevelAndAreaScheme(const ADocument* doc, ViewType::Enum type, ElementId levelId,
                                         ElementId areaSchemeId);

// Creates a plan of the level; the name is made unique.
ElementId addPlan(ADocument* doc, ElementId levelId, bool isCeilingPlan, const AString& name, double scale);

// Maps every parent that is one of the copied views and isn't mapped yet. In the document of the cut, views are mapped
// to themselves, plans only if `arePlansKept`. Otherwise plans are found through `levels`. Err_Failure, with a warning,
// if a view has no match.
Err mapDBViewParents(ADocument* doc, const kvo::Set<ElementId>& parents, bool isSameDocument, bool arePlansKept,
                     const kvo::Set<LevelCutDBViewInfo>& views, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping, kvo::Set<ElementId>* newViews = nullptr);
// Call this after the paste: deletes new views that are still empty at the end of the transaction.
void dropEmptyViews(ADocument* doc, const kvo::Set<ElementId>& newViews);
