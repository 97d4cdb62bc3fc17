// Assemblies: components that are built together, such as a table with its chairs. Equal ones share a type, wherever
// they stand, and also when one is the mirror image of the other.
//
//     Assembly* dining = Assembly::create(&doc, {table, chair, other});
//     ... after the commit its type is that of all others with the same members in the same arrangement.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/ElementType.h"

class AssemblyComponentDescriptor;
class AssemblyMemberDifference;
class Trf;

class AssemblyType : public ElementType {
    A_CLASS(AssemblyType)
public:
    explicit AssemblyType(ADocument* doc);
    ~AssemblyType() override;

    // What its assemblies are made of, as one of them stands.
    const OwnerArr<AssemblyComponentDescriptor>& getMembers() const { return m_members; }
    void setMembers(OwnerArr<AssemblyComponentDescriptor>& members);  // takes them over

    // Element
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    AssemblyType();

private:
    OwnerArr<AssemblyComponentDescriptor> m_members;
};

class Assembly : public Element {
    A_CLASS(Assembly)
public:
    ~Assembly() override;

    // Null when one of them can't be a member, or is one already.
    static Assembly* create(ADocument* doc, const Arr<ElementId>& ids);
    static bool canBeMember(const ADocument* doc, ElementId id);

    const AssemblyType* getType() const;
    const kvo::Set<ElementId>& getMemberIds() const { return m_memberIds; }
    bool addMember(ElementId id);
    bool removeMember(ElementId id);  // the last one stays: an assembly without members is deleted

    // Whether both have the same members in the same arrangement. If not, the difference is that of two members; null
    // when one assembly has more of them.
    bool isSameAs(const Assembly& other, Owner<AssemblyMemberDifference>* difference = nullptr) const;

    // Shares the type of the first assembly that is equal. Called at each commit that changed one of its members.
    void findType();

    // Element
    const AString& getName(AString* name) const override;  // that of its type
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;  // its members move
    const MoveHelper* getMoveHelper() const override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    Assembly();
    explicit Assembly(ADocument* doc);

private:
    OwnerArr<AssemblyComponentDescriptor> describeMembers() const;
    Arr<Assembly*> getOthersOfType() const;

    kvo::Set<ElementId> m_memberIds;
};
