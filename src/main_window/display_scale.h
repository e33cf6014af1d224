#pragma once

// Lets pictures, dials and distances grow with the texts, as the desktop wants them, also by a half or a quarter. Call
// it before there is an application object.
void follow_display_scale();
