// Rewrite the histories of a generator when their meaning changed: each entry is offered once, ascending by id.
#pragma once

#include "Formex/GeomGenerator.h"

class FaceHistUpgrader {
public:
    explicit FaceHistUpgrader(GeomGenerator* generator) : m_generator(generator) {}
    virtual ~FaceHistUpgrader() = default;
    bool go();  // whether anything changed

protected:
    // The keys are in their stored order. Tells whether it changed one.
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

// What only upgrades may do with a generator.
class GeomHistUpgraderAccess {
public:
    static unsigned getVersion(const GeomGenerator& generator) { return generator.m_histVersion; }
    static void setVersion(GeomGenerator* generator, unsigned version) { generator->m_histVersion = version; }
    static void swapFaceHists(GeomGenerator* generator, GeomHistTable& hists) { generator->m_faceHists.swap(hists); }
    static void swapEdgeHists(GeomGenerator* generator, GeomHistTable& hists) { generator->m_edgeHists.swap(hists); }
};
