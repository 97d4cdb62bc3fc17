// A project with a type of timber beam, 0.5 x 1.
#pragma once

#include "Instances/FamilyInstance.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/support/BeamFamily.h"

// Sets up a metric project with one loaded beam type and gives tests the steps to draw a beam,
// change a parameter and check the result. Edits of the project go through change(), which runs
// them as one change in World::changeIn and expects success, so a test can undo a step by itself.
// The static helpers take a document or an element, so they also serve a project returned by
// reopen().
struct FramingWorld : testing::Test {
    ADocument project;
    FamilySymbol* type = nullptr;

    explicit FramingWorld(const BeamFamily& family = BeamFamily()) {
        change([&] { initStyleSettings(&project, UnitSystem::Metric); });
        type = family.load(&project);
    }
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(World::changeIn(&project, work), Err_Success);
    }
    // Saves the project and opens it again.
    Owner<ADocument> reopen() {
        const TempFile file;
        EXPECT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        Owner<ADocument> opened = DocumentFile::open(file.path).document;
        EXPECT_TRUE(opened);
        return opened;
    }
    FamilyInstance* draw(GCurve* curve, StructuralType::Enum use = StructuralType::Beam) {
        FamilyInstance* member = nullptr;
        change([&] {
            member = FamilyInstance::create(&project, curve, type->getId(), use);
            project.addElement(member);
        });
        return member;
    }
    static void set(ADocument* doc, ElementId id, ElementId param, double value) {
        EXPECT_EQ(World::changeIn(doc,
                                  [&] {
                                      auto* beam = doc->getElementAs<FamilyInstance>(id);
                                      // The value now stored decides which kind is passed: an
                                      // integer parameter gets the number cut to int, so 2.0 is
                                      // set as 2, and a parameter that holds another kind, or
                                      // nothing yet, gets the double. Tests can therefore pass
                                      // enum values and lengths alike.
                                      const Owner<ParameterValue> old = beam->getParameterValue(param);
                                      const DoubleParameterValue length(value);
                                      const IntegerParameterValue number(static_cast<int>(value));
                                      EXPECT_EQ(beam->setParameterValue(
                                                    param, old && old->isInteger()
                                                               ? static_cast<const ParameterValue*>(&number)
                                                               : &length),
                                                Err_Success);
                                  }),
                  Err_Success);
    }
    void set(const FamilyInstance* beam, ElementId param, double value) { set(&project, beam->getId(), param, value); }
    static void expectBox(const Element* beam, const XYZ& low, const XYZ& high, const char* what) {
        Outline box;
        ASSERT_TRUE(beam->getBBox(&box));
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), low, 1e-6) && vecAlmostEqual(box.getMax(), high, 1e-6))
            << what << ": " << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z << " to "
            << box.getMax().x << ' ' << box.getMax().y << ' ' << box.getMax().z;
    }
    static double volumeOf(const FamilyInstance* beam) {
        const Owner<ParameterValue> volume = beam->getParameterValue(HOST_VOLUME_COMPUTED);
        // A volume can't be negative, so -1 marks a missing or non-double value and fails the
        // comparison with an expected volume.
        return volume && volume->isDouble() ? volume->asDouble() : -1.0;
    }
};
