#include "services/cloud/record.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>
#include <QUuid>

Record Record::create(const QString& type, const QString& id) {
  return {.type = type, .id = id.isEmpty() ? QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper() : id};
}

qint64 Record::now() { return QDateTime::currentMSecsSinceEpoch(); }

QString Record::text(const QString& key, const QString& otherwise) const {
  QString text = fields.value(key).toString();
  return text.isEmpty() ? otherwise : text;
}

qint64 Record::integer(const QString& key, qint64 otherwise) const {
  return has(key) ? fields[key].toLongLong() : otherwise;
}

QStringList Record::list(const QString& key) const {
  return QJsonDocument::fromJson(text(key).toUtf8()).toVariant().toStringList();
}

void Record::set(const QString& key, const QVariant& value) {
  changed.insert(key);
  if (value.typeId() == QMetaType::QStringList) {
    QJsonDocument list(QJsonArray::fromStringList(value.toStringList()));
    fields[key] = QString::fromUtf8(list.toJson(QJsonDocument::Compact));
  } else {
    fields[key] = value.typeId() == QMetaType::Bool ? QVariant(value.toLongLong()) : value;
  }
}

Error recordError(RecordError code, const QString& text) { return {kRecordErrorDomain, int(code), text.toStdString()}; }

bool is(const Failure& failure, RecordError code) {
  return failure && failure->domain == kRecordErrorDomain && failure->code == int(code);
}

bool mayNeedPassword(const Failure& failure) {
  return is(failure, RecordError::NotAuthenticated) || is(failure, RecordError::Refused);
}

bool keepsUsOut(const Failure& failure) {
  return failure && failure->domain == kRecordErrorDomain && failure->code >= int(RecordError::ShutOut);
}
