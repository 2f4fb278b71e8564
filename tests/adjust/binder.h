#pragma once
// Turns an operation into a row of the map that CheckTable takes: ROW(SetLayerLight).

#include "adjust/adjust.h"
#include "support/golden.h"

#include <tuple>

// Hands out what an operation asks for by the types of its parameters: the document and the layer's index,
// copies of the layer's planes as sources, then the row's arguments in their order.
class TBinder
{
public:
    explicit TBinder(TScene& scene) : scene(scene) {}

    template <class T> decltype(auto) Next()
    {
        if constexpr (std::is_same_v<T, TqzImageVcl&>) {
            wantsindex = true;
            return (scene.img);
        } else if constexpr (std::is_same_v<T, const TBitmap&>) {
            return (sources++ == 0 ? scene.src : scene.src8);
        } else if constexpr (std::is_same_v<T, TBitmap&>) {
            return (scene.dst);
        } else if constexpr (std::is_same_v<T, bool>) {
            return scene.Bool(place++);
        } else if constexpr (std::is_same_v<T, double>) {
            return scene.Real(place++);
        } else if constexpr (std::is_same_v<T, TCurve>) {
            return TableOf(scene.Text(place++));
        } else {
            if (std::exchange(wantsindex, false))
                return T(scene.index);
            const int argument = place++;
            return T(scene.Text(argument).startsWith('#') ? scene.Color(argument) : scene.Int(argument));
        }
    }

private:
    TScene& scene;
    int place = 0, sources = 0;
    bool wantsindex = false;
};

template <class... A> TOperation Bound(bool (*operation)(A...))
{
    return [=](TScene& scene) {
        TBinder binder(scene);
        std::tuple<decltype(binder.Next<A>())...> arguments{binder.Next<A>()...};
        return std::apply(operation, std::move(arguments));
    };
}

#define ROW(operation)                                                                                       \
    {                                                                                                        \
#operation, Bound(operation)                                                                         \
    }
