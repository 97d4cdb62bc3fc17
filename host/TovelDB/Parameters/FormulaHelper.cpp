
#include "TovelDB/Parameters/FormulaHelper.h"

#include "TovelDB/Parameters/FormulaSyntax.h"

Owner<Expression> FormulaVariableRemapper::modify(const Expression* node) const {
    if (asKindOf<const ParameterExpression>(node) || asKindOf<const ScheduleFieldExpression>(node))
        return remapVariable(node);
    return Owner<Expression>();
}

void FormulaSizeLookupTableVisitor::visit(const Expression& expression) {
    auto* function = asKindOf<const FunctionExpression>(&expression);
    if (function && function->getFunction() == FormulaFunction::SizeLookup)
        m_lookups.append(function);
    for (int i = 0; i < expression.getNumSubexpressions(); ++i)
        if (const Expression* part = expression.getSubexpression(i))
            visit(*part);
}
