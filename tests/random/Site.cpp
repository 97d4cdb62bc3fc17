/*
 * Keeps the state of a random trial between its steps: the document, the names given to element
 * ids, and the messages and faults gathered so far. Each change ends in noteMessages, which moves
 * what the document reported into the site's own list until takeMessages empties it. Group edits
 * are bracketed by openGroup and closeGroup, and paste carries elements across through the shared
 * clipboard.
 */
#include "Site.h"

#include "Gathra/ElementGroup.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"

std::string join(const Messages& messages) {
    std::string text;
    for (const Message& message : messages)
        text += (text.empty() ? "" : " | ") + message.text;
    return text;
}
std::set<ElementId> getElements(const Messages& messages) {
    std::set<ElementId> elements;
    for (const Message& message : messages)
        elements.insert(message.elements.begin(), message.elements.end());
    return elements;
}

void Site::expect(Err err, const char* what) {
    if (err)
        fail(AString::format("%s fails with error %d", what, static_cast<int>(err)).c_str());
}

// If saving fails, the current document stays in place; if opening fails, doc is left empty.
bool Site::reopen() {
    if (DocumentFile::saveAs(doc.get(), pathOf("Saved")))
        return false;
    doc = DocumentFile::open(pathOf("Saved")).document;
    return static_cast<bool>(doc);
}

void Site::noteId(const std::string& name, ElementId id) {
    // Must come before the assignment, or it would erase the new entry too. It keeps each id under
    // one name.
    std::erase_if(ids, [&](const auto& known) { return known.second == id; });  // undone, and its id reused
    ids[name] = id;
}
void Site::noteCopies(const std::string& from, const std::string& to,
                      const std::function<ElementId(ElementId)>& findCopy) {
    // Collected first because noteId erases from and inserts into ids, which would disturb the
    // loop over it. From "A" to "B", "A/x" becomes "B/x".
    std::map<std::string, ElementId> copies;
    for (const auto& [name, id] : ids)
        if (name.starts_with(from + "/") && doc->getElement(id))
            copies[to + name.substr(from.size())] = findCopy(id);
    for (const auto& [name, copy] : copies)
        noteId(name, copy);
}

void Site::openGroup(ElementId group) const {
    if (auto* opened = doc->getElementAs<ElementGroup>(group))
        opened->beginModification();
}
Err Site::closeGroup(ElementId group) const {
    auto* opened = doc->getElementAs<ElementGroup>(group);
    // An id that is no group counts as success, so changeInGroup also works without one.
    return opened ? opened->finishModification() : Err_Success;
}

void Site::noteMessages(ADocument& changed, const std::string& refusal) {
    if (!refusal.empty())
        m_messages.push_back({"refused", refusal, {}});
    for (const ShownFailure& failure : changed.getFailures()->getShown()) {
        const FailureDefinition* definition = FailureDefinition::find(failure.id);
        m_messages.push_back({definition ? definition->getMessage().getName() : "",
                              failure.text.c_str(),
                              {failure.elements.begin(), failure.elements.end()}});
    }
    // Otherwise the next change would report these failures again.
    changed.getFailures()->clearShown();
}

Err paste(ADocument* from, ADocument* to, const std::vector<ElementId>& ids, const PasteOptions& options,
          std::map<ElementId, ElementId>* copies) {
    Err err = copyToClipboard(from, nullptr, Arr<ElementId>(ids.begin(), ids.end()));
    err = err ? err : pasteFromClipboard(to, nullptr, options);
    // Read before the clipboards are cleared. The map is turned round, so an original pasted twice
    // keeps only the copy visited last.
    if (!err)
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
            (*copies)[original] = copy;
    clearClipboards();
    return err;
}
