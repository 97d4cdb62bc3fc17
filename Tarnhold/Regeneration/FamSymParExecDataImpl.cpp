// Defines the stored fields of the requests that regenerate a family, and converts their values to
// the content document's ids. The variants differ in what they hold: one keeps a pointer to the
// family's document, another the document itself.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/FamSymParExecDataImpl.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(FamSymParExecDataImpl, FamSymParExecData, A_ABSTRACT)
A_FIELDS(FamSymParExecDataImpl, 1, A_F(m_bUseArrMembHist), A_F(m_oFamSymProxy), A_F(m_stretchLine), A_F(m_oHiData),
         A_F(m_oReplayItemsHolder), A_F(m_bBuildingReplayListOnly), A_F(m_bMayBeStretchable), A_F(m_bStretchingFailed),
         A_F(m_bFamIsCuttableInSymbol), A_F(m_bResetGeomRefHandles), A_F(m_arrMembHistTable),
         A_F(m_bUpgradeArrMembHist), A_F(m_bTagGeoms), A_F(m_bIncrementalRegen), A_F(m_bIsASlave), A_F(m_dbgString))

A_CLASS_DEF(FamSymParExecDataSingleDoc, FamSymParExecDataImpl, A_CREATE)
A_FIELDS(FamSymParExecDataSingleDoc, 1)

A_CLASS_DEF(FamSymParExecDataMultiDoc, FamSymParExecDataImpl, A_ABSTRACT)
A_FIELDS(FamSymParExecDataMultiDoc, 1, A_F(m_pBigADoc), A_F(m_elemXCopyCores), A_F(m_famParams))

A_CLASS_DEF(FamSymParExecDataSP, FamSymParExecDataMultiDoc, A_CREATE)
A_FIELDS(FamSymParExecDataSP, 1, A_F(m_pFamDoc))

A_CLASS_DEF(FamSymParExecDataMP, FamSymParExecDataMultiDoc, A_CREATE)
A_FIELDS(FamSymParExecDataMP, 1, A_F(m_famDoc))

FamSymParExecDataImpl::FamSymParExecDataImpl() = default;
// Defined here because the header only declares the classes of some owned members, and deleting
// them needs the full types.
FamSymParExecDataImpl::~FamSymParExecDataImpl() = default;
FamSymParExecDataMultiDoc::~FamSymParExecDataMultiDoc() = default;

// If project element 500 is 42 in the content document, a value of 500 becomes 42. Call it once: a
// second call would take 42 for a project id. Core ids of the project are exempt from the strict
// check, which is why the project is needed; without it the values stay unchanged.
void FamSymParExecDataMultiDoc::remapFamilyParams(const kvo::Map<ElementId, ElementId>& big2Small) {
    if (!m_pBigADoc) {
        A_WARN("ADoc pointer is null");
        return;
    }
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__FamSymParExecDataMultiDoc_remapFamilyParams__");
    options.setSignatureId(FAILED_TO_REMAP_ID_REMAP_FAMILY_PARAMS);
    options.setIgnoredIds(isCoreIdOf(m_pBigADoc));
    remapElementIdsStrict(&m_famParams, FamilyParams::s_GetARunTimeClass(), big2Small, options);
}
