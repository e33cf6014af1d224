#include "bindings/quorblet_motion_detector.h"
#include "plugin_system/plugins/motion_detector/motion_label.h"

namespace motion_detector {

static const RegisterTab<ControlTab<QuorbletMotionDetector, add_motion_label>> registered{"motion_detector"};

} // namespace motion_detector
