// A family file with a timber beam. The planes at its ends let every member have its own length and set-backs; its origin
// lies neither in the middle nor at a face.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

struct BeamFamily {
    double width = 0.5, height = 1.0;
    double originAboveBottom = 0.4;
    StructuralMaterialType::Enum material = StructuralMaterialType::Wood;

    // Loads it into a project and answers its type.
    FamilySymbol* load(ADocument* project) const {
        const TempFile file;
        draw(file.path);
        return loadFamily(project, file.path);
    }

private:
    void draw(const AString& path) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        Family* family = createFamilyOfCategory(&doc, OST_StructuralFraming, false);
        ASSERT_TRUE(family);
        World::changeIn(&doc, [&] {
            Drawing author(&doc);
            family->setCrvDriven(true);
            family->setStructMaterialType(material);
            const struct {
                FamilyPredefRef::RefName name;
                double x;
            } rows[] = {{FamilyPredefRef::Left, -4},
                        {FamilyPredefRef::Right, 4},
                        {FamilyPredefRef::MemberLeft, -4},
                        {FamilyPredefRef::MemberRight, 4}};
            const RefPlane* planes[4];
            Arr<ElementId> ids;
            for (int i = 0; i < 4; ++i) {
                RefPlane* plane = author.addPlane(0, rows[i].x);
                plane->setReferenceName(rows[i].name);
                planes[i] = plane;
                ids.push_back(plane->getId());
            }
            for (const ElementId id : doc.getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
                if (doc.getElementAs<RefPlane>(id)->getReferenceName() == FamilyPredefRef::CenterLeftRight)
                    ids.push_back(id);
            family->updateDummyRefIds(ids);
            const double bottom = -originAboveBottom, top = bottom + height;
            VarSketch* side = author.addSketch(author.addSketchPlane(author.addPlane(1, 0)),
                                               {{-4, 0, bottom}, {4, 0, bottom}, {4, 0, top}, {-4, 0, top}});
            author.addDimension(planes[2], side->getCurveElem(3), {1, 0, 0}, side, true);
            author.addDimension(planes[3], side->getCurveElem(1), {1, 0, 0}, side, true);
            ExtrusionElem::create(&doc, side, -width / 2, width / 2);
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
