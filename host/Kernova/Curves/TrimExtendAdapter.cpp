/*
 * Passes on an element's curve driver; write access needs an adapter that was made from a
 * non-const element.
 */
#include "Kernova/Curves/TrimExtendAdapter.h"

#include "TovelDB/Document/Element.h"

TrimExtendAdapter::~TrimExtendAdapter() = default;

const CurveDriver* CurveDrivenElementTrimExtendAdapter::getCurveDriver() const { return m_element->getCurveDriver(); }
CurveDriver* CurveDrivenElementTrimExtendAdapter::getCurveDriverForWrite() {
    return m_writable ? m_writable->getCurveDriverForWrite() : nullptr;
}
