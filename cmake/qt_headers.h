// Precompiled for everything that draws: these headers cost more to parse than most of our files.
#pragma once

#include <QtCore>
#include <QtWidgets>

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <variant>
#include <vector>
