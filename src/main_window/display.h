#pragma once

// Prefers X11 to Wayland. Scales images, dials and spacing like text, by the scale factor of the desktop, including
// fractions such as 1.25. Call it before creating the application object.
void set_up_display();
