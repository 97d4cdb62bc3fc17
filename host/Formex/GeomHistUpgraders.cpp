/*
 * Runs each stored history through upgradeHist and collects the results under unchanged ids in a
 * new table. It is swapped in after the last row, so until then the generator still answers with
 * the old histories.
 */
#include "Formex/GeomHistUpgraders.h"

bool FaceHistUpgrader::go() {
    bool anyChanged = false;
    GeomHistTable upgraded(FaceHist::Size);
    for (int row = 0; row < m_generator->getFaceHists().size(); ++row) {
        FaceHist hist(m_generator->getFaceHists().getKeys(row));
        int id = m_generator->getFaceHists().getId(row);
        // Not a short-circuit "or": later entries must be upgraded even after one has changed.
        anyChanged |= upgradeHist(id, hist.getType(), &hist[1], &hist[2]);
        upgraded.set(id, hist.data());
    }
    GeomHistUpgraderAccess::swapFaceHists(m_generator, upgraded);
    return anyChanged;
}

bool EdgeHistUpgrader::go() {
    bool anyChanged = false;
    GeomHistTable upgraded(EdgeHist::Size);
    for (int row = 0; row < m_generator->getEdgeHists().size(); ++row) {
        EdgeHist hist(m_generator->getEdgeHists().getKeys(row));
        int id = m_generator->getEdgeHists().getId(row);
        anyChanged |= upgradeHist(id, hist.getType(), &hist[1], &hist[2], &hist[3]);
        upgraded.set(id, hist.data());
    }
    GeomHistUpgraderAccess::swapEdgeHists(m_generator, upgraded);
    return anyChanged;
}
