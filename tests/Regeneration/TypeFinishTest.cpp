// How a type is built from the contributions of its family's members.
#include "Formex/Plane.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/BoardFamily.h"
#include "tests/Formex/Samples.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using Bit = FamElemVisibility::Bit;

// Plays the last stage of a type's regeneration with contributions that the tests choose
// themselves. startRun makes an empty result, then gather, addSolid or direct calls on args() fill
// it, and finish passes it to regenFinish, which stores it in the type, where the checks read it.
// The result is replaced by each startRun, but the type, the table and the request live through
// the whole test, so a test with several runs must set or clear what it needs there.
struct TypeFinishTest : BoardFamily {
    // Types are added and deleted inside this transaction, so nothing is regenerated automatically.
    Transaction trial{{}, &doc, "Trial"};
    // Members are initialised in the order of their declaration, so the transaction is already
    // open when the type is added.
    FamilySymbol* type = addType(false);
    FamSymParExecDataSingleDoc request;
    Owner<FamSymParExecResultImpl> result;

    TypeFinishTest() {
        table->setIsModel(true);
        request.m_bTagGeoms = true;
        startRun();
    }
    FamilySymbol* addType(bool mirrored, ElementId master = ElementId()) {
        auto* added = new FamilySymbol(table, master, mirrored, false);
        doc.addSymbol(added, ElementId());
        return added;
    }
    // Drops the contributions and the error status of the previous run. Without it, a second
    // finish would get the solids of both runs.
    void startRun() {
        result.reset(new FamSymParExecResultImpl);
        result->m_oHiData.reset(new FamSymRegenArgsHiData);
    }
    FamSymRegenArgsHiData& args() { return *result->m_oHiData; }

    // Asks each member of the family that has a helper for its real contribution. The index is set
    // before the call because the helper gets nothing but the arguments, and the contribution must
    // be traceable to its member. Codes up to Err_NotApplicable are accepted.
    void gather() {
        for (const auto& [id, index] : table->getContents())
            if (FamilyHelper* helper = doc.getElement(id)->getFamilyHelper()) {
                args().m_memberIdx = index;
                EXPECT_LE(helper->generateModelGNodes4FamSym(&args()), Err_NotApplicable);
            }
    }
    // Contributes a box as if the given member had made it. Each call has its own tag generator,
    // so tags of different solids can coincide and only the member tells them apart. The optional
    // solid below stands for the part under a plan's cut plane.
    void addSolid(int member, const XYZ& min, const XYZ& max, const FamElemVisibility& visibility,
                  ElementId material = ElementId(), Owner<Geometry> below = nullptr) {
        args().m_memberIdx = member;
        LocalGeomGenerator ids;
        Owner<Geometry> solid = box(min, max, &ids);
        // The boxes must be extended before the solid is moved into the arguments, since the
        // pointer is empty afterwards.
        solid->addToBBox(&args().m_outline);
        solid->addToBBox(&args().m_modelBox);
        args().appendSolid(std::move(solid), std::move(below), nullptr, visibility, material);
    }
    // regenFinish works on a writable step of the type. The id of the first element step is read
    // from the constant list and then looked up again for writing.
    void finish(FamilySymbol* finished) {
        const int step = finished->getGeomSteps().getGList(GStepType::Element)[0]->getId();
        finished->regenFinish(finished->getGeomStepsForWrite().findGStepForWrite(step), &request, result.get());
    }
    void finish() { finish(type); }

    // Lists the solids a 3D view would show, in the order in which they are drawn, so that tests
    // can check the order as well. The default level 3 is the finest one the tests use.
    static std::vector<double> volumes(const FamilySymbol* shown, int detailLevel = 3) {
        Arr<const Geometry*> solids;
        const GFilterTestData view(ViewType::ThreeD, nullptr, nullptr, false, detailLevel);
        parseForGeometry(shown->getGRep(), view, &solids);
        std::vector<double> all;
        for (const Geometry* solid : solids)
            all.push_back(solid->computeVolume());
        return all;
    }
    // The tags are listed in face order, so equal lists mean that a reference to a face finds the
    // same face again. The type must have a geometry.
    static std::vector<int> facesOf(const FamilySymbol* shown) {
        std::vector<int> ids;
        const Geometry* solid = shown->getGeometry();
        for (int i = 0; i < solid->getNumFaces(); ++i)
            ids.push_back(solid->getFace(i)->getTag());
        return ids;
    }
};

