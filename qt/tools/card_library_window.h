// The cards of all collections, with a picture of the selected one, and buttons that show it on the
// calculator or load it.
#pragma once

#include <QTimer>

#include "bridge/card_library.h"
#include "tools/tool_window.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTreeView;

namespace qdq {

class CardTable;

class CardLibraryWindow : public ToolWindow {
    Q_OBJECT

public:
    explicit CardLibraryWindow(ToolHost& host);
    void refresh() override;
    void calculatorReplaced() override;

protected:
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    void fillRows();
    void select();
    void describe();
    void updatePreview();
    void showSelected();
    void loadSelected();
    void load(qdq_card_id card);

    CardTable* table;
    std::optional<qdq_card_id> selected;  // the last one
    unsigned about = 0;                   // the calculator that the rows are for
    QLineEdit* search;
    QCheckBox* allModels;
    QTreeView* cards;
    QLabel* preview;
    QLabel* status;
    QPushButton* showButton;
    QPushButton* loadButton;
    bool toldProblems = false;
    QTimer settled;  // a translation is tried once the selection has stood for a moment
};

}  // namespace qdq
