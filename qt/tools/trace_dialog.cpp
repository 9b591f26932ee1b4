/*
 * Lets the user choose what an instruction trace records, and for which ROM addresses and bank,
 * then passes this as one qdq_trace_wish to the bridge. The constructor makes the check boxes from
 * the choices table and keeps them with their bits, and start() reads them back. The trace itself
 * runs behind the bridge: the dialog keeps no state of it and asks for its status on being shown,
 * after starting or stopping, and on a timer.
 */
#include "tools/trace_dialog.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "bridge/debugger.h"
#include "message.h"
#include "new_file.h"
#include "tools/tool_host.h"

namespace qdq {
namespace {

// The bits are distinct powers of two, so they can be combined in one number. The texts are only
// marked for translation here and go through tr() when the boxes are made.
constexpr struct {
    const char* text;
    unsigned bit;  // 0: the file is appended to
    bool on = false;
} choices[] = {
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "CPU registers"), 1},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "Clock registers"), 2},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "IR registers"), 4},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "Octal addresses"), 8},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "HP-IL frames"), 16},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "Append to file"), 0},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "Opcode (numeric)"), 32, true},
    {QT_TRANSLATE_NOOP("qdq::TraceDialog", "Module labels"), 64},
};

// One to four hexadecimal digits, or -1.
int address(const QLineEdit* edit) {
    // toInt() alone is too lenient: it reads "0x1F" as 31, but the "x" fails the digit test and
    // the result is -1. "1F" passes both and gives 31. Four digits at most keep the number within
    // FFFF.
    bool valid = false;
    const int number = edit->text().toInt(&valid, 16);
    const QString& text = edit->text();
    const bool digits =
        !text.isEmpty() && text.size() <= 4 && std::all_of(text.begin(), text.end(), [](QChar c) {
            return QString("0123456789abcdefABCDEF").contains(c);
        });
    return valid && digits ? number : -1;
}

}  // namespace

TraceDialog::TraceDialog(QWidget* parent, ToolHost& owner) : QDialog(parent), host(owner) {
    setWindowTitle(tr("Instruction Trace"));
    auto* column = new QVBoxLayout(this);
    auto* grid = new QGridLayout;
    int place = 0;
    for (const auto& choice : choices) {
        auto* box = new QCheckBox(tr(choice.text));
        box->setChecked(choice.on);
        box->setObjectName(choice.bit ? QString("traceBit%1").arg(choice.bit) : "traceAppend");
        // Two boxes to a row: the fourth has place 3 and lands in row 1, column 1.
        grid->addWidget(box, place / 2, place % 2);
        ++place;
        // The box without a bit becomes a field of its own, because start() needs it for choosing
        // the file as well.
        if (choice.bit)
            options.append({choice.bit, box});
        else
            append = box;
    }
    column->addLayout(grid);

    from = new QLineEdit("0000");
    to = new QLineEdit("FFFF");
    for (auto* edit : {from, to}) edit->setMaximumWidth(70);
    bank = new QComboBox;
    bank->addItems({tr("All"), "1", "2", "3", "4"});
    auto* range = new QHBoxLayout;
    range->addWidget(new QLabel(tr("ROM range (hex)")));
    range->addWidget(from);
    range->addWidget(new QLabel(tr("to")));
    range->addWidget(to);
    range->addWidget(new QLabel(tr("Bank")));
    range->addWidget(bank);
    range->addStretch();
    column->addLayout(range);

    auto* startButton = new QPushButton(tr("Start trace..."));
    auto* stopButton = new QPushButton(tr("Stop trace"));
    // Push buttons in a dialog compete for the Return key by default; this leaves it to the start
    // button.
    stopButton->setAutoDefault(false);
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(startButton);
    buttons->addWidget(stopButton);
    buttons->addStretch();
    column->addLayout(buttons);
    status = new QLabel(tr("Trace inactive (64 MiB limit per session)"));
    status->setWordWrap(true);
    column->addWidget(status);
    setObjectName("trace");
    from->setObjectName("traceFrom");
    to->setObjectName("traceTo");
    bank->setObjectName("traceBank");
    startButton->setObjectName("traceStart");
    stopButton->setObjectName("traceStop");
    status->setObjectName("traceStatus");

    connect(startButton, &QPushButton::clicked, this, &TraceDialog::start);
    connect(stopButton, &QPushButton::clicked, this, [this] {
        qdq_trace_stop(host.app());
        refresh();
    });
    // The timer runs for as long as the dialog exists, but the bridge is not asked while the
    // dialog is hidden.
    connect(&timer, &QTimer::timeout, this, [this] {
        if (isVisible()) refresh();
    });
    timer.start(500);
}

void TraceDialog::showEvent(QShowEvent* event) {
    // Without this, an old status could stand there until the timer next fires, up to half a
    // second later.
    refresh();
    QDialog::showEvent(event);
}

void TraceDialog::refresh() {
    if (!host.app()) return;
    // The idle text is matched exactly and replaced by a translated one that names the limit;
    // other texts are shown as they come.
    const QString now = QString::fromStdString(qdq_trace_status(host.app()));
    status->setText(now == "Trace inactive" ? tr("Trace inactive (64 MiB limit per session)")
                                            : now);
}

void TraceDialog::start() {
    qdq_trace_wish wish;
    wish.first = address(from);
    wish.last = address(to);
    // A bad upper end is -1 and so lies below any valid first address, which lets the second
    // comparison catch it, too. Equal ends are allowed and mean a single address.
    if (wish.first < 0 || wish.last < wish.first) {
        showMessage(this, QMessageBox::Warning, tr("Instruction trace"),
                    tr("Enter an inclusive hex range from 0000 to FFFF."));
        return;
    }
    // With the boxes for 1, 4 and 32 ticked, for instance, the bits set here make 37.
    for (const auto& [bit, box] : options)
        if (box->isChecked()) wish.options |= bit;
    wish.append = append->isChecked();
    // "All" is entry 0 and becomes -1; banks "1" to "4" become 0 to 3.
    wish.bank = bank->currentIndex() - 1;

    const QString filter = tr("Trace text (*.txt);;All files (*)");
    // Appending needs a file that exists, hence the dialog for opening one. An empty name ends the
    // start without a message.
    const QString file =
        wish.append ? QFileDialog::getOpenFileName(this, tr("Instruction trace"), {}, filter)
                    : chooseNewFile(this, tr("Instruction trace"), filter, "trace.txt");
    if (file.isEmpty()) return;
    if (!qdq_trace_start(host.app(), file.toStdString(), wish))
        showMessage(this, QMessageBox::Warning, tr("Instruction trace"),
                    tr("Cannot start trace. Stop any active trace and check the destination."));
    refresh();
}

}  // namespace qdq
