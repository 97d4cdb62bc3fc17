#define A_SOURCE "Assemblies\\AssemblyMatching"
#include "TovelDB/Assemblies/AssemblyMatching.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"

A_CLASS_DEF(AssemblyComponentDescriptor, AObject, A_ABSTRACT)
A_FIELDS(AssemblyComponentDescriptor, 1)

AssemblyComponentDescriptor::~AssemblyComponentDescriptor() = default;

bool matchAssemblyMembers(const OwnerArr<AssemblyComponentDescriptor>&, const OwnerArr<AssemblyComponentDescriptor>&,
                          TrfRange*, Owner<AssemblyMemberDifference>*) {
    return notBuilt<bool>("matchAssemblyMembers");
}
