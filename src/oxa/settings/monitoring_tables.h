#pragma once

#include <functional>
#include <map>
#include <memory>

#include <QTreeView>

#include "oxa/settings/monitoring_rules.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QSpinBox;
class QStandardItem;
class QStandardItemModel;

// The two tables of the server monitoring. Their cells contain widgets, which hold all data.
namespace oxa {

using UidLists = std::map<QString, QStringList>; // UIDs of a host's Quorblets, by MonitoredKind::uids

class MonitoredHostTable final : public QTreeView {
    Q_OBJECT

public:
    MonitoredHostTable();

    static constexpr int NAME_COLUMN = 7; // hidden here, but shown by the combo boxes of the rules

    void clear();
    void add(const MonitoredHost &host, bool is_default); // the default host can't be renamed or removed
    void remove(int row);

    int count() const { return int(rows_.size()); }
    int find(const QString &name) const; // its row, or -1
    MonitoredHost host(int row) const;
    bool has_authentication(int row) const;
    bool is_default(int row) const { return rows_[size_t(row)].is_default; }
    bool is_used(int row) const;
    void set_used(int row, bool used);

    void set_uids(const QString &name, const UidLists &uids);
    QStringList *find_uids(const QString &name, const QString &list); // null if the host was never enumerated

signals:
    void changed();
    void renamed(int row);
    void refresh_clicked(int row);
    void remove_clicked(int row);

private:
    struct Row {
        QStandardItem *name_item;
        QCheckBox *used;
        QLineEdit *name;
        QSpinBox *port;
        QComboBox *authentication;
        QLineEdit *secret;
        bool is_default;
    };

    QStandardItemModel *const model_;
    std::vector<Row> rows_;
    std::map<QString, UidLists> uids_;
};

class MonitoringRuleTable final : public QTreeView {
    Q_OBJECT

public:
    explicit MonitoringRuleTable(MonitoredHostTable *hosts);

    void clear();
    void add(const MonitoringRule &rule);
    void remove(int row);
    void remove_those_of(const std::function<bool(int host)> &is_concerned); // removes rules by the row of their host

    int count() const { return int(rows_.size()); }
    std::vector<MonitoringRule> rules() const;

    void enable_mail(bool enabled);
    void update_uids(int host); // call it after a host was enumerated or renamed

signals:
    void changed();

private:
    // Edits a range or four channels, depending on the kind.
    struct LimitsEdit {
        QWidget *widget;
        std::function<MonitoredLimits()> get;
    };
    struct Row {
        QStandardItem *item;
        QLineEdit *name;
        QComboBox *host, *kind, *uid;
        LimitsEdit warning, critical;
        QLabel *unit;
        QComboBox *mail;
    };

    LimitsEdit make_limits(const MonitoredKind &kind, const MonitoredLimits &limits, const QColor &outside);
    void show_limits(Row &row, const MonitoredLimits &warning, const MonitoredLimits &critical);
    void choose_uid(const Row &row, const QString &wanted);
    void update_used();
    void set_changed();

    MonitoredHostTable *const hosts_;
    QStandardItemModel *const model_;
    std::vector<std::unique_ptr<Row>> rows_;
    bool mail_enabled_ = false;
};

} // namespace oxa
