#include "Types/FamSubInstDescriptor.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"

A_CLASS_DEF(FamSubInstGStepAdder, AObject, A_ABSTRACT)
A_FIELDS(FamSubInstGStepAdder, 1)
A_RECORD_DEF(FamSubInstDescriptor)
A_FIELDS(FamSubInstDescriptor, 2, A_F(m_oGCurve), A_F(m_oGStepAdder), A_F(m_refs), A_F(m_instParams), A_F(m_relTrf),
         A_F(m_masterSymId), A_F(m_visibility), A_F(m_eStructType), A_F(m_bFlippedX), A_F(m_bFlippedY))

FamSubInstGStepAdder::~FamSubInstGStepAdder() = default;

FamSubInstDescriptor::FamSubInstDescriptor() = default;
FamSubInstDescriptor::FamSubInstDescriptor(FamSubInstDescriptor&&) noexcept = default;
FamSubInstDescriptor& FamSubInstDescriptor::operator=(FamSubInstDescriptor&&) = default;
FamSubInstDescriptor::~FamSubInstDescriptor() = default;

void FamSubInstDescriptor::mirror(const Trf& trf) {
    m_relTrf = trf * m_relTrf * trf;  // stays free of mirroring: the flip says it instead
    m_bFlippedY = !m_bFlippedY;
    if (m_oGCurve)
        m_oGCurve->transform(trf);
}