TEST_F(TypeFinishTest, TypeHasTheShapeOfItsFamily) {
    left->setReferenceName(FamilyPredefRef::Left);
    // A strong reference without a named side has no predefined slot, so its face is appended
    // after the kNumRefFaces fixed ones.
    right->setReferenceName(FamilyPredefRef::StrongReference);
    std::vector<int> faces;
    // The second run builds the same shape again. Its faces must get the tags of the first, or
    // references to the type would be lost.
    for (int run = 0; run < 2; ++run) {
        startRun();
        gather();
        args().m_defaultParams.reset(new FamilyParams);
        // The drawn box is 3 wide, so 3.5 can only come from these parameters.
        args().m_defaultParams->addParam(&doc, FURNITURE_WIDTH, 3.5);
        finish();
        EXPECT_THAT(volumes(type), ElementsAre(testing::DoubleNear(6, 1e-9)));
        EXPECT_EQ(type->getOutline(), Outline({0, 0, 0}, {3, 2, 1}));
        Outline drawn;
        EXPECT_TRUE(type->Element::getBBox(&drawn));
        EXPECT_EQ(drawn, type->getOutline());
        ParamStorage width;
        EXPECT_EQ(type->getParams().getParam(&doc, FURNITURE_WIDTH, &width), Err_Success);
        EXPECT_EQ(width.getDbl(), 3.5) << "what the family has worked out";

        const Face* leftFace = type->getRefFace(FamilyPredefRef::Left);
        EXPECT_TRUE(type->isStrongRef(GeomRef(type->getId(), leftFace->getTag())));
        EXPECT_FALSE(leftFace->isHidden());
        EXPECT_EQ(type->getGeometryFromId(leftFace->getTag()), leftFace);
        EXPECT_EQ(type->getStrongRefs().size(), 2u);
        EXPECT_EQ(type->getNumRefFaces(), FamilySymbol::kNumRefFaces + 1) << "the right plane";
        if (!run)
            faces = facesOf(type);
        EXPECT_EQ(facesOf(type), faces);
        // Clears the graphics so that the next run can't pass with those of this one.
        type->setSharedGRep({});
    }
}

TEST_F(TypeFinishTest, MirroredTypeIsAMirrorImageOfItsMaster) {
    FamilySymbol* mirrored = addType(true, type->getId());
    // Both types get the same contributions, in the coordinates of the family. Only finishing the
    // second one mirrors them, by changing the sign of y: the box from y = 0 to 2 ends up between
    // -2 and 0.
    for (FamilySymbol* each : {type, mirrored}) {
        startRun();
        gather();
        args().m_memberIdx = 77;
        // The rectangle starts at (0, 1, 0) and cuts along +y. In the mirrored type it starts at
        // (0, -1, 0) and cuts along -y.
        args().appendCut(rectangle(0, 1, 1, 2), {0, 1, 0}, -1, false, false);
        args().appendPlanar(Owner<GNode>(new GLine({0, 1, 0}, {1, 1, 0})), FamElemVisibility(false), 2);
        args().m_planarNodes[0]->setTag(77);
        args().m_lightTrfs.push_back(Trf::translation({0, 2, 1}));
        (*args().getTempInstData())[5].m_relTrf = Trf::translation({0, 2, 0});
        args().getControlIconArr()->append(new ControlIcon({1, 2, 0}, {0, 1, 0}, 1, 0, 5, false));
        finish(each);
    }
    EXPECT_EQ(volumes(mirrored), volumes(type));
    EXPECT_EQ(facesOf(mirrored), facesOf(type));
    EXPECT_EQ(mirrored->getOutline(), Outline({0, -2, 0}, {3, 0, 1}));
    Outline drawn;
    EXPECT_TRUE(mirrored->Element::getBBox(&drawn));
    EXPECT_EQ(drawn, mirrored->getOutline());
    const CurveLoop* opening = nullptr;
    double direction[3];
    ASSERT_TRUE(mirrored->getCut(0, &opening, direction, nullptr));
    EXPECT_EQ(opening->getCurve(0)->getEnd(0), XYZ(0, -1, 0));
    EXPECT_EQ(direction[1], -1);
    EXPECT_EQ(asKindOf<GCurve>(mirrored->getGenericNonBRepGeomPtrs()[0])->getEnd(0), XYZ(0, -1, 0));
    EXPECT_EQ(mirrored->getImposterLightTrfs()[0].getOrigin(), XYZ(0, -2, 1));
    EXPECT_EQ(mirrored->getControlIcons()[0]->getOrigin(), XYZ(1, -2, 0));
    const FamSubInstDescriptor& nested = mirrored->getSubInstData().at(5);
    // The mirroring of a nested instance is kept in a flag, while its transform stays a plain
    // translation, from y = 2 to y = -2.
    EXPECT_TRUE(nested.m_bFlippedY);
    EXPECT_TRUE(nested.m_relTrf.isEqual(Trf::translation({0, -2, 0})));
}

