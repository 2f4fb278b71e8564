#include "shell/commands.h"

#include <map>

namespace kvimage
{
static std::map<QString, THandler>& Commands()
{
    static std::map<QString, THandler> commands;
    return commands;
}

TCommands::TCommands(std::initializer_list<std::pair<const char*, THandler>> rows)
{
    for (const auto& [name, handler] : rows)
        Commands()[QString::fromUtf8(name)] = handler;
}

const THandler* FindCommand(const QString& name)
{
    const auto found = Commands().find(name);
    return found == Commands().end() ? nullptr : &found->second;
}
}
