#include "support/test_data.h"

QString TestData(const QString& name)
{
    return TEST_DATA + name;
}
