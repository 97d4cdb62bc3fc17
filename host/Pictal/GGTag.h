// The graphics of a tag within the tagged element.
#pragma once

#include "Pictal/GGroup.h"

class GGTag : public GGroup {
    A_CLASS(GGTag)
public:
    explicit GGTag(bool flag = false) : m_flag(flag) {}

protected:
    GNode* deepCopy_() const override { return new GGTag(*this); }

private:
    bool m_flag;
};
