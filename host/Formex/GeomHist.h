// The origin of a face, edge or curve: its kind and several keys, which are ids and tags or -1. The same history always
// gets the same id, however often the geometry is rebuilt.
#pragma once

#include <array>
#include <cstddef>

template <int N>
class GeomHist {
public:
    static constexpr int Size = N;
    constexpr GeomHist() { m_keys.fill(-1); }
    explicit GeomHist(const int* keys) {
        for (int i = 0; i < N; ++i)
            m_keys[i] = keys[i];
    }

    constexpr int getType() const { return m_keys[0]; }
    void setType(int type) { m_keys[0] = type; }
    int getKey(int index) const { return m_keys[index]; }  // key 0 is the kind
    void setKey(int index, int key) { m_keys[index] = key; }
    int& operator[](int index) { return m_keys[index]; }
    int operator[](int index) const { return m_keys[index]; }
    const int* data() const { return m_keys.data(); }
    // -1 in the pattern matches anything.
    bool matches(const GeomHist& pattern) const {
        for (int i = 0; i < N; ++i)
            if (pattern.m_keys[i] != -1 && pattern.m_keys[i] != m_keys[i])
                return false;
        return true;
    }
    friend constexpr auto operator<=>(const GeomHist&, const GeomHist&) = default;

protected:
    std::array<int, N> m_keys;
};

class FaceHist : public GeomHist<3> {
public:
    using GeomHist::GeomHist;
    FaceHist() = default;
    FaceHist(int type, int key, int lastKey = -1) { m_keys = {type, key, lastKey}; }
};

class EdgeHist : public GeomHist<4> {
public:
    using GeomHist::GeomHist;
    EdgeHist() = default;
    EdgeHist(int type, int first, int second = -1, int third = -1) { m_keys = {type, first, second, third}; }
};

class CurveHist : public GeomHist<5> {
public:
    using GeomHist::GeomHist;
    CurveHist() = default;
    CurveHist(int type, int first, int second = -1, int third = -1, int fourth = -1) {
        m_keys = {type, first, second, third, fourth};
    }
};
