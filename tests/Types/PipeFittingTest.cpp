// Types of pipe fittings describe how their connectors are joined.
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Ductory/ConnectorDataCell.h"
#include "TovelDB/Document/AtomType.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/FileDamage.h"

namespace {

// Values of one connector as the rows below list them. For joints, 1 is expected as "Threaded", 2
// as "Flanged" and 3 as "Welded"; for genders, 2 is "Male" and 3 is "Female". A 0 gives no text.
struct PipeEnd {
    double radius;
    int joint, gender;
};

TEST_F(ProjectWithFamily, PipeFittingsListTheLargestConnectorFirst) {
    change([&] {
        table->setFamilyCategoryId(OST_PipeFitting);
        table->addUserParam(FURNITURE_WIDTH, 1.0);
    });
    FamilySymbol* type = nullptr;
    change([&] {
        load("Reducer");
        type = addType("Small", 1.0);
    });
    // The rows build on each other, as they change the same family in turn; the empty third row
    // expects the texts of the second. There, the radii 0.3, 0.2 and 0.1 put the flanged female
    // end first, although it was added second. In the last row an empty gender at the front keeps
    // its separator, while an empty joint at the end adds none.
    static const struct {
        std::vector<PipeEnd> connectors;
        const char *joints, *genders;
    } rows[] = {
        {{{0.1, 1, 2}, {0.2, 1, 2}}, "Threaded", "Male"},
        {{{0.1, 1, 2}, {0.3, 2, 3}, {0.2, 1, 2}}, "Flanged - Threaded - Threaded", "Female - Male - Male"},
        {{}, "Flanged - Threaded - Threaded", "Female - Male - Male"},  // without data, nothing changes
        {{{0.1, 0, 2}, {0.2, 3, 0}}, "Welded", " - Male"},
    };
    for (const auto& row : rows) {
        change([&] {
            // The old cells are collected first and removed afterwards, so that the family isn't
            // changed while it is searched.
            Arr<const ConnectorDataCell*> before;
            MEPConnectorUtils::getConnectorDataCells(type, &before);
            for (const ConnectorDataCell* cell : before)
                table->removeCell(cell);
            for (const PipeEnd& connector : row.connectors) {
                auto* cell = new ConnectorDataCell(ConnectorDomainType::Piping, table->getCells().size());
                cell->getRelevantParams()->addParam(&doc, CONNECTOR_RADIUS, connector.radius);
                cell->getRelevantParams()->addParam(&doc, CONNECTOR_JOINT_TYPE, connector.joint);
                cell->getRelevantParams()->addParam(&doc, CONNECTOR_GENDER_TYPE, connector.gender);
                table->addCell(cell);
            }
            // Tells regeneration that the connectors have changed, so that the texts of the type
            // are worked out again.
            table->markAtomTouched(AtomType::FamilyContents);
        });
        const Owner<ADocument> opened = reopen();
        // The casts give both pointers the same type, without which the braced list wouldn't
        // compile.
        for (const ADocument* document :
             {static_cast<const ADocument*>(&doc), static_cast<const ADocument*>(opened.get())}) {
            const Element* fitting = document->getElement(type->getId());
            EXPECT_EQ(fitting->getParameterValue(PIPING_CONNECTION_TYPE)->asString(), row.joints);
            EXPECT_EQ(fitting->getParameterValue(PIPING_GENDER_TYPE)->asString(), row.genders);
        }
    }
    // The copy isn't added to the document, so its text must have come with the type.
    const Owner<ElementType> copy(type->createIdenticalSymbol(&doc));
    EXPECT_EQ(copy->getParameterValue(PIPING_CONNECTION_TYPE)->asString(), "Welded");
    {  // older versions didn't store them
        // Puts a wrong text into both parameters. If opening the file merely kept what is stored,
        // the checks at the end would read "old".
        const ADocument::LoadingScope unnoticed(&doc);
        for (ElementId param : {PIPING_CONNECTION_TYPE, PIPING_GENDER_TYPE})
            type->addParamAString(param, "old");
    }
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Searches for the name followed by 4, then steps over the name so that just this one digit is
    // replaced by 1. The text has to contain the name with a 4.
    FileDamage::rewrite(file.path, type->getId(), [](std::string text) {
        const std::string name = "\"PipePartTypeCell\",\"@v\":";
        return text.replace(text.find(name + "4") + name.size(), 1, "1");
    });
    const DocumentFile::OpenResult old = DocumentFile::open(file.path);
    ASSERT_TRUE(old.document) << old.message;
    EXPECT_EQ(old.document->getElement(type->getId())->getParameterValue(PIPING_CONNECTION_TYPE)->asString(), "Welded");
    EXPECT_EQ(old.document->getElement(type->getId())->getParameterValue(PIPING_GENDER_TYPE)->asString(), " - Male");
    EXPECT_FALSE(type->isParameterModifiable(PIPING_GENDER_TYPE));
}

}  // namespace
