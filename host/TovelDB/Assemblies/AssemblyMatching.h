// Finds out whether two assemblies are the same.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Assemblies/AssemblyMemberDifference.h"

class AssemblyComponentDescriptor;
class TrfRange;

// Pairs the members of both lists. The range keeps the moves that carry all of the first onto those of the second.
bool matchAssemblyMembers(const OwnerArr<AssemblyComponentDescriptor>& first,
                          const OwnerArr<AssemblyComponentDescriptor>& second, TrfRange* range,
                          Owner<AssemblyMemberDifference>* difference = nullptr);
