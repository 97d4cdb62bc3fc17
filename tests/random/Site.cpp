#include "Site.h"

#include "Gathra/ElementGroup.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocFailures.h"

void Site::expect(Err err, const char* what) {
    if (err)
        fail(AString::format("%s fails with error %d", what, static_cast<int>(err)).c_str());
}

bool Site::reopen() {
    if (DocumentFile::saveAs(doc.get(), pathOf("Saved")))
        return false;
    doc = DocumentFile::open(pathOf("Saved")).document;
    return static_cast<bool>(doc);
}

void Site::openGroup(ElementId group) const {
    if (auto* opened = doc->getElementAs<ElementGroup>(group))
        opened->beginModification();
}
Err Site::closeGroup(ElementId group) const {
    auto* opened = doc->getElementAs<ElementGroup>(group);
    return opened ? opened->finishModification() : Err_Success;
}

void Site::noteMessages(ADocument& changed, const std::string& refusal) {
    const auto add = [&](const std::string& text) { m_messages += (m_messages.empty() ? "" : " | ") + text; };
    if (!refusal.empty())
        add(refusal);
    for (const ShownFailure& failure : changed.getFailures()->getShown())
        add(failure.text.c_str());
    changed.getFailures()->clearShown();
}
