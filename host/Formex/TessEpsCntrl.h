// The tolerances that geometry is made and compared with: 0 for models, 1 ten times finer, for annotations.
#pragma once

class TessEpsCntrl {
public:
    explicit TessEpsCntrl(int type = 0, int /*version*/ = 0) : m_type(type) {}
    int getType() const { return m_type; }
    double getVertexEps() const { return m_type == 1 ? 1e-6 : 1e-5; }      // points closer than this are one
    double getShortCurveEps() const { return m_type == 1 ? 1e-4 : 1e-3; }  // curves below this length are dropped

private:
    int m_type;
};
