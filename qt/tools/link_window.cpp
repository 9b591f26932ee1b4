/*
 * Offers a small form for one of the calculator's links, with its fields taken from a table of
 * link kinds. Connect reads the fields, calls the bridge and warns with the text it returns, if
 * any; Disconnect calls the bridge directly. A repeated refresh() brings the status text up to
 * date without a click.
 */
#include "tools/link_window.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace qdq {
namespace {

// A null label means that the kind has no such field.
struct Field {
    const char *label, *text;
};
// The fields have fixed places: the address or device, then the port or baud rate, then the
// incoming port.
struct Kind {
    const char* title;
    std::array<Field, 3> fields;
    const char* wrongNumber;
};

constexpr const char* wrongPort =
    QT_TRANSLATE_NOOP("LinkWindow", "Enter a valid UDP port (1-65535).");
constexpr const char* wrongSpeed =
    QT_TRANSLATE_NOOP("LinkWindow", "Enter a serial device and a supported baud rate.");

// By qdq_link.
constexpr Kind kinds[] = {
    {"Virtual HP-IL",
     {{{"Peer IPv4 address", "127.0.0.1"},
       {"Outgoing TCP port", "60001"},
       {"Incoming TCP port", "60000"}}},
     "Enter valid TCP ports from 1 to 65535 (incoming 0 chooses a free port)."},
    {"PIL-Box Serial Connection",
     {{{"PIL-Box serial device", "/dev/ttyUSB0"}, {"Baud (115200 or 230400)", "115200"}, {}}},
     wrongSpeed},
    {"Infrared Printer UDP",
     {{{"Printer IPv4 address", "127.0.0.1"}, {"UDP port", "5025"}, {}}},
     wrongPort},
    {"82143A Printer UDP",
     {{{"Printer IPv4 address", "127.0.0.1"}, {"UDP port", "5025"}, {}}},
     wrongPort},
    {"82143A Serial Connection",
     {{{"Printer serial device", "/dev/ttyUSB0"}, {"Baud (default 9600)", "9600"}, {}}},
     wrongSpeed},
};
// The link's value is the index, so the table must keep the order of qdq_link and have an entry
// for each value passed in.
const Kind& kindOf(qdq_link link) { return kinds[size_t(link)]; }

}  // namespace

LinkWindow::LinkWindow(ToolHost& owner, qdq_link which)
    : ToolWindow(owner, tr(kindOf(which).title), {460, 260}), link(which) {
    auto* layout = new QVBoxLayout(this);
    auto* form = new QFormLayout;
    // An input stays null where the label is null, and number() relies on that.
    for (size_t n = 0; n < fields.size(); ++n)
        if (const Field& field = kindOf(link).fields[n]; field.label)
            form->addRow(tr(field.label), fields[n] = new QLineEdit(field.text));
    layout->addLayout(form);

    auto* buttons = new QHBoxLayout;
    auto* open = new QPushButton(tr("Connect"));
    auto* close = new QPushButton(tr("Disconnect"));
    buttons->addWidget(open);
    buttons->addWidget(close);
    buttons->addStretch();
    layout->addLayout(buttons);
    if (link == qdq_link::hpil_tcp)
        layout->addWidget(autoIdy = new QCheckBox(tr("Automatic IDY frames")));
    layout->addWidget(status = new QLabel);
    status->setWordWrap(true);
    status->setMinimumHeight(48);
    layout->addStretch();

    connect(open, &QPushButton::clicked, this, [this] {
        const QString why = connectNow();
        if (!why.isEmpty()) warn(why);
    });
    connect(close, &QPushButton::clicked, this, [this] {
        qdq_link_disconnect(app(), link);
        refresh();
    });
    // Uses clicked, which setChecked() does not emit, so refresh() can set the box without sending
    // the value back to the calculator.
    if (autoIdy)
        connect(autoIdy, &QCheckBox::clicked, this, [this](bool on) {
            qdq_hpil_auto_idy_set(app(), on);
            refresh();
        });
    refreshEvery(250);
}

void LinkWindow::refresh() {
    const QString text = QString::fromStdString(qdq_link_status(app(), link));
    // This runs again and again, so the label is touched only when its text differs.
    if (status->text() != text) status->setText(text);
    if (!autoIdy) return;
    autoIdy->setEnabled(qdq_hpil_auto_idy_available(app()));
    autoIdy->setChecked(qdq_hpil_auto_idy_get(app()));
}

// Gives no value for text that is not a whole unsigned number, such as an empty field, "-1" or
// "96x". A field that the kind lacks counts as 0, so it never blocks connecting.
std::optional<unsigned> LinkWindow::number(size_t field) const {
    if (!fields[field]) return 0;
    bool whole = false;
    const unsigned value = fields[field]->text().trimmed().toUInt(&whole);
    return whole ? std::optional(value) : std::nullopt;
}

// What is missing is told first, whatever the fields say.
QString LinkWindow::connectNow() {
    const auto port = number(1), incoming = number(2);
    QString why;
    // A link that is not ready is still passed to qdq_link_connect(), with empty values, to get
    // its reason as text. Only a ready link has its numbers checked, and wrong ones stop the
    // attempt before the bridge is called.
    if (!qdq_link_ready(app(), link))
        why = QString::fromStdString(qdq_link_connect(app(), link, {}, 0, 0));
    else if (!port || !incoming)
        why = tr(kindOf(link).wrongNumber);
    else
        why = QString::fromStdString(qdq_link_connect(
            app(), link, fields[0]->text().trimmed().toStdString(), *port, *incoming));
    // Done after failures too, so the status and the host follow whatever the attempt left behind.
    refresh();
    host.calculatorChanged();
    return why;
}

}  // namespace qdq
