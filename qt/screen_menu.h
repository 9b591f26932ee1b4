// The menu of the HP-75's large screen: its size, its font, and hints for the function keys.
#pragma once

#include <QMenu>

#include "bridge/hp75.h"

namespace qdq {

class FaceWidget;

class ScreenMenu : public QMenu {
    Q_OBJECT

public:
    ScreenMenu(FaceWidget& face, QWidget* parent);
    void applySaved();  // to the calculator that was opened

private:
    void fill();
    void setSize(qdq_screen_size size);
    void setHints(bool shown);
    void setFont(int font);

    FaceWidget& face;
};

}  // namespace qdq
