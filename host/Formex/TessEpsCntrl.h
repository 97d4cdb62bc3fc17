// The tolerances for creating and comparing geometry.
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
    }  // closer points count as one
    double getShortCurveEps() const {
        return m_type == TessEpsCntrlType::Annotation ? 1e-4 : 1e-3;
    }  // shorter curves are dropped

private:
    int m_type;
};
