// A program in a debugger: a row for each instruction or step, with marks for where it stands and
// where it stops.
#pragma once

#include <QTreeWidget>

namespace qdq {

class CodeList : public QTreeWidget {
    Q_OBJECT

public:
    struct Position {
        int area = 0;     // the bank, or the program
        int address = 0;  // or the step
        bool operator==(const Position&) const = default;
    };
    struct Row {
        Position at;
        bool stops = false;  // the machine can stop in front of it
        char mark = ' ';     // of a breakpoint: '*', or '-' for a disabled one
        QString place, text, codes;
        int target = -1;  // of a branch
        bool operator==(const Row&) const = default;
    };

    explicit CodeList(QWidget* parent = nullptr);

    // Keeps the selection while the rows stay.
    void show(const QList<Row>& rows, std::optional<Position> current);
    void select(std::optional<Position> position);
    int rowsInView() const;

signals:
    // None when the machine cannot stop there.
    void positionChosen(std::optional<qdq::CodeList::Position> position);

private:
    QList<Row> shown;
    std::optional<Position> standing;  // where the machine was last
};

}  // namespace qdq
