// The tolerances that geometry is made and compared with.
#pragma once

struct TessEpsCntrlType {
    enum Enum : int {
        Model = 0,
        Annotation = 1,  // ten times finer
    };
};

class TessEpsCntrl {
public:
    explicit TessEpsCntrl(int type = TessEpsCntrlType::Model, int /*version*/ = 0) : m_type(type) {}
    int getType() const { return m_type; }
    double getVertexEps() const {
        return m_type == TessEpsCntrlType::Annotation ? 1e-6 : 1e-5;
    }  // points closer than this are one
    double getShortCurveEps() const {
        return m_type == TessEpsCntrlType::Annotation ? 1e-4 : 1e-3;
    }  // curves below this length are dropped

private:
    int m_type;
};
