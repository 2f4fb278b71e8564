#pragma once
// Looks for a function in an ELF or PE library of 32 or 64 bits. The file is read as data and never loaded.

#include <QByteArray>
#include <QString>

enum class TExport
{
    Found,
    Missing,
    NoLibrary // another kind of file, or a damaged one
};

TExport FindExport(QByteArrayView library, const QByteArray& name);
TExport FindExportInFile(const QString& path, const QByteArray& name);
