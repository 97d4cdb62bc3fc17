// The levels of an instance, for commands that move elements between levels. Instances placed between levels have two,
// all others one.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstHeightHelper"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "FramingEnds/SupportedMembers.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

namespace {

// Treats instances in three ways: between two levels, including columns with a curve driver, on
// one level, and framing whose ends refer to levels. getHeights lists base and top for the first,
// and reference level, start and end for framing. setHeights reads the list by these positions
// without checking its size, so it has to get a list that getHeights returned for the same kind of
// instance.
class FamilyInstanceHeightHelper : public HeightHelper {
public:
    using HeightHelper::HeightHelper;

    // Names no parameters and still reports success, so callers have to check whether the ids are
    // valid.
    Err getHeightParams(bool, ElementId* levelParam, ElementId* offsetParam, double* value) const override {
        *levelParam = *offsetParam = ElementId();
        *value = 0.0;
        return Err_Success;
    }

    // Between two levels, sets the offset. On one level, adds the offset to the elevation.
    Err changeOffset(ADocument*, bool base, double offset) override {
        FamilyInstance& own = instance();
        if (standsBetweenLevels()) {
            const DoubleParameterValue value(offset);
            return own.setParameterValue(base ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM, &value);
        }
        // There is no top on one level. This request, like one for an instance with a free host,
        // is ignored but reported as success.
        if (!base || own.getFreeFamilyHostId().isValid())
            return Err_Success;
        Arr<ElementId> ids;
        own.publicListParams(&ids);
        const ElementId param =
            ids.contains(INSTANCE_ELEVATION_PARAM) ? INSTANCE_ELEVATION_PARAM : INSTANCE_FREE_HOST_OFFSET_PARAM;
        // An instance that lists neither parameter has no offset to change, which isn't an error.
        if (!ids.contains(param))
            return Err_Success;
        const Owner<ParameterValue> current = own.getParameterValue(param);
        if (getErrFromParameterValue(current))
            return A_WARNED(Err_Failure, "getParamDouble() failed");
        // With an elevation of 1.2, an offset of 0.3 gives 1.5. Between two levels the same call
        // would have set the offset to 0.3.
        const DoubleParameterValue value(current->asDouble() + offset);
        const Err err = own.setParameterValue(param, &value);
        if (err)
            A_WARN("setParameterValue(doubleParameterValue) failed");
        return err;
    }

    // Reference 0 is the base and reference 1 the top.
    double getLevelOffset(bool base) const override { return instance().getRefLevelOffset(base ? 0 : 1); }
    bool hasLevels() const override { return standsBetweenLevels() || getNumLevels() > 0; }
    int getNumLevels() const override {
        return standsBetweenLevels() ? 2 : instance().getAssocLevelId().isValid() ? 1 : 0;
    }
    // Between levels, the index is passed on unchecked and has to be 0 or 1.
    ElementId getLevelId(int index) const override {
        if (standsBetweenLevels())
            return instance().getRefId(index);
        return index == 0 ? instance().getAssocLevelId() : ElementId();
    }

    // An instance on one level stays where it is; its height is now measured from the new level.
    Err setLevelId(ADocument* doc, int index, ElementId levelId) override {
        FamilyInstance& own = instance();
        if (standsBetweenLevels())
            own.setRefId(index, levelId);
        // Between levels, index 0 doesn't stop at the reference set above: the associated level is
        // changed along with the base.
        if (index != 0)
            return Err_Success;
        const Level* old = own.getAssocLevel();
        const auto* level = doc->getElementAs<Level>(levelId);
        // If either level is missing, the rise is 0 and the height keeps its number.
        const double rise = old && level ? level->getElevation() - old->getElevation() : 0.0;
        // Has to be read before the level changes, because it is measured from that level. At
        // height 5 above a level at 10, a change to a level at 13 gives 5 - 3 = 2, and the
        // instance stays at 15.
        const double height = own.getHeightAboveLevel();
        own.setAssocLevelId(levelId);
        if (!standsBetweenLevels() && std::abs(rise) > kVecTolerance)
            own.setHeightAboveLevel(height - rise);
        return Err_Success;
    }

    ElementId getScheduledLevelId() const override { return instance().getScheduleOnlyLevelId(); }
    void setScheduledLevelId(ElementId levelId) override { instance().setScheduleOnlyLevelId(levelId, false); }

