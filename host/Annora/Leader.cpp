#include "Annora/Leader.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

A_CLASS_DEF(Leader, AObject, A_CREATE)
A_FIELDS(Leader, 1, A_F(m_head), A_F(m_elbow), A_F(m_end), A_F(m_hasElbow))

Leader::~Leader() = default;

void Leader::setElbow(const XYZ& elbow) {
    m_elbow = elbow;
    m_hasElbow = true;
}

void Leader::transform(const Trf& trf) {
    for (XYZ* point : {&m_head, &m_elbow, &m_end})
        *point = trf.mapPoint(*point);
}

void Leader::move(const XYZ& vector) {
    m_head = m_head + vector;
    m_elbow = m_elbow + vector;
    m_end = m_end + vector;
}
