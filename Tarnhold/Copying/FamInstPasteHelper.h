// Determines which elements are copied with an instance and which ones the target must supply, and updates the pasted
// instance.
#pragma once

#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Transactions/FailureDefinition.h"

// Declares the paste helper of a family instance, through which the general code for cutting and
// pasting reaches it by virtual calls. Before the cut, it is asked whether copying is allowed and
// which elements are needed; afterwards it gives the copy its new hosts and updates it. The
// queries are mostly const and hand their results to sets owned by the caller, while the steps
// after the paste take the target document and may change the instance.
class FamilyInstance;
class XYZ;

// Belongs to one instance, which hands it out through getPasteHelper. Callers use it as a
// PasteHelper, so a changed signature must still match the base class; override makes the compiler
// check this.
class FamilyInstancePasteHelper : public PasteHelper {
public:
    explicit FamilyInstancePasteHelper(FamilyInstance* instance);

    // Copied and supplied elements (FamInstPasteHelper.cpp)
    void addDesiredRefs(kvo::Set<ElementId>* ids) override;
    void addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs& args) const override;
    // The second set may be null, which means no restriction for the elements joined to a column.
    bool addRequiredElementsForPropagation(const ADocument* doc, ElementId propagation,
                                           const kvo::Set<ElementId>& first, const kvo::Set<ElementId>* second,
                                           const kvo::Set<Atom>* atoms, kvo::Set<ElementId>* out) const override;
    bool canParticipateInDBViewBasedCutting() const override;
    // Fills in the insertion level only for structural columns with level references and a type
    // that has a family. In other cases info is left as it was, so callers must initialise it.
    void getCopyPointAndInsertionLevel(CopyPointAndInsertionLevelInfo* info) const override;
    Owner<const CopyWatchHelper> getCopyWatchHelper() const override;
    ElementId getSketchPlaneParentId() const override;
    // Reports success in every case.
    Err setSketchPlaneParentId(ElementId id) override;

    // Replacing placeholders with new hosts (FamInstPasteHelper_Hosts.cpp)
    Err replaceDummyParents(ADocument* doc, const kvo::Set<ElementId>& dummies, FindNewHostArgs* args) override;

    // After the paste (FamInstPasteHelper_Afterwards.cpp)
    Err updateAfterPasteInto(ADocument* doc, const kvo::Set<ElementId>& copied, const kvo::Set<ElementId>& others,
                             UpdateAfterPasteArgs* args) override;
    // DBViewCutEnv::moveToNewPlane calls this with a null cutting and possibly a null view. It
    // treats Err_NotApplicable as harmless, but any other error ends the paste into the view.
    Err updateForPasteInView(ADocument* doc, const DBView* view, ElementCutting* cutting,
                             const kvo::Set<ElementId>& pasted, const Trf* trf,
                             const UpdateForPasteArgs* args) override;
    void preserveDataOnReplace(const Element* replaced, const kvo::Map<ElementId, ElementId>& newIds) override;

protected:
    bool canCopyInternal(const PickPredicate& picked, ResourceId* message, const ElementCuttingOptions& options,
                         CanCopyArgs* args) const override;
    ElementId getSymbolIdToBeReplacedWithMasterOnPasteImpl() const override;

private:
    // The result is a pointer and has to be tested before it is passed on to the methods below
    // that take the source by reference.
    const FamilyInstance* getSource(const ADocument* doc, const FindNewHostArgs& args) const;
    void attachToOthers(ADocument* doc, const FindNewHostArgs& args);
    void connectCopyToSystems(ADocument* doc, const FamilyInstance& source) const;
    void findCarrier(ADocument* doc, const FamilyInstance* source, const kvo::Set<ElementId>& dummies,
                     FindNewHostArgs* args);
    void findFreeHost(ADocument* doc, FindNewHostArgs* args);
    void findWorkPlane(ADocument* doc, FindNewHostArgs* args);
    void findFace(ADocument* doc, const FamilyInstance& source);
    void findFaceForLine(ADocument* doc, const FamilyInstance& source);
    void findFaceWithoutOriginal(ADocument* doc, const FindNewHostArgs& args);
    void findHost(ADocument* doc, FindNewHostArgs* args);
    void findCarrierAlongPath(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args);
    void findSlabAlongPath(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args);
    void findWallAlongPath(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args);
    void findFaceAlongPath(ADocument* doc, const FamilyInstance& source);
    void findGroundAlongPath(ADocument* doc, const FamilyInstance& source, const FindNewHostArgs& args);
    void placeOnGround(ADocument* doc, const FamilyInstance& source, const XYZ& due, const FindNewHostArgs& args);
    void replaceLevelsOfFraming(const FindNewHostArgs& args);
    void returnToFace(ADocument* doc, const FamilyInstance& source, FindNewHostArgs* args);
    void reportLost(ADocument* doc, FindNewHostArgs* args);
    void report(ADocument* doc, const FailureDefinitionId& warning, const FailureDefinitionId& error,
                const AString& text, FindNewHostArgs* args);

    // Not owned, and set once by the constructor. The methods use it without a null test, so it
    // must be valid for as long as the helper is in use.
    FamilyInstance* m_instance;
};

// Whether the host refers back to the instance, which it does if the instance cuts it.
bool instanceNeedsTwoWayRef(const ADocument* doc, const FamilyInstance* instance);
// Adjusts the height above the level if the new host is at a different height from the old one.
void updateElevationAfterPaste(ADocument* doc, FamilyInstance* instance, ElementId newHost,
                               const FindNewHostArgs* args);
