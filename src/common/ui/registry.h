#pragma once

#include <QString>

#include <functional>
#include <initializer_list>
#include <map>
#include <utility>

// Functions of a program's main window that are found by name. Each folder adds its own before main() runs:
//     static const TRegistry<TForm1, void> commands{{"N30Click", N30Click}, {"N31Click", N31Click}};
template <class TMain, class TResult> struct TRegistry
{
    using TFunction = std::function<TResult(TMain& main)>;

    TRegistry(std::initializer_list<std::pair<const char*, TFunction>> rows)
    {
        for (const auto& [name, function] : rows)
            Add(name, function);
    }

    // Registers one function under several names; it can tell them apart by CommandSender().
    TRegistry(const TFunction& function, std::initializer_list<const char*> names)
    {
        for (const char* name : names)
            Add(name, function);
    }

    // Null when nobody has added the name.
    static const TFunction* Find(const QString& name)
    {
        const auto found = Rows().find(name);
        return found == Rows().end() ? nullptr : &found->second;
    }

private:
    static void Add(const char* name, const TFunction& function)
    {
        if (!Rows().emplace(QString::fromUtf8(name), function).second)
            qFatal("%s is registered twice", name);
    }

    static std::map<QString, TFunction>& Rows()
    {
        static std::map<QString, TFunction> rows;
        return rows;
    }
};
