// Gives the trim and extend tools access to the curve of an element.
#pragma once

class CurveDriver;
class Element;

class TrimExtendAdapter {
public:
    virtual ~TrimExtendAdapter();
    virtual const CurveDriver* getCurveDriver() const = 0;
    virtual CurveDriver* getCurveDriverForWrite() = 0;  // null if the adapter is read-only
};

class CurveDrivenElementTrimExtendAdapter : public TrimExtendAdapter {
public:
    explicit CurveDrivenElementTrimExtendAdapter(Element* element) : m_element(element), m_writable(element) {}
    explicit CurveDrivenElementTrimExtendAdapter(const Element* element) : m_element(element) {}
    const CurveDriver* getCurveDriver() const override;
    CurveDriver* getCurveDriverForWrite() override;

private:
    const Element* m_element;
    Element* m_writable = nullptr;
};
