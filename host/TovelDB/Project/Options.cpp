#include "TovelDB/Project/Options.h"

#include "TovelDB/Project/DocTemplateScope.h"

Options& getOptions() {
    static Options options;
    return options;
}

AString AutoName::getFamilyDumpDirectory() { return getOptions().m_failureDumpFolder; }

DocTemplateScope* docTemplateScope() {
    static thread_local DocTemplateScope scope;
    return &scope;
}
