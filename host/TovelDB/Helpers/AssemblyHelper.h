// How an element takes part in assemblies: whether it can be a member, and the description used to compare members.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/HelperFactory.h"

class AssemblyComponentDescriptor;

class AssemblyHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<AssemblyHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements that can't be in an assembly.
    static Owner<AssemblyHelper> createHelper(Element* element);

    virtual bool canBeComponentOfAssembly_(ElementId /*assemblyId*/) const { return false; }
    virtual Owner<AssemblyComponentDescriptor> createAssemblyComponentDescriptor_() const = 0;
    virtual void getAssemblyComponentDescriptorParents_(Arr<Atom>*) const {}
};
