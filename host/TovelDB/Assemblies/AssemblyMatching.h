// Determines whether two assemblies are the same.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"

class AssemblyComponentDescriptor;
class TrfRange;

// Pairs the members of both lists. Reduces the range to the transforms that map all members of the first list onto
// those of the second.
bool matchAssemblyMembers(const OwnerArr<AssemblyComponentDescriptor>& first,
                          const OwnerArr<AssemblyComponentDescriptor>& second, TrfRange* range,
                          Owner<AssemblyMemberDifference>* difference = nullptr);
