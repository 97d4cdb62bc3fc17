// Lets inserts cut walls, floors, ceilings and roofs.
#include "Formex/Geometry.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "Wallix/HostObj.h"
#include "Wallix/WallCutoutGStep.h"

namespace {

class HostObjHostHelper : public HostHelper {
public:
    using HostHelper::HostHelper;

    // Without host checks, an element counts as cut as long as it has a cut of the instance. Otherwise, cuts that no
    // longer apply would never be removed.
    bool canBeCut(bool, bool checkGeometry, bool skipHostChecks, const Element* cutter, ElementId* target,
                  bool* allDetailLevels) const override {
        const Element* host = getElement();
        if (target)
            *target = ElementId();
        if (allDetailLevels)
            *allDetailLevels = false;
        if (!host || host == cutter)
            return false;
        const bool isCut = skipHostChecks && cutter && WallCutoutGStepBase::find(host, cutter->getId());
        if (checkGeometry && !isCut && !(host->getGeometry() && host->getGeometry()->hasFaces()))
            return false;
        if (target)
            *target = host->getId();
        return true;
    }

    Err getCorrespondingCutterRefFromCutter(const GeomStep* cutterStep, const GeomRef& ref,
                                            Owner<GeomRef>* cutterRef) const override {
        const auto* cutout = asKindOf<WallCutoutGStepBase>(cutterStep);
        if (!cutout || cutout->getElement() != getElement())
            return Err_NotApplicable;
        int tag = -1;
        if (const Err err = cutout->getCutterTagFromMyTag(ref.getGeomTag(), &tag))
            return err;
        if (cutterRef)
            cutterRef->reset(new GeomRef(cutout->getInsertId(), tag, true, ref.getSubTag()));
        return Err_Success;
    }
};

const HelperImpl::HelperFactory<HostObjHostHelper, HostHelper::FactorySlot> kHostHelpers(HostObj::s_GetARunTimeClass());

}  // namespace
