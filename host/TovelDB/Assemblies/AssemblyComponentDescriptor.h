// Stored summary of an assembly member. Assemblies share a type if their members have matching summaries in the same
// arrangement.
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
        FamilyInstance = 1,
    };
};

class AssemblyComponentDescriptor : public AObject {
    A_CLASS(AssemblyComponentDescriptor)
public:
    ~AssemblyComponentDescriptor() override;

    // Whether both describe the same member apart from its position, comparing data, geometry or both. Reduces the
    // range to the transforms that map this member onto the other. The other outputs may be null; they report the
    // difference.
    bool compareAndShrinkTrfRange(const AssemblyComponentDescriptor& other, TrfRange& range, bool byData = true,
                                  bool byGeometry = true, bool* onlyPlaceDiffers = nullptr,
                                  Owner<AssemblyMemberDifference>* difference = nullptr) const {
        return compareAndShrinkTrfRange_(other, range, byData, byGeometry, onlyPlaceDiffers, difference);
    }
    AssemblyComponentDescriptorType::Enum getType() const { return getType_(); }
    // Sorts descriptors so that those that may match are adjacent.
    bool isLessForCompatibilityOrdering(const AssemblyComponentDescriptor& other,
                                        Owner<AssemblyMemberDifference>* difference = nullptr) const {
        return isLessForCompatibilityOrdering_(other, difference);
    }
    void addDeletionParents(kvo::Set<ElementId>* parents) const { addDeletionParents_(parents); }
    // Err_Failure if the descriptor has changed.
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
