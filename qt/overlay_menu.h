// The menu of keyboard overlays: those that fit the open calculator, and files of the user's own.
#pragma once

#include <QMenu>

namespace qdq {

class FaceWidget;

class OverlayMenu : public QMenu {
    Q_OBJECT

public:
    OverlayMenu(FaceWidget& face, QWidget* parent);
    // Looks for the overlays that the program offers, beside the calculators or among them.
    void openLibrary(const QString& calculators);
    void openFile(const QString& path);
    void restore();  // the one that the user chose for this model

signals:
    void refused(const QString& title, const QString& why);

private:
    void fill();
    void addOverlay(QMenu* menu, const QString& name, int index);
    void browse();
    void report(bool shown, const std::string& why, const QString& chosen);
    QString model() const;

    FaceWidget& face;
    QString libraryError;
};

}  // namespace qdq
