// Line styles that are hidden in a view, and the graphics that use them.
#pragma once

#include "Ostrel/ElementId.h"

class DBView;
class GNode;

class ExclusionMgr {
public:
    explicit ExclusionMgr(const DBView* view) : m_view(view) {}
    bool isExcluded(ElementId styleId) const;
    bool isVisible(const GNode& node) const;

private:
    const DBView* m_view;
};
