#include "Pictal/GScreenPlacer.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

A_CLASS_DEF(GScreenPlacer, GGroup, A_CREATE)
A_FIELDS(GScreenPlacer, 1, A_F(m_anchor), A_F(m_mode))

Err GScreenPlacer::transform(const Trf& trf) {
    m_anchor = trf.mapPoint(m_anchor);
    return Err_Success;  // the content keeps its position on the screen
}
