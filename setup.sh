# Sourced by ./run and ./test: installs what is missing (Debian 12 and 13) and builds.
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
# Debian 12 has the plugins for the icons in libqt6svg6.
grep -qs '^VERSION_ID="12"' /etc/os-release || packages+=(qt6-svg-plugins)
test_packages=(libgtest-dev libgmock-dev libbenchmark-dev poppler-utils xvfb xdotool)

# The functions below hold a lock, so that a second start waits for the first one.

# setup PACKAGE...
setup() (
    flock 9
    missing=()
    for package in "$@"; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || exit 0
    echo "Installing: ${missing[*]}"
    # A source of other software that cannot be reached does not matter here.
    install="apt-get update -q -o DPkg::Lock::Timeout=-1
apt-get install -q -y -o DPkg::Lock::Timeout=-1 --no-install-recommends ${missing[*]}"
    as_root=()
    [ "$(id -u)" = 0 ] || as_root=(sudo)
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive sh -c "$install" 9<&- && exit 0
    printf '\nSome packages are missing. Run this as root, then start again:\n\n%s\n\n' "$install" >&2
    exit 1
) 9<"$root"

# One job for each core, but no more than the free memory carries.
job_count() {
    local megabytes_each=$1 cores free
    cores=$(nproc)
    free=$(awk '/^MemAvailable/ { print int($2 / 1024) }' /proc/meminfo)
    local most=$((free / megabytes_each))
    echo $((most < 1 ? 1 : most < cores ? most : cores))
}

# build FOLDER MEGABYTES_PER_JOB CMAKE_OPTION... -- TARGET...
build() (
    flock 9
    folder=$root/$1 megabytes=$2 options=()
    shift 2
    while [ "$1" != -- ]; do
        options+=("$1")
        shift
    done
    shift
    # CMake cannot go on with a build that was made in another folder.
    made_in=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null || true)
    [ -z "$made_in" ] || [ "$made_in" -ef "$root" ] || rm -rf "$folder"
    cmake -S "$root" -B "$folder" -G Ninja "${options[@]}" >/dev/null
    cmake --build "$folder" -j "$(job_count "$megabytes")" --target "$@"
) 9<"$root"