TEST_F(TypeFinishTest, SymbolsOfOldFamiliesMoveWithoutBeingMirrored) {
    FamilySymbol* mirrored = addType(true, type->getId());
    // The translation is mirrored for both versions, from y = 5 to y = -5. The line itself stays
    // at y = 1 up to 1197 and is mirrored to y = -1 from 1198 on.
    for (const int version : {1197, 1198}) {
        table->setAppVersionAtLoadFam(version);
        startRun();
        args().appendPretagged(Owner<GNode>(new GLine({0, 1, 0}, {1, 1, 0})), {0, 5, 0}, FamElemVisibility(false));
        finish(mirrored);
        ASSERT_EQ(mirrored->getNumPretaggingGNodes(), 1);
        EXPECT_EQ(mirrored->getPretaggingTranslation(0), XYZ(0, -5, 0));
        const auto* line = asKindOf<GCurve>(mirrored->getPretaggingGNode(0)->getSubNode(0));
        EXPECT_EQ(line->getEnd(0), XYZ(0, version == 1197 ? 1 : -1, 0)) << version;
    }
}

// ---- Visibility ----------------------------------------------------------------------------------------------------

TEST_F(TypeFinishTest, MembersShowOnlyAtTheirDetailLevels) {
    // Hidden at levels 1 and 2, so only level 3 shows it.
    FamElemVisibility fine(true);
    fine.setCoarse(false);
    fine.setMedium(false);
    addSolid(1, {0, 0, 0}, {1, 1, 1}, FamElemVisibility(true), ElementId(40));
    // All screws have the same visibility and share one filter node. Level 3 shows the lamp and
    // four screws, five solids in all.
    for (int screw = 0; screw < 4; ++screw)
        addSolid(2 + screw, {2, 0, 0}, {3, 1, 1}, fine);
    finish();
    EXPECT_EQ(volumes(type, 1).size(), 1u);
    EXPECT_EQ(volumes(type, 2).size(), 1u);
    EXPECT_EQ(volumes(type, 3).size(), 5u);
    EXPECT_EQ(type->getGRep()->numSubNodes(), 3) << "a filter for the lamp, one for the screws, one for the planes";
    EXPECT_EQ(type->getMaterialIdForGeomTag(type->getGeometry()->getGeometryTag()), ElementId(40));
}

TEST_F(TypeFinishTest, CutPiecesForPlansNeedACuttableType) {
    // Counts the solids in a plan whose cut plane lies at the given height. The view takes the
    // direction and the point by address, so both are locals that outlive the call.
    const auto shownFromAbove = [&](double cutHeight) {
        Arr<const Geometry*> solids;
        const XYZ up(0, 0, 1), point(0, 0, cutHeight);
        parseForGeometry(type->getGRep(), GFilterTestData(ViewType::FloorPlan, &up, &point, false, 3), &solids);
        return solids.size();
    };
    for (const bool isCuttable : {true, false}) {
        startRun();
        // startRun doesn't reset the request, so this is set in every turn.
        request.m_bFamIsCuttableInSymbol = isCuttable;
        // The solid is 4 high and the piece below it 2. A cut at height 2 goes through the solid,
        // one at height 5 misses it.
        addSolid(1, {0, 0, 0}, {1, 1, 4}, FamElemVisibility(true), ElementId(), box({0, 0, 0}, {1, 1, 2}));
        finish();
        EXPECT_EQ(shownFromAbove(2), isCuttable ? 2 : 1);
        EXPECT_EQ(shownFromAbove(5), 1) << "the cut plane passes above";
        type->setSharedGRep({});
    }
    // Left by the second turn, which supplies a piece for plans to a type that can't be cut.
    EXPECT_TRUE(claimReport("Cuts for non-cuttable family!"));
}

