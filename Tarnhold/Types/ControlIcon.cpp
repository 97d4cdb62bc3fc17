#include "Types/ControlIcon.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

A_CLASS_DEF(ControlIcon, AObject, A_CREATE)
A_FIELDS(ControlIcon, 1, A_F(m_origin), A_F(m_base), A_F(m_viewType), A_F(m_gControlType), A_F(m_commandId),
         A_F(m_bIs2D))

ControlIcon::~ControlIcon() = default;

void ControlIcon::transform(const Trf& trf) {
    m_origin = trf.mapPoint(m_origin);
    m_base = trf.mapVector(m_base);
}
