/*
 * Supplies the parts of a surface that don't depend on its kind: point and normal queries go
 * through the virtual evaluate(), copies through copy_(), and the rest works on the envelope.
 */
#include "Formex/Surface.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(Surface, AObject, A_ABSTRACT)
A_FIELDS(Surface, 1, A_F(m_envelope))

Owner<Surface> Surface::copy(bool withEnvelope) const {
    Owner<Surface> result(copy_());
    if (!withEnvelope)
        result->unsetEnvelope();
    return result;
}

XYZ Surface::getPoint(UV uv) const {
    XYZ point;
    evaluate(uv, &point);
    return point;
}

XYZ Surface::getNormalAt(UV uv) const {
    XYZ normal;
    evaluate(uv, nullptr, &normal);
    return normal;
}

Err Surface::evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal) const {
    // An empty envelope has no centre, so the outputs stay untouched.
    if (m_envelope.isEmpty())
        return Err_Failure;
    evaluate(0.5 * (m_envelope.getMin() + m_envelope.getMax()), point, normal);
    return Err_Success;
}

Err Surface::getEnvelope(Envelope* envelope) const {
    if (m_envelope.isEmpty())
        return Err_Failure;
    if (envelope)
        *envelope = m_envelope;
    return Err_Success;
}
