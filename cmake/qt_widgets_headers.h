// Precompiled for all targets that use Qt Widgets.
#pragma once

#include "qt_headers.h"

#include <QtWidgets>
