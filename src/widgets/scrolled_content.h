#pragma once

class QWidget;

// Fills the page with a widget that scrolls where the page is too small, so that no page makes its window grow. The
// content needs a layout; one that the page has already moves there with all that is in it.
QWidget *add_scrolled_content(QWidget *page);
