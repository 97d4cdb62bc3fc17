// Copies a family to another document when a type used as a parameter value is needed there. Includes its members, its
// nested families and everything they refer to.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ElemXCopyCore;
class FamilyBase;
class FamilyParams;

// Packs the family with the given parameter values. Skips the elements in `skipped` and adds the packed ones to it. If
// `cores` is null, nothing is packed.
void addReplicaFamilyToADoc(const ADocument* source, const FamilyBase* family, const FamilyParams& params,
                            kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores);
