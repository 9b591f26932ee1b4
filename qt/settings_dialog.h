// All of the user's general choices in one dialog, which keeps them when it is accepted.
#pragma once

#include <QDialog>
#include <QList>
#include <functional>

#include "settings.h"

class QBoxLayout;
class QFormLayout;

struct qdq_app;

namespace qdq {

class SettingsDialog : public QDialog {
    Q_OBJECT

public:
    // The calculator tells which dialects it has; there may be none.
    SettingsDialog(const qdq_app* app, QWidget* parent);
    void accept() override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void addBox(const QString& text, const Setting<bool>& setting);
    void addChoice(const QString& label, const QStringList& texts, int current,
                   std::function<void(int)> keep);
    void addResume();
    void addDialects(const qdq_app* app);

    QWidget* page;
    QBoxLayout* column;
    QFormLayout* rows;
    QList<std::function<void()>> keeps;  // what the user chose, one each
};

}  // namespace qdq