TEST_F(TypeFinishTest, VoidsShowUnlessTheyCutOtherElements) {
    struct Row {
        bool canCut;
        int numSolids, numCuts;
    };
    // A void that can't cut other elements is drawn as a solid. One that can becomes a complex cut
    // and isn't drawn.
    for (const Row& row : {Row{false, 1, 0}, Row{true, 0, 1}}) {
        startRun();
        table->setCanCutWithUnattachedVoids(row.canCut);
        args().appendVoid(box({0, 0, 0}, {1, 1, 1}), true);
        finish();
        // Holds in both rows: a void doesn't count as visible, even where its solid is found in
        // the graphics. It still counts for the outline.
        EXPECT_TRUE(type->hasNothingVisible());
        EXPECT_EQ(int(volumes(type).size()), row.numSolids);
        EXPECT_EQ(type->getNumComplexCuts(), row.numCuts);
        EXPECT_EQ(type->getOutline(), Outline({0, 0, 0}, {1, 1, 1}));
        type->setSharedGRep({});
    }
}

TEST_F(TypeFinishTest, MembersKeepTheirDrawingOrder) {
    // Member n is n high, so its volume tells which member a solid came from.
    for (int member : {1, 2, 3})
        addSolid(member, {0, 0, 0}, {1, 1, double(member)}, FamElemVisibility(true));
    // Member 2 isn't in this list and comes first, followed by 3 and 1 as listed. The expected
    // volumes are therefore 2, 3, 1.
    result->m_drawOrderedIndices[2] = {3, 1};
    result->m_drawOrderedFGIdx[2] = 1;
    finish();
    EXPECT_THAT(volumes(type),
                ElementsAre(testing::DoubleNear(2, 1e-9), testing::DoubleNear(3, 1e-9), testing::DoubleNear(1, 1e-9)));
}

TEST_F(TypeFinishTest, GraphicsInInstanceStyleAreGroupedSeparately) {
    const CategoryTableInterface& categories = *doc.getStyleSettings()->getCategoryTable();
    const ElementId ofInstances = categories.getGStyleId(OST_InstanceDrivenLineStyle, GStyleType::Projection);
    addSolid(1, {0, 0, 0}, {1, 1, 1}, FamElemVisibility(true));
    addSolid(2, {0, 0, 0}, {1, 1, 2}, FamElemVisibility(true));
    // Both solids have the same visibility and would share a group. The style alone gives the
    // second one its own, so there are two groups and the one for the planes.
    args().m_geoms[1]->setGStyleId(ofInstances);
    finish();
    const GRep& grep = *type->getGRep();
    ASSERT_EQ(grep.numSubNodes(), 3);
    EXPECT_EQ(grep.getSubNode(0)->getGStyleId(), categories.getGStyleId(OST_Furniture, GStyleType::Projection));
    // The instance style isn't stored on the solid's node, which is left without a style.
    EXPECT_EQ(grep.getSubNode(1)->getSubNode(0)->getSubNode(0)->getGStyleId(), ElementId());
}

// ---- References ----------------------------------------------------------------------------------------------------

TEST_F(TypeFinishTest, CurvesAndHandlesCanBeReferencedInTheType) {
    args().m_memberIdx = 8;
    // The line carries the index of its member as a temporary tag. Finishing gives it a final tag,
    // and everything below that mentions 8 must be translated to it.
    Owner<GNode> line(new GLine({0, 0, 0}, {1, 0, 0}));
    line->setTag(8);
    args().appendPlanar(std::move(line), FamElemVisibility(false), 2);
    // Handles name a member by the complement of its index: ~8 is -9 and ~9 is -10. After
    // finishing they refer to the type and a final tag instead.
    args().m_handleMgr.addHandle(GeomRef(ElementId(~8)), Plane(), false);
    args().m_handleMgr.addHandle(GeomRef(ElementId(~9)), Plane(), false);
    args().appendRefPlane(Plane({1, 0, 0}, XYZ()), GeomRef(ElementId(~9)), FamilyPredefRef::WeakReference, true, 9);
    args().m_strongRefTags = {8};
    // No member has the tag 3, so this entry can't be translated and leaves the report claimed
    // below.
    args().m_dirFlags = {GTagDirFlagsPair(8, DirFlags(true, false, false)), GTagDirFlagsPair(3, DirFlags())};
    result->m_memberIdxOfDummyCurveRef = 8;
    finish();
    EXPECT_TRUE(claimReport("Temp tag not found"));
    ASSERT_EQ(type->getGenericNonBRepGeomPtrs().size(), 1);
    const GNode* curve = type->getGenericNonBRepGeomPtrs()[0];
    const GeomRef ref(type->getId(), curve->getTag());
    EXPECT_TRUE(curve->hasFlag(NodeFlag::Handle));
    EXPECT_EQ(type->findHandle(ref, nullptr), 0);
    EXPECT_TRUE(type->isStrongRef(ref));
    EXPECT_EQ(type->getGeomTagOfDummyCurveRef(), curve->getTag());
    EXPECT_FALSE(type->getMoveDirFlags(curve->getTag())[1]);

    // A weak reference has no predefined slot, so this plane is the first one after them.
    const Face* plane = type->getRefFace(FamilySymbol::kNumRefFaces);
    ASSERT_TRUE(plane);
    bool isReference = false;
    EXPECT_EQ(type->getHandle(1, nullptr, &isReference, nullptr), GeomRef(type->getId(), plane->getTag()));
    EXPECT_TRUE(isReference && plane->hasFlag(NodeFlag::Handle));
    EXPECT_FALSE(type->isStrongRef(GeomRef(type->getId(), plane->getTag())));
}

