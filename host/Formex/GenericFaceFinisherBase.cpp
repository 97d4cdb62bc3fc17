/*
 * Provides the class definitions behind the finisher types' A_CLASS declarations.
 */
#include "Formex/GenericFaceFinisherBase.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(GenericFaceFinisherBase, AObject, A_KIND_ONLY)
A_CLASS_DEF(DummyFaceFinisher, GenericFaceFinisherBase, A_KIND_ONLY)
