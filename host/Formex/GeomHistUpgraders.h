// Convert a generator's histories after their meaning has changed. Each entry is passed once, in order of id.
#pragma once

#include "Formex/GeomGenerator.h"

class FaceHistUpgrader {
public:
    explicit FaceHistUpgrader(GeomGenerator* generator) : m_generator(generator) {}
    virtual ~FaceHistUpgrader() = default;
    bool go();  // returns whether anything was changed

protected:
    // The keys are in stored order. Returns whether one was changed.
    virtual bool upgradeHist(int id, int type, int* key, int* lastKey) = 0;
    GeomGenerator* m_generator;
};

class EdgeHistUpgrader {
public:
    explicit EdgeHistUpgrader(GeomGenerator* generator) : m_generator(generator) {}
    virtual ~EdgeHistUpgrader() = default;
    bool go();

protected:
    virtual bool upgradeHist(int id, int type, int* first, int* second, int* third) = 0;
    GeomGenerator* m_generator;
};

// Access to parts of a generator that only upgrades may change.
class GeomHistUpgraderAccess {
public:
    static unsigned getVersion(const GeomGenerator& generator) { return generator.m_histVersion; }
    static void setVersion(GeomGenerator* generator, unsigned version) { generator->m_histVersion = version; }
    static void swapFaceHists(GeomGenerator* generator, GeomHistTable& hists) { generator->m_faceHists.swap(hists); }
    static void swapEdgeHists(GeomGenerator* generator, GeomHistTable& hists) { generator->m_edgeHists.swap(hists); }
};
