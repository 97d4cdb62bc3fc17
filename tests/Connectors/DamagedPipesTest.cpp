// A file with damaged connector data is either refused with a reason, or its pipes can still be moved and deleted.
#include "Ductory/HylSystem.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/support/FileDamage.h"

namespace {

// The intact document is saved, the text of one element is altered in the file, and the file is
// opened as a second document. Ids of the first are valid in the second, but pointers are not.
// Most of what matters happens on regeneration, so the tests change the opened document and don't
// just open it.
struct DamagedPipesTest : PipedProject, FileDamage {};

TEST_F(DamagedPipesTest, AConnectorWithMissingValuesCanBeRegenerated) {
    // The index refers to a second connector, which this family doesn't have.
    const FamilySymbol* type = addFitting("Cap", OST_PipeFitting, ConnectorDomainType::Piping,
                                          {{{0, 0, 0}, {1, 0, 0}, {{CONNECTOR_REFERENCE_INDEX, ParamStorage(2)}}}});
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    rewrite(file.path, type->getSymbolFamilyId(), [](std::string text) {
        const std::string name = "\"m_params\":";
        // The search starts at the connector's data, as other parts of the text may use the same
        // name. If that data isn't found, the second search fails too, so one check covers both.
        const size_t at = text.find(name, text.find("ConnectorDataCell"));
        EXPECT_NE(at, text.npos);
        // A failed expectation doesn't end the lambda, and adding to npos would wrap around and
        // cut the text at a wrong place.
        return at == text.npos
                   ? text
                   : text.replace(at + name.size(), findEnd(text, at + name.size()) - at - name.size(), "null");
    });
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // Nothing would be recomputed without this, and the missing values would go unnoticed.
    EXPECT_EQ(World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); }), Err_Success);
}

TEST_F(DamagedPipesTest, APipeMissingOneConnectorFollowsTheOther) {
    const FamilyInstance* elbow = place(addElbow("Elbow", 1), {10, 0, 0});
    MEPCurve* pipe = addPipe({10, 1, 0}, {10, 7, 0});
    join(pipe->getEndConnector(1), getConnector(elbow, 1));
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    rewrite(file.path, pipe->getId(), [](std::string text) {
        // The first entry is removed with the comma after it, so the list stays readable.
        const std::string name = "\"m_connectors\":[";
        const size_t at = text.find(name) + name.size();
        return text.erase(at, findEnd(text, at) + 1 - at);
    });
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // The remaining connector still belongs to end 1, although it is now first in the list.
    EXPECT_FALSE(opened->getElementAs<MEPCurve>(pipe->getId())->getEndConnector(0));
    EXPECT_EQ(World::changeIn(opened.get(), [&] { move(opened->getElement(elbow->getId()), {2, 0, 0}); }), Err_Success);
    // The end stays at the elbow's connector, which moved from x = 10 to 12 at y = 1.
    EXPECT_POINT(opened->getElementAs<MEPCurve>(pipe->getId())->getEnd(1), {12, 1, 0});
}

TEST_F(DamagedPipesTest, DamagedPipesAreRefusedOrUsable) {
    const ElementId width = FURNITURE_WIDTH;
    FamilySymbol* type = addFitting("Elbow", OST_PipeFitting, ConnectorDomainType::Piping,
                                    {{{-1, 0, 0}, {-1, 0, 0}, {{CONNECTOR_REFERENCE_INDEX, ParamStorage(2)}}},
                                     {{0, 1, 0}, {0, 1, 0}, {}, {{CONNECTOR_RADIUS, width}}}},
                                    MEPBehaviorBits::Elbow, PartType::Elbow, {{width, 0.5}});
    FamilyInstance* elbow = place(type, {10, 0, 0});
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});
    join(p->getEndConnector(1), getConnector(elbow, 0));
    join(q->getEndConnector(0), getConnector(elbow, 1));
    // This hides the fixture's plan. It is an id, as the view has to be found in the opened
    // documents.
    ElementId plan;
    change([&] {
        auto* system = draw(new HylSystem(&doc, ConnectorDomainType::Piping, SystemClassification::Sanitary, "Drain"));
        EXPECT_EQ(system->addMember(getConnector(elbow, 0)), Err_Success);
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()))->getId();
    });
    const ElementId elbowId = elbow->getId(), pipeId = q->getId();
    // Controls, moving and deleting are tried in changes of their own, so that a refused one
    // doesn't prevent the others. Their results are ignored, since a refusal is allowed.
    expectSound(&doc, 60, [&](ADocument* opened) {
        World::changeIn(
            opened,
            [&] {
                // The damage may have removed the element or its connectors, so each step looks
                // them up again and checks them.
                const auto* piece = opened->getElementAs<FamilyInstance>(elbowId);
                Arr<ElementId> controls;
                if (const auto* connectors =
                        piece ? asKindOf<FamilyInstanceConnectorManager>(piece->getConnectorManager()) : nullptr)
                    connectors->createControls(opened, &controls, plan, nullptr, {});
            },
            true);
        World::changeIn(
            opened,
            [&] {
                if (auto* piece = opened->getElementAs<FamilyInstance>(elbowId))
                    World::move(piece, {1, 1, 0});
            },
            true);
        World::changeIn(
            opened,
            [&] {
                if (opened->getElement(pipeId))
                    opened->deleteElementAndChildren(pipeId);
            },
            true);
    });
}

}  // namespace
