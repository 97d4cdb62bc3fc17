// Repeats elements with a constant step, either a translation or a rotation. Member 0 was drawn; the others are copies
// of it. When member 0 has changed, the copies are updated before the next call of the transaction does its work, or at
// its end:
//
// - Each is replaced with a copy of member 0 and moved by its number of steps. It keeps its ids.
// - Groups are only placed and moved (BaseArray_Groups.cpp). Their members belong to them: they follow modifications,
//   and what one group has lost stays missing there.
// - Settings that users gave to a single copy are restored (ArrayCopy::m_own). Everything else follows member 0.
// - Elements that users deleted from a single copy stay deleted (ArrayCopy::m_leftOut).
// - Each copy keeps its wall, floor or ceiling until it is moved off it, and then gets the one at its new position. On
//   other storeys, it belongs to the levels there.
// - If a wall or another carrier of member 0 has been rotated, the step rotates with it.
//
// Copies can't be moved individually. Members added later fill gaps left by deletions first, except where a group was
// dissolved and its members have stayed; a smaller count deletes members from the end. If member 0 is deleted, the next
// one replaces it, and the others stay as they are.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/FormerElements.h"

#include <cstdint>

class ElementGroup;

struct ArrayCopy {
    A_RECORD(ArrayCopy)
public:
    int m_place = 1;                         // number of steps from member 0; there are gaps after deletions
    kvo::Map<ElementId, ElementId> m_twins;  // for everything that member 0 consists of
    kvo::Set<ElementId> m_leftOut;           // elements of member 0 that were deleted in this copy only
    // The settings that users gave to a single twin. All others follow member 0.
    kvo::Map<ElementId, SettingNames> m_own;
};

class BaseArray : public Element {
    A_CLASS(BaseArray)
public:
    static constexpr int kMinCount = 2;
    static constexpr int kMaxCount = 5000;  // more would take minutes

    // Null if the elements can't be copied, if the count is out of range, or if the step leads away from the wall that
    // contains one of them.
    //
    // In a family, parameters can drive the number of members and the length or angle of the step, but not its
    // direction: treads of stairs can't follow the riser and the going separately. Only a row of nested parts that was
    // drawn within a tilting plane rotates with that plane.
    static BaseArray* create(ADocument* doc, const Arr<ElementId>& ids, const Trf& step, int count);

    int getCount() const { return m_copies.size() + 1; }
    Arr<ElementId> getMember(int index) const;  // empty, with a warning, if out of range
    kvo::Set<ElementId> listMembers() const;    // the elements of all members
    const Arr<ArrayCopy>& getCopies() const { return m_copies; }
    const Trf& getStep() const { return m_step; }
    Trf getWayTo(int index) const;     // from member 0
    void turnStep(const Trf& way);     // has no effect on translations
    bool hasCopy(ElementId id) const;  // whether it is a copy of an element of member 0

    // Err_InvalidInput if the count is out of range. Other failures leave the array unchanged if the copies can't be
    // created. If the array is labelled, the parameter is changed, and everything that depends on it.
    Err setCount(int count);
    Err applyCount(int count);  // sets the value of the parameter

    // The family's integer parameter that controls the count; -1 if there is none.
    ElementId getCountParam() const { return m_countParamId; }
    void setCountParam(ElementId param);

    // Updates the copies if member 0 has changed since the last update.
    Err updateCopies();
    bool areCopiesOutdated() const { return hasNewFirstMemberSince(*this); }
    bool hasNewFirstMemberSince(const BaseArray& before) const { return describeFirstMember() != before.m_firstMember; }
    // Call this before the copies are changed by the row: notes which settings users have changed on them since.
    void noteOwnSettings();
    void upgrade();  // from older versions

    // Element
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    bool constrainsFamily() const override { return true; }
    Err finishOrGetParents(Arr<Atom>* parents) override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    // The distance between members, if the step is a translation. It can be driven by a family parameter.
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    friend class BaseArrayMoveHelper;
    friend class CopyUpdate;
    BaseArray() = default;
    BaseArray(ADocument* doc, const Arr<ElementId>& ids, const Trf& step);
    double getAngle(XYZ* axis) const;
    kvo::Set<ElementId> listTwins() const;
    void deleteTwins(kvo::Set<ElementId> twins);
    void removeCopy(int index);
    bool isDissolved(ElementId group, const kvo::Closure1<ElementId, bool>& isDeleted) const;
    void leaveDissolvedGroups(const kvo::Closure1<ElementId, bool>& isDeleted);
    void beginWithNext();
    static Err followDeletion(BaseArray* row);  // which may be deleted, too
    // BaseArray_Updates.cpp
    Err addMember();
    kvo::Set<ElementId> listOriginals(const kvo::Set<ElementId>& leftOut = {}) const;
    std::int64_t describeFirstMember() const;
    FormerElements getLatestChanges() const;
    void leaveFormerPlaces();
    // BaseArray_Copies.cpp
    Err updateCopy(int index, const kvo::Set<ElementId>& originals, const FormerElements::Map& former);
    Err findCarriersOfAll();
    // BaseArray_Groups.cpp
    bool isOfGroups() const;
    Err addGroups(int index);
    Trf getPlaceOf(const ElementGroup& twin, const ElementGroup& first, int index,
                   const FormerElements::Map& former) const;
    void copySettings(int index, const ElementGroup& first, ElementGroup* group) const;
    Err updateGroups(const FormerElements::Map& former);
    void updateAfterOthers();
    // BaseArray_Settings.cpp
    SettingNames findDifferences(int index, ElementId original, ElementId twin) const;
    void setOwnSettings(int index, ElementId twin, SettingNames names);
    void noteAllDifferences();
    // BaseArray_Step.cpp
    ElementId findCarrier(ElementId* carried, Trf* frame) const;
    void noteCarrier();
    void followCarrier();
    bool hasNewRise(const FormerElements::Map& former) const;  // since the last update

    Arr<ElementId> m_first;  // the elements of member 0
    Arr<ArrayCopy> m_copies;
    kvo::Set<int> m_dissolved;       // places of groups whose members have stayed there
    std::int64_t m_firstMember = 0;  // checksum of member 0 when the copies were last updated
    Trf m_step;
    XYZ m_axis;  // rotation axis when the angle was last set
    // The element that carries the first member, and its frame when the step was last right.
    ElementId m_carrierId;
    Trf m_carrierFrame;
    ElementId m_countParamId;
};
