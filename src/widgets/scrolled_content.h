#pragma once

class QWidget;

// Fills the page with a widget that scrolls if the page is too small, so that the page can't enlarge its window.
// Returns that widget, which needs a layout. If the page already has one, it is moved there with its content.
QWidget *add_scrolled_content(QWidget *page);
