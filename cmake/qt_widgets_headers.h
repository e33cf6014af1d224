// Precompiled for everything that draws.
#pragma once

#include "qt_headers.h"

#include <QtWidgets>
