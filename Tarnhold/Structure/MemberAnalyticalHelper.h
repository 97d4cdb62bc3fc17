// The lines by which beams, braces and columns are analysed. They begin as the line along which the member was drawn;
// an end that hangs on another member is led to that member's line, also where the solids stop short, so that the lines
// of a frame meet.
#pragma once

#include "Structure/FamInstAnalyticalHelper.h"

#include <array>

class MemberAnalyticalHelper : public FamInstAnalyticalHelper {
public:
    using FamInstAnalyticalHelper::FamInstAnalyticalHelper;

    Err regen(AnalyticalRegenHelper* watcher, GeomStep* step) override;
    void getGStepParents(Arr<Atom>* parents) const override;
    Owner<GCurve> getProjectedAnalyticalModel() const override;
    bool getPlane(AnalyticalDirection::Enum direction, ElementId* plane) const override;
    bool setPlane(AnalyticalDirection::Enum direction, ElementId plane) override;
    bool hasRigidLinksOption(AnalyticalRigidLinksOption::Enum option) const override;
    AnalyticalRigidLinksOption::Enum getRigidLinksOption() const override;
    void setRigidLinksOption(AnalyticalRigidLinksOption::Enum option) override;

private:
    // For each end the member that it hangs on, null for a free end; and whether that one hangs, directly or through
    // others, on this one. Then neither can wait for the line of the other.
    struct Support {
        const FamilyInstance* member = nullptr;
        bool isInRing = false;
    };
    std::array<Support, 2> findSupports() const;
};
