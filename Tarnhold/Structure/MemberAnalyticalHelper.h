// Computes the analytical lines of beams, braces and columns. Each starts out as the line that the member was drawn
// with. Ends supported by another member are extended to that member's line even where the solids stop short, so that
// the lines of a frame meet.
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
    // The member that supports an end, or null for a free end. `isInRing`: that member is itself supported, directly or
    // indirectly, by this one, so neither can wait for the other's line.
    struct Support {
        const FamilyInstance* member = nullptr;
        bool isInRing = false;
    };
    std::array<Support, 2> findSupports() const;
};
