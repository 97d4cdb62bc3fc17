// Assemblies: components that are built together, such as a table with its chairs. Equal assemblies share a type,
// wherever they are, including mirrored ones.
//
//     Assembly* dining = Assembly::create(&doc, {table, chair, other});
//     ... after the commit, it has the same type as all assemblies with the same members and arrangement.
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

    // The members of one of its assemblies, which is used as a reference.
    const OwnerArr<AssemblyComponentDescriptor>& getMembers() const { return m_members; }
    void setMembers(OwnerArr<AssemblyComponentDescriptor>& members);  // takes ownership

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

    // Null if an element can't be a member, or already is one.
    static Assembly* create(ADocument* doc, const Arr<ElementId>& ids);
    static bool canBeMember(const ADocument* doc, ElementId id);

    const AssemblyType* getType() const;
    const kvo::Set<ElementId>& getMemberIds() const { return m_memberIds; }
    bool addMember(ElementId id);
    bool removeMember(ElementId id);  // fails for the last member, because an assembly without members is deleted

    // Whether both have the same members and arrangement. If not, `difference` is that of two members, or null if one
    // assembly has more members.
    bool isSameAs(const Assembly& other, Owner<AssemblyMemberDifference>* difference = nullptr) const;

    // Uses the type of the first equal assembly. Called for each commit that has changed a member.
    void findType();

    // Element
    const AString& getName(AString* name) const override;  // name of its type
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;  // moves its members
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
