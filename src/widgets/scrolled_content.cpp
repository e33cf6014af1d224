#include "widgets/scrolled_content.h"

#include <QScrollArea>
#include <QVBoxLayout>

namespace {

// A scroll area gives a widget with word-wrapped text its preferred height. This one asks for its minimum height only.
class Content final : public QWidget {
public:
    int heightForWidth(int width) const override { return layout()->minimumHeightForWidth(width); }
};

} // namespace

QWidget *add_scrolled_content(QWidget *page) {
    auto *content = new Content;
    if (QLayout *present = page->layout())
        content->setLayout(present);
    auto *area = new QScrollArea;
    area->setFocusPolicy(Qt::NoFocus);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setWidget(content);
    content->setAutoFillBackground(false); // tab pages have their own background
    area->viewport()->setAutoFillBackground(false);
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->addWidget(area);
    return content;
}