TEST_F(TypeFinishTest, LayerCornersAroundAnOpeningAreReferences) {
    // No solid is contributed here, so the outline has to be given directly.
    args().m_outline = Outline({0, 0, 0}, {3, 1, 1});
    // The path returns to its first point. Start and end still get a face each, so four points
    // make four faces.
    args().m_layerClosures[{1, 0}] = {{1, 0, 0}, {1, 0.5, 0}, {2, 0.5, 0}, {1, 0, 0}};
    finish();
    const int first = FamilySymbol::kNumRefFaces;
    EXPECT_EQ(type->getIdxOfFirstCoreLayerRefFace(), first);
    ASSERT_EQ(type->getNumRefFaces(), first + 4) << "start, end and two corners";
    EXPECT_TRUE(type->getRefFace(first)->hasFlag(NodeFlag::Reference));
    EXPECT_FALSE(type->getRefFace(first + 1)->hasFlag(NodeFlag::Reference)) << "there is a plane already";
}

TEST_F(TypeFinishTest, OriginIsSetByTheFamilyOrCentred) {
    gather();
    // Only y is set by the family, so both sevens must be ignored. Along x the origin is the
    // middle of the box, 3 / 2 = 1.5, or 0 in a stand-alone family.
    args().m_originFlags[1] = true;
    args().m_origin = {7, 0.5, 7};
    finish();
    XYZ origin;
    type->getOrigin(&origin);
    EXPECT_EQ(origin, table->isStandAlone() ? XYZ(0, 0.5, 0) : XYZ(1.5, 0.5, 0));

    table->setFamilyCategoryId(OST_SectionHeads);
    startRun();
    const struct {
        int name;
        XYZ normal, point;
    } planes[] = {{FamilyPredefRef::Left, {1, 0, 0}, {1, 0, 0}},
                  {FamilyPredefRef::Right, {1, 0, 0}, {4, 0, 0}},
                  {FamilyPredefRef::CenterFrontBack, {0, 1, 0}, {0, 2, 0}}};
    for (const auto& [name, normal, point] : planes)
        args().appendRefPlane(Plane(normal, point), GeomRef(), name, true, 1);
    finish();
    EXPECT_TRUE(type->hasRotCenter());
    // Halfway between the left and right planes, (1 + 4) / 2 = 2.5, and on the centre plane at y =
    // 2.
    EXPECT_EQ(type->getRotCenter(), XYZ(2.5, 2, 0));
}

// ---- Cuts ----------------------------------------------------------------------------------------------------------

TEST_F(TypeFinishTest, EachHostIsCutByOneCombinedSolid) {
    // One generator for all boxes keeps the tags of their faces distinct when the boxes are
    // united.
    LocalGeomGenerator ids;
    args().appendComplexCut(box({0, 0, 0}, {2, 1, 1}, &ids), 0, 4);
    args().appendComplexCut(box({1, 0, 0}, {3, 1, 1}, &ids), 0, 5);
    args().appendComplexCut(box({0, 0, 0}, {1, 1, 1}, &ids), 1, 6);
    for (int face : {31, 32})
        args().appendDummyHost(box({-9, 0, 0}, {9, 1, 9}), 0, Owner<IntSetWrapper>(new IntSetWrapper({face})), {1, 2});
    finish();
    ASSERT_EQ(type->getNumComplexCuts(), 2);
    int refIdx = -1;
    const Geometry *cut = nullptr, *host = nullptr;
    const kvo::Set<int>* cutFaces = nullptr;
    Arr<int> insertFaces;
    type->getComplexCutInfo(0, &refIdx, &cut, &host, &cutFaces, &insertFaces);
    EXPECT_EQ(refIdx, 0);
    // Both boxes have volume 2 and overlap in 1, so their union has 2 + 2 - 1 = 3.
    EXPECT_NEAR(cut->computeVolume(), 3, 1e-9);
    EXPECT_TRUE(host);
    EXPECT_EQ(*cutFaces, (kvo::Set<int>{31, 32}));
    EXPECT_EQ(insertFaces, (Arr<int>{1, 2}));
}

