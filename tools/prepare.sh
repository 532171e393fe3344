# Sourced by play, check and serve: brings the Debian packages that are missing, and leaves root again when the
# person who typed "sudo" owns this folder. `packages`, if it is set before, names fewer.

[ -n "${packages[*]-}" ] || packages=(
    g++ cmake ninja-build ccache mold pkg-config clang-format-16
    libsdl2-dev libepoxy-dev libopenal-dev libsndfile1-dev libfreetype-dev libfontconfig-dev
    zlib1g-dev liblua5.1-0-dev libjpeg62-turbo-dev libssl-dev libbullet-dev libsqlite3-dev
    libavformat-dev libavcodec-dev libswscale-dev libswresample-dev libavutil-dev
    libgtest-dev libbenchmark-dev
    fonts-bebas-neue fonts-dejavu-core fonts-dejavu-extra libgl1-mesa-dri libegl1
    glslang-tools xvfb xdotool iproute2 nftables
)

missing=()
for package in "${packages[@]}"; do
    status=$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) || status=none
    [ "$status" = installed ] || missing+=("$package")
done

if ! [ -w . ] || { [ -e build ] && ! [ -w build ]; }; then
    echo "$(id -un) may not write into $PWD, which belongs to $(stat -c %U .). Build it in a copy of your own." >&2
    exit 1
fi

if [ ${#missing[@]} -gt 0 ]; then
    as_root=()
    if [ "$(id -u)" != 0 ]; then
        as_root=(sudo)
        if ! command -v sudo >/dev/null; then
            echo "Packages are missing, and there is no sudo to install them with. Do it as root:" >&2
            echo "    apt-get install --no-install-recommends ${missing[*]}" >&2
            exit 1
        fi
    fi
    echo "Installing: ${missing[*]}"
    "${as_root[@]}" apt-get update -q
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends "${missing[@]}"
fi

if [ "$(id -u)" = 0 ] && [ -n "${SUDO_USER:-}" ] && [ "$SUDO_USER" != root ] &&
   [ "$(stat -c %U .)" = "$SUDO_USER" ]; then
    exec sudo -u "$SUDO_USER" -H --preserve-env=DISPLAY,WAYLAND_DISPLAY,XDG_RUNTIME_DIR "$0" "$@"
fi