    Arr<Height> getHeights() const override {
        const FamilyInstance& own = instance();
        if (const StructColumnCurveDriver* column = own.getStructColumnCurveDriver())
            return {{own.getRefId(0), column->getStoredRefLevelOffset(0)},
                    {own.getRefId(1), column->getStoredRefLevelOffset(1)}};
        if (standsBetweenLevels())
            return {{own.getRefId(0), getLevelOffset(true)}, {own.getRefId(1), getLevelOffset(false)}};
        const FamInstCurveDriver* driver = own.getFamInstCurveDriver();
        // An empty list means that there are no heights to keep. It must not be passed to
        // setHeights.
        if (!driver || own.getAssocSketchPlaneId().isValid())
            return {};
        const FamInstStructuralAttachment& ends = driver->attachmentData();
        Arr<Height> heights{{driver->getRefLevelId()}};
        for (const int end : {0, 1})
            heights.push_back({ends.getStoredLevelReference(end), ends.getAttachmentDistance(end)});
        return heights;
    }

    void setHeights(const Arr<Height>& heights) override {
        FamilyInstance& own = instance();
        if (StructColumnCurveDriver* column = own.getStructColumnCurveDriverForWrite()) {
            // The driver keeps a current and a stored offset. Both are written, because getHeights
            // reads the stored one.
            for (const int end : {0, 1}) {
                own.setRefId(end, heights[end].levelId);
                column->setRefLevelOffset(&own, end, heights[end].offset, true);
                column->setStoredRefLevelOffset(&own, end, heights[end].offset);
            }
            return;
        }
        if (standsBetweenLevels())
            return setHeightsOfColumn(heights);
        // Nothing checks the driver for null here; an instance that is neither a column nor
        // between levels needs one.
        own.getFamInstCurveDriverForWrite()->setRefLevelId(&own, heights[0].levelId, false);
        for (const int end : {0, 1})
            setEndOfFraming(end, heights[end + 1]);
    }

    ElementId findCarrier(const kvo::Set<ElementId>& ids) const override { return ::findCarrier(instance(), ids); }

private:
    // The top goes up first and the base goes down first, so that neither passes the other.
    void setHeightsOfColumn(const Arr<Height>& heights) {
        // Both levels are set before the offsets, which are measured from them.
        ADocument* doc = instance().getDocument();
        for (const int end : {0, 1})
            setLevelId(doc, end, heights[end].levelId);
        // If a column from 0 to 3 goes to 4 to 7 on the same levels, the top is set first;
        // otherwise the base would be at 4 while the top is still at 3. If the top doesn't rise,
        // the base is set first.
        const int first = heights[1].offset > getLevelOffset(false) ? 1 : 0;
        for (const int end : {first, 1 - first})
            if (std::abs(heights[end].offset - getLevelOffset(end == 0)) > kVecTolerance)
                changeOffset(doc, end == 0, heights[end].offset);
    }
    // Only free ends of braces keep their heights above levels. Other ends follow what they are joined to.
    void setEndOfFraming(int end, const Height& height) {
        FamilyInstance& own = instance();
        FamInstCurveDriver* driver = own.getFamInstCurveDriverForWrite();
        const auto* level = own.getDocument()->getElementAs<Level>(height.levelId);
        // The level reference is set for joined ends and beams, too. The rest applies to free ends
        // of braces.
        driver->attachmentDataPtrFW()->setLevelReference(&own, end, height.levelId, true);
        if (!level || !isBrace(&own) || driver->isStructJoinedAtEnd(&own, end, false))
            return;
        driver->attachmentDataPtrFW()->setAttachmentDistance(&own, end, height.offset, true);
        // Only z changes: a level at 10 and an offset of 0.5 put the end at 10.5. An end that is
        // already there isn't set again.
        XYZ point = driver->getCurve()->getEnd(end);
        point.z = level->getElevation() + height.offset;
        if (!vecAlmostEqual(point, driver->getCurve()->getEnd(end)))
            CDUtil::setLineEnd(&own, end, point);
    }
    // The cast relies on the registration below, which creates this helper for the class
    // FamilyInstance.
    FamilyInstance& instance() const { return *static_cast<FamilyInstance*>(getElement()); }
    bool standsBetweenLevels() const { return hasLevelRefs(&instance(), true); }
};

const HelperImpl::HelperFactory<FamilyInstanceHeightHelper, HeightHelper::FactorySlot> kFactory(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