TEST_F(TypeFinishTest, TypeFailsWhenItsVoidsCannotBeUnited) {
    table->setCanCutWithUnattachedVoids(true);
    args().appendVoid(box({0, 0, 0}, {1, 1, 1}), true);
    // A geometry without faces can't be united with the box. The whole type fails then, and not
    // even the intact void is kept as a cut.
    args().appendVoid(Owner<Geometry>(new Geometry), true);
    finish();
    EXPECT_EQ(result->m_errStatus.m_symErr, Err_Failure);
    EXPECT_TRUE(result->m_errStatus.m_bDidPostError);
    EXPECT_EQ(type->getNumComplexCuts(), 0);
}

TEST_F(TypeFinishTest, OpeningsAreClosedTowardsTheViewer) {
    addSolid(1, {0, 0, 0}, {3, 1, 3}, FamElemVisibility(true));
    // A square of side 1 in the middle of a solid that reaches from y = 0 to y = 1.
    args().appendCut(makePolygon({{1, 0.5, 1}, {2, 0.5, 1}, {2, 0.5, 2}, {1, 0.5, 2}}, 1), {0, 1, 0}, 0, true, false);
    finish();
    EXPECT_EQ(type->getNumCuts(), 1);
    for (const double sense : {1.0, -1.0}) {
        const XYZ viewer(0, sense, 0);
        Arr<const Geometry*> solids;
        parseForGeometry(type->getGRep(), GFilterTestData(ViewType::ThreeD, &viewer, nullptr, false, 3), &solids);
        // The solid itself, then the face that closes the opening. It has the area of the square
        // and lies on the side of the viewer: at y = 1 when looking from +y, at y = 0 from the
        // other side.
        ASSERT_EQ(solids.size(), 2);
        EXPECT_NEAR(solids[1]->computeArea(), 1, 1e-9);
        EXPECT_EQ(solids[1]->getEdge(0)->getVertex(0).y, sense > 0 ? 1 : 0);
    }
}

// ---- Failures and slaves -------------------------------------------------------------------------------------------

TEST_F(TypeFinishTest, AProfileFamilyMustHaveAProfile) {
    table->setIsProfile(true);
    table->setProfileUsage(6);
    finish();
    EXPECT_EQ(result->m_errStatus.m_symErr, Err_Failure);
    EXPECT_FALSE(type->getGRep());
    // Two loops are accepted with a warning. The turn with one loop comes second to check that the
    // warning goes away again.
    for (const int numLoops : {2, 1}) {
        startRun();
        for (int i = 0; i < numLoops; ++i)
            args().m_profileLoops.append(rectangle(0, 0, 1, 1));
        finish();
        EXPECT_EQ(result->m_errStatus.m_symErr, Err_Success);
        EXPECT_EQ(type->numProfileLoops(), numLoops);
        EXPECT_EQ(doc.getDocWarnings()->getWarnings().size(), numLoops == 2 ? 1u : 0u);
        type->setSharedGRep({});
    }
}

TEST_F(TypeFinishTest, ControlIconsStayCentredInLongerTypes) {
    table->setCurveBased(true);
    FamilySymbol* longer = addType(false, type->getId());
    // The icon sits in the middle of the master, at 2 of 4. In the longer type it moves by half
    // the difference, 2 + (6 - 4) / 2 = 3.
    for (FamilySymbol* each : {type, longer}) {
        startRun();
        args().m_defaultParams.reset(new FamilyParams);
        args().m_defaultParams->addParam(&doc, FAMILY_LINE_LENGTH_PARAM, each == type ? 4.0 : 6.0);
        args().getControlIconArr()->append(new ControlIcon({2, 0, 0}, {0, 1, 0}, 1, 0, 5, false));
        finish(each);
    }
    EXPECT_EQ(type->getControlIcons()[0]->getOrigin(), XYZ(2, 0, 0));
    EXPECT_EQ(longer->getControlIcons()[0]->getOrigin(), XYZ(3, 0, 0));
}

}  // namespace
