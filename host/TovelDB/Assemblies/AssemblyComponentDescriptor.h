// A stored summary of a member of an assembly. Members are compared by their summaries: assemblies of the same members
// in the same arrangement share a type.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/CellInterface.h"

class AssemblyMemberDifference;
class TrfRange;

struct AssemblyComponentDescriptorType {
    enum Enum : int {
        FamilyInstance = 1,  // descriptor of a family instance
    };
};

class AssemblyComponentDescriptor : public AObject {
    A_CLASS(AssemblyComponentDescriptor)
public:
    ~AssemblyComponentDescriptor() override;

    // Whether the other one describes the same member, moved: by its data, by its geometry, or by both. The range keeps
    // the moves that carry this one onto it; the other outputs, which may be null, tell what made the difference.
    bool compareAndShrinkTrfRange(const AssemblyComponentDescriptor& other, TrfRange& range, bool byData = true,
                                  bool byGeometry = true, bool* onlyPlaceDiffers = nullptr,
                                  Owner<AssemblyMemberDifference>* difference = nullptr) const {
        return compareAndShrinkTrfRange_(other, range, byData, byGeometry, onlyPlaceDiffers, difference);
    }
    AssemblyComponentDescriptorType::Enum getType() const { return getType_(); }
    // An order in which descriptors that can be the same are neighbours.
    bool isLessForCompatibilityOrdering(const AssemblyComponentDescriptor& other,
                                        Owner<AssemblyMemberDifference>* difference = nullptr) const {
        return isLessForCompatibilityOrdering_(other, difference);
    }
    void addDeletionParents(kvo::Set<ElementId>* parents) const { addDeletionParents_(parents); }
    // Err_Failure when the descriptor changed.
    Err updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) { return updateForDeletion_(isDeleted); }

protected:
    void preTouch() const { DataAccessToken(m_owner).preTouchElement(); }

    virtual bool compareAndShrinkTrfRange_(const AssemblyComponentDescriptor& other, TrfRange& range, bool byData,
                                           bool byGeometry, bool* onlyPlaceDiffers,
                                           Owner<AssemblyMemberDifference>* difference) const = 0;
    virtual AssemblyComponentDescriptorType::Enum getType_() const = 0;
    virtual bool isLessForCompatibilityOrdering_(const AssemblyComponentDescriptor& other,
                                                 Owner<AssemblyMemberDifference>* difference) const = 0;
    virtual void addDeletionParents_(kvo::Set<ElementId>*) const {}
    virtual Err updateForDeletion_(const kvo::Closure1<ElementId, bool>&) { return Err_Success; }

private:
    Element* m_owner = nullptr;
};
