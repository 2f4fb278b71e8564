# Sourced by ./run and ./test: installs what is missing (Debian 12) and builds.
root=$(cd "$(dirname "${BASH_SOURCE[0]}")" && pwd)

# What building and using the programs needs, and what only tests and benchmarks need.
packages=(
    g++ cmake ninja-build ccache mold
    qt6-base-dev qt6-svg-dev libqt6svg6 qt6-image-formats-plugins qt6-translations-l10n
    liberfa-dev libjpeg-dev zlib1g-dev libdeflate-dev libgif-dev libgl-dev libxcb1-dev libxcb-xfixes0-dev
    libcups2-dev
    pkgconf libavformat-dev libavcodec-dev libavutil-dev libswscale-dev
    fonts-noto-cjk fonts-arphic-ukai fonts-wqy-microhei xdg-utils fcitx5-frontend-qt6
)
test_packages=(libgtest-dev libgmock-dev libbenchmark-dev poppler-utils xvfb xdotool)

# setup PACKAGE...
setup() {
    local package missing=()
    for package in "$@"; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    echo "Installing: ${missing[*]}"
    local as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    # A source of other software that cannot be reached does not matter here.
    "${as_root[@]}" apt-get update -q || true
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -q -y --no-install-recommends "${missing[@]}"
}

# One job for each core, but no more than the free memory carries.
job_count() {
    local megabytes_each=$1 cores free
    cores=$(nproc)
    free=$(awk '/^MemAvailable/ { print int($2 / 1024) }' /proc/meminfo)
    local most=$((free / megabytes_each))
    echo $((most < 1 ? 1 : most < cores ? most : cores))
}

# build FOLDER MEGABYTES_PER_JOB CMAKE_OPTION... -- TARGET...
build() {
    local folder=$root/$1 megabytes=$2 options=()
    shift 2
    while [ "$1" != -- ]; do
        options+=("$1")
        shift
    done
    shift
    cmake -S "$root" -B "$folder" -G Ninja "${options[@]}" >/dev/null
    cmake --build "$folder" -j "$(job_count "$megabytes")" --target "$@"
}
