// Rebuilds the schedules that a placed title block brings with it. TitleBlockScheduleStep either
// reports what it depends on or posts a callback, and the callback does the work later: it deletes
// the schedules made earlier for this instance and creates new ones from the data in the
// instance's type. The instance id links the two halves, since it is written into each new
// schedule and is what the deletion searches for. Schedule views are created once per definition
// and then placed on the owner view as often as the family does.
#define A_SOURCE "Elem\\FamInst"
#include "Regeneration/TitleBlockSchedules.h"

#include "Annora/ScheduleInstance.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Views/DBViewType.h"
#include "Types/FamilySymbol.h"

#include <cmath>
#include <string>

namespace {

// The plain name is tried first, then numbers from 2 up: with "Name" and "Name 2" taken, the
// result is "Name 3".
AString findFreeName(const ADocument* doc) {
    const AString base = StdMessage(ResourceId("String_Family_RevisionScheduleHiddenName", 6107)).getText();
    AString name = base;
    for (int i = 2; DBView::isDuplicateFormattedName(doc, name); ++i)
        name = base + " " + std::to_string(i).c_str();
    return name;
}

class MakeAndDelRevSchedsInTitleBlockCB : public AfterExecutionCallback {
public:
    explicit MakeAndDelRevSchedsInTitleBlockCB(ElementId instance) : m_instanceId(instance) {}

    Err operator()(ADocument* doc) const override {
        const auto* block = doc->getElementAs<FamilyInstance>(m_instanceId);
        // The step checked the block before posting, but it may have been deleted or changed
        // since, so the tests are made again here. The owner view must be valid because the
        // schedules are placed on it.
        if (!block || block->getCategoryId() != OST_TitleBlocks || !block->getOwnerDBViewId().isValid())
            return Err_Success;
        // Old schedules go first in every case, so a transient or dummy block ends up with none
        // and a repeated run doesn't pile up duplicates.
        deleteSchedules(doc);
        if (!block->isTransient() && !block->isDummy())
            makeSchedules(doc, *block);
        return Err_Success;
    }
    // Two callbacks for the same title block do the same work, so the later one can stand for
    // both. The cast isn't checked: earlier must be of this class.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const MakeAndDelRevSchedsInTitleBlockCB&>(earlier).m_instanceId == m_instanceId;
    }

private:
    void deleteSchedules(ADocument* doc) const {
        // The ids are collected before anything is deleted, so that the list of views isn't
        // changed while the loop walks it.
        Arr<ElementId> old;
        for (const DBView* view : doc->getAllDBViews())
            if (const auto* schedule = asKindOf<DBViewSchedule>(view);
                schedule && schedule->getTitleblockInstId_() == m_instanceId)
                old.append(schedule->getId());
        if (!old.empty())
            doc->deleteElementsAndChildren(old);
    }

    void makeSchedules(ADocument* doc, const FamilyInstance& block) const {
        const FamilySymbol* type = block.getComputedSymbol();
        const auto* all = type ? static_cast<const AllScheduleInstanceRegenData*>(type->getUniqueFamSymRegenDataImpl(
                                     AllScheduleInstanceRegenData::s_GetARunTimeClass()))
                               : nullptr;
        if (!all)
            return;
        const OwnerArr<DBViewScheduleData>& schedules = all->getDBViewScheduleDataArr_();
        // Maps an index in the type's schedule data to the view created for it. Instances with the
        // indices 0, 0 and 1 give two schedule views and three placements.
        kvo::Map<int, ElementId> made;
        for (const ScheduleInstanceData* instance : all->getScheduleInstanceDataArr_()) {
            if (!instance) {
                A_WARN("Missing ScheduleInstanceData.");
                continue;
            }
            if (instance->m_schedule < 0 || instance->m_schedule >= schedules.size()) {
                A_WARN("Out of bounds index for DBViewScheduleDataArr.");
                continue;
            }
            const DBViewScheduleData* data = schedules[instance->m_schedule];
            if (!data) {
                A_WARN("Missing DBViewScheduleData.");
                continue;
            }
            // An empty id is inserted first, and isNew tells whether this index is met for the
            // first time. Only then is a view made and its id written over the empty one.
            const auto [schedule, isNew] = made.insert({instance->m_schedule, ElementId()});
            if (isNew)
                schedule->second = makeSchedule(doc, *data);
            // Positions are relative to the title block.
            const Trf& trf = block.getTrf();
            // The rotation is mapped as a direction, not added to the block's angle, so that
            // mirroring is handled too. A rotation of 30 degrees in a block turned by 90 about the
            // vertical axis gives 120; in one mirrored left to right it gives 150.
            const XYZ line = trf.mapVector({std::cos(instance->m_rotation), std::sin(instance->m_rotation), 0});
            ScheduleInstance::createTitleblockRevisionSchedule(doc, block.getOwnerDBViewId(), schedule->second,
                                                               trf.mapPoint(instance->m_position),
                                                               std::atan2(line.y, line.x));
        }
    }

    ElementId makeSchedule(ADocument* doc, const DBViewScheduleData& data) const {
        const ElementId viewType = DBViewType::getDefDBViewTypeId(doc, ViewFamily::Schedule, true);
        if (!viewType.isValid())
            A_WARN("Default DBViewType is not found");
        ScheduleSchema schema = data.m_schema;
        // Marks the schedule as belonging to this instance, so that deleteSchedules can find it at
        // the next run.
        schema.setTitleBlockId_(m_instanceId);
        Owner<DBViewSchedule> schedule(new DBViewSchedule(viewType, doc, schema, data.m_data));
        schedule->setTextTypeIds(data.m_titleTextTypeId, data.m_headerTextTypeId, data.m_bodyTextTypeId);
        // The name is chosen while the schedule is still outside the document, and the schedule is
        // added at once afterwards, so the next call of findFreeName can take its name into
        // account.
        schedule->setName_(findFreeName(doc));
        return doc->addElement(schedule.release());
    }

    ElementId m_instanceId;
};

}  // namespace

Err TitleBlockScheduleStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* block = doc->getElementAs<FamilyInstance>(getElementId());
    if (!block || block->getCategoryId() != OST_TitleBlocks)
        return Err_Success;
    // A non-null array means that only the dependencies are wanted, so nothing is executed.
    // Otherwise the work is posted, and only for a block that belongs to a view.
    if (parents)
        parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
    else if (block->isElementViewSpecific())
        doc->postAfterExecutionCallback(new MakeAndDelRevSchedsInTitleBlockCB(getElementId()), nullptr);
    return Err_Success;
}
