/*
 * Keeps the table from tool codes to the functions that make the tools; TToolRow objects fill it,
 * and MakeTool and HasTool look codes up.
 */
#include "docwindow/tool.h"

#include <map>

namespace kvimage
{
static std::map<int, std::function<std::unique_ptr<TTool>()>>& Tools()
{
    // Created at first use, so static rows in other source files can register in whatever order
    // they are initialised.
    static std::map<int, std::function<std::unique_ptr<TTool>()>> tools;
    return tools;
}

TToolRow::TToolRow(int code, std::function<std::unique_ptr<TTool>()> make) : TToolRow({code}, std::move(make))
{
}

TToolRow::TToolRow(std::initializer_list<int> codes, std::function<std::unique_ptr<TTool>()> make)
{
    for (const int code : codes)
        if (!Tools().emplace(code, make).second)
            qFatal("tool %d is registered twice", code);
}

std::unique_ptr<TTool> MakeTool(int code)
{
    const auto found = Tools().find(code);
    return found == Tools().end() ? nullptr : found->second();
}

bool HasTool(int code)
{
    return Tools().contains(code);
}
}
