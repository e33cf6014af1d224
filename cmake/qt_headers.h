// Precompiled for all targets that use Qt: parsing these headers takes longer than most of the project's files.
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
