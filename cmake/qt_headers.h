// Precompiled for everything that uses Qt: these headers cost more to parse than most of our files.
#pragma once

#include <QtCore>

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
