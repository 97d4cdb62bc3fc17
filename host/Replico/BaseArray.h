// Repeats elements by one step, a shift or a turn. Member 0 is what was drawn; the others are copies of it, made when
// the count grows and deleted from the end when it shrinks, so that members that stay keep their ids. What is done to
// member 0 later is done to the copies too, at the end of the same change, except for what was set on one alone. When
// it is deleted, the next one takes its place. Members take the walls and floors that they get to.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/Element.h"

#include <cstdint>
#include <memory>

struct ArrayCopy {
    A_RECORD(ArrayCopy)
public:
    int m_place = 1;                         // how many steps from member 0; there are gaps where copies were deleted
    kvo::Map<ElementId, ElementId> m_twins;  // of all that member 0 is made of
    kvo::Set<ElementId> m_leftOut;           // of member 0: what was deleted from the copy alone
};

class BaseArray : public Element {
    A_CLASS(BaseArray)
public:
    static constexpr int kMinCount = 2;
    static constexpr int kMaxCount = 5000;  // more would take minutes

    // Null when the elements cannot be copied, when the count is too small or too large, and for a step straight away
    // from the wall in which one of them stands.
    static BaseArray* create(ADocument* doc, const Arr<ElementId>& ids, const Trf& step, int count);

    int getCount() const { return m_members.size(); }
    const Arr<ElementId>& getMember(int index) const;  // empty, with a warning, for an index outside the array
    const Arr<ArrayCopy>& getCopies() const { return m_copies; }
    const Trf& getStep() const { return m_step; }
    void turnStep(const Trf& way);     // as that turns; a shift changes nothing
    bool hasCopy(ElementId id) const;  // made from something of member 0

    // Refuses with Err_InvalidInput a count below two or above the largest. Fails without change when the copies cannot
    // be made. With a label the parameter changes, and all that follows it.
    Err setCount(int count);
    Err applyCount(int count);  // as the parameter says

    // The integer parameter of the family that the count follows; -1 for none.
    ElementId getCountParam() const { return m_countParamId; }
    void setCountParam(ElementId param);

    // Makes the copies like member 0 if that changed since they were.
    Err updateCopies();
    bool areCopiesBehind() const { return describeFirstMember() != m_firstMember; }
    void leaveOutHolesWithoutTwins();  // older releases did not repeat them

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
    // How far members are from each other, when the step is a shift: a family's parameter can drive it.
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

protected:
    void fieldsReplaced_() override;

private:
    friend class BaseArrayMoveHelper;
    BaseArray() = default;
    BaseArray(ADocument* doc, const Arr<ElementId>& ids, const Trf& step);
    Err addMember();
    double getAngle(XYZ* axis) const;
    // The originals that have changed, as they were when the copies were like them.
    using FormerOriginals = kvo::Map<ElementId, const Element*>;
    void followCarrier(const FormerOriginals& former);
    ElementId findWhatLeftItsWall() const;
    Err updateCopy(int index, const kvo::Set<ElementId>& originals, const FormerOriginals& former);
    kvo::Set<ElementId> listTwins() const;
    void noteOriginals(const kvo::Set<ElementId>& earlierTwins);
    kvo::Set<ElementId> withoutLeftOut(const ArrayCopy& copy, const kvo::Set<ElementId>& originals) const;
    void beginWithNext();
    // BaseArray_Carriers.cpp
    using IdMap = kvo::Map<ElementId, ElementId>;
    Trf getFormerStep(const FormerOriginals& former) const;
    bool hasNewRise(const FormerOriginals& former) const;
    Trf getWayTo(int index, const FormerOriginals& former) const;
    IdMap listTwinsWithoutMembers(int index) const;
    IdMap findOwnHosts(int index, const FormerOriginals& former) const;
    Err bringToPlace(int index, const Trf& way, const IdMap& levels, IdMap ownFaces);
    Err findCarriers(int index, bool isRegenerated, const IdMap& ownHosts);
    Err findCarriersOfAll();
    std::int64_t describeFirstMember() const;

    Arr<Arr<ElementId>> m_members;
    Arr<ArrayCopy> m_copies;         // of member 0: one fewer than members
    std::int64_t m_firstMember = 0;  // its description when the copies were last like it
    Trf m_step;
    XYZ m_axis;  // about which it turned when its angle was last set
    ElementId m_countParamId;
    // For copies that are new in this change their originals as they were copied, by twin.
    kvo::Map<ElementId, std::shared_ptr<const Element>> m_copiedFrom;
    // A change may update copies more than once, as in a raster, where one row follows the other: what the originals
    // were like then counts, and not how they began.
    class EarlierUpdate {
    public:
        EarlierUpdate() = default;
        EarlierUpdate(const ADocument& doc, const kvo::Set<ElementId>& ids);
        void replaceIn(FormerOriginals* former, const ADocument& doc) const;

    private:
        long m_transaction = -1;
        kvo::Map<ElementId, std::shared_ptr<const Element>> m_originals;
    };
    EarlierUpdate m_earlierUpdate;
};
