// Brings a group in line with another one of its type: one that was modified, or the one from which it is placed.
// Existing members keep their ids.
#pragma once

#include "Kernova/Instances/TwinUpdate.h"

#include <memory>
#include <vector>

class ElementGroup;

class GroupUpdate : public TwinUpdate {
public:
    // `unchanged` lists the indices of members that the modification hasn't affected.
    GroupUpdate(const ElementGroup& group, const ElementGroup& source, const FormerElements& former,
                const kvo::Set<int>& unchanged = {});

    // Members that are higher than their originals, because their hosts are, stay higher by the same amount.
    void keepRises(const kvo::Map<ElementId, double>& rises) { m_rises = rises; }
    Err run() override;
    Err findCarriers(bool isRegenerated, bool* waits) override;
    // When all groups have been updated, because some members may be hosted by another one.
    static Err findAllCarriers(const std::vector<std::unique_ptr<GroupUpdate>>& updates);

protected:
    TwinIds listPlaced() const override;
    Err takeOver() override;
    Err findCarrier(Instance* twin, const TwinIds& originals, bool isRegenerated, bool* waits) override;

private:
    ElementGroup* getGroup() const;
    const ElementGroup& getSource() const;
    const ElementGroup* findFormerGroup(ElementId id) const;
    // Levels
    void followLevels();
    LevelPartners findLevels() const;
    Trf getTransform(const LevelPartners& levels) const;
    // Members
    void findLostMembers();
    void findMembersWithoutOriginal();
    void addWithRemovedMembers(ElementId id, const ElementId* original, TwinIds* kept);
    void listOriginals();
    Err moveInnerGroups();
    void settleNewMembers();
    // Hosts
    TwinIds findFacesInOtherGroups(const TwinIds& twins, const TwinIds& originals) const;

    ElementId m_groupId, m_sourceId;
    kvo::Set<int> m_unchanged;
    kvo::Set<int> m_leftOut;       // members of the source that this group has lost
    Arr<ElementId> m_gone;         // members without original
    kvo::Set<ElementId> m_before;  // members before the update
    kvo::Map<ElementId, double> m_rises;
};
