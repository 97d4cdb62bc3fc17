// Carries a family into another document, as a type that a parameter names needs it there: its members, its nested
// families and whatever these refer to.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ElemXCopyCore;
class FamilyBase;
class FamilyParams;

// Packs the family with the given parameter values. What the skip set names is carried already; new ids are entered
// there. Without an array nothing is packed.
void addReplicaFamilyToADoc(const ADocument* source, const FamilyBase* family, const FamilyParams& params,
                            kvo::Set<ElementId>* skipped, OwnerArr<ElemXCopyCore>* cores);
