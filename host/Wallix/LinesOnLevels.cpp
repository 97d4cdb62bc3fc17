// Moves the location lines of walls with their levels. The solids follow the levels anyway, but new windows are
// positioned by the line.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/VWall.h"

namespace {

// False if the line was moved as well, or the wall was assigned to the level in this change.
bool keptItsLine(const VWall& wall, const FormerElements& former) {
    const auto* before = findFormer<VWall>(former, *wall.getDocument(), wall.getId());
    return before && before->getCurve() && before->getBaseLevelId() == wall.getBaseLevelId() &&
           almostEqual(before->getCurve()->getEnd(0).z, wall.getCurve()->getEnd(0).z);
}

void followLevels(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    for (const auto& [id, before] : former) {
        const auto *level = doc->getElementAs<Level>(id), *was = asKindOf<Level>(before);
        const double rise = level && was ? level->getElevation() - was->getElevation() : 0.0;
        if (almostEqual(rise, 0.0))
            continue;
        for (const ElementId user : ElemDepFunctions::getUsers(doc, id, VWall::s_GetARunTimeClass()))
            if (auto* wall = doc->getElementAs<VWall>(user);
                wall->getCurve() && wall->getBaseLevelId() == id && keptItsLine(*wall, former))
                wall->getCurveDriverForWrite()->getCurveForWrite(wall)->move({0.0, 0.0, rise});
    }
}
const RegisterSettledCheck kFollowLevels(followLevels, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
