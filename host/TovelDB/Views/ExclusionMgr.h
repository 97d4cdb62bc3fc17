// The line styles that are switched off in a view, and with them the graphics drawn in them.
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
