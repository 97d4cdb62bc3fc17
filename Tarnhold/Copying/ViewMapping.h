// Finds the views of a target that stand for those in which copies were drawn: plans by their levels, others by the
// direction in which they look.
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
    XYZ m_viewDirs[3];         // right, up, towards the eye
    ElementId m_levelId;       // of a plan
    ElementId m_areaSchemeId;  // of a plan of areas
};

// The first view of a type on a level; -1 when there is none.
ElementId findDBViewByLevel(const ADocument* doc, ViewType::Enum type, ElementId levelId);
// The same, but rather the plan of a scheme of areas, or of another one, when a scheme is given.
ElementId findDBViewByLevelAndAreaScheme(const ADocument* doc, ViewType::Enum type, ElementId levelId,
                                         ElementId areaSchemeId);

// A new plan of the level, by that name or one like it.
ElementId addPlan(ADocument* doc, ElementId levelId, bool isCeilingPlan, const AString& name, double scale);

// Enters a view for every parent that is one of the copied views and has none yet. In the document of the cut they
// stand for themselves, plans only when they are to be kept. The levels say where plans go. Err_Failure when a view
// finds none; a warning says so.
Err mapDBViewParents(ADocument* doc, const kvo::Set<ElementId>& parents, bool isSameDocument, bool arePlansKept,
                     const kvo::Set<LevelCutDBViewInfo>& views, const LevelCutLevelInfoSet& levels,
                     ParentMappingForPaste* mapping, kvo::Set<ElementId>* newViews = nullptr);
// After the paste: new views into which nothing came go at the end of the transaction.
void dropEmptyViews(ADocument* doc, const kvo::Set<ElementId>& newViews);
