/*
 * Defines the classes from Beam.h and lists m_oDriver as Beam's field.
 */
#include "tests/support/Beam.h"

A_CLASS_DEF(BeamDriver, CurveDriver, A_CREATE)
A_FIELDS(BeamDriver, 1)
A_CLASS_DEF(Beam, InsertableInst, A_CREATE)
A_FIELDS(Beam, 1, A_F(m_oDriver))
