// A schedule on a sheet, and the data that title block types store about schedules in their family.
#pragma once

#include "Annora/DBViewSchedule.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Families/FamSymRegenData.h"

class ScheduleInstance : public Element {
    A_CLASS(ScheduleInstance)
public:
    // To place it on a sheet, call setOwnerDBViewId.
    ScheduleInstance(ADocument* doc, ElementId scheduleId, const XYZ& point, double rotation = 0.0);
    ~ScheduleInstance() override;
    // Creates an instance on a sheet for a schedule of a title block.
    static ScheduleInstance* createTitleblockRevisionSchedule(ADocument* doc, ElementId sheetId, ElementId scheduleId,
                                                              const XYZ& point, double rotation);

    const DBViewSchedule* getSchedule_() const;
    const XYZ& getPoint() const { return m_point; }  // upper left corner
    double getRotation() const { return m_rotation; }

    // Element
    Err move(const double* vector, Arr<Atom>* atoms) override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    ScheduleInstance();
    Err finishOrGetParents(Arr<Atom>* parents) override;

private:
    ElementId m_scheduleId;
    XYZ m_point;
    double m_rotation = 0.0;
    Owner<FamilyHelper> m_oFamilyHelper;
};

class DBViewScheduleData : public AObject {
    A_CLASS(DBViewScheduleData)
public:
    DBViewScheduleData() = default;
    explicit DBViewScheduleData(const DBViewSchedule& schedule);

    ScheduleSchema m_schema;
    ScheduleData m_data;
    ElementId m_titleTextTypeId;
    ElementId m_headerTextTypeId;
    ElementId m_bodyTextTypeId;
};

class ScheduleInstanceData : public AObject {
    A_CLASS(ScheduleInstanceData)
public:
    explicit ScheduleInstanceData(int schedule = -1, const XYZ& position = XYZ(), double rotation = 0.0)
        : m_schedule(schedule), m_position(position), m_rotation(rotation) {}

    int m_schedule;  // index of the schedule
    XYZ m_position;
    double m_rotation;
};

class AllScheduleInstanceRegenData : public FamSymRegenData {
    A_CLASS(AllScheduleInstanceRegenData)
public:
    const OwnerArr<DBViewScheduleData>& getDBViewScheduleDataArr_() const { return m_schedules; }
    const OwnerArr<ScheduleInstanceData>& getScheduleInstanceDataArr_() const { return m_instances; }
    void add(const DBViewSchedule& schedule, const ScheduleInstance& instance);
    void transform(const Trf& trf) override;

private:
    OwnerArr<DBViewScheduleData> m_schedules;
    OwnerArr<ScheduleInstanceData> m_instances;
    kvo::Map<ElementId, int> m_places;  // indices of the schedules while they are being collected
};
