/*
 * Keeps a warning alive for as long as its wrapping element exists; the element takes over
 * ownership on construction.
 */
#include "TovelDB/Transactions/PostedWarningElem.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Transactions/PostedWarning.h"

A_CLASS_DEF(PostedWarningElem, Element, A_KIND_ONLY)

PostedWarningElem::PostedWarningElem(ADocument* doc, Owner<PostedWarning> warning)
    : Element(doc), m_warning(std::move(warning)) {}
PostedWarningElem::~PostedWarningElem() = default;
