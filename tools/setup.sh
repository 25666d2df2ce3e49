# Sourced by run and test: moves to the project and installs the Debian packages that are missing.
cd "$(dirname "${BASH_SOURCE[0]}")/.." || exit 1

packages=(
  clang-19 lld-19 llvm-19 libclang-rt-19-dev ccache ninja-build cmake pkg-config
  libsdl2-dev libvorbis-dev libgles-dev libegl-dev libgl1-mesa-dri libegl1 libgles2
  libfreetype-dev libharfbuzz-dev libstb-dev librsvg2-bin
  libcurl4-openssl-dev ca-certificates libcpp-httplib-dev libssl-dev zlib1g-dev libzstd-dev libfmt-dev
  libgtest-dev libgmock-dev libbenchmark-dev
)
installed=$(dpkg-query -W -f='${db:Status-Status} ${Package}\n' "${packages[@]}" 2>/dev/null | sed -n 's/^installed //p')
missing=$(comm -23 <(printf '%s\n' "${packages[@]}" | sort) <(sort <<<"$installed"))
if [ -n "$missing" ]; then
  install="apt-get update && apt-get install -y --no-install-recommends "$(echo $missing)
  echo "Installing packages: "$missing >&2
  if [ "$(id -u)" = 0 ]; then
    DEBIAN_FRONTEND=noninteractive sh -c "$install" >&2
  else
    sudo DEBIAN_FRONTEND=noninteractive sh -c "$install" >&2
  fi || { printf 'The packages could not be installed. As root, run:\n  %s\n' "$install" >&2; exit 1; }
fi

# Builds a preset of CMakePresets.json; tells only of what goes wrong or takes long.
build() {
  # A folder that was moved or copied still names the old place.
  local home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$1/CMakeCache.txt" 2>/dev/null)
  if [ ! -f "build/$1/build.ninja" ] || [ ! "$home" -ef . ]; then
    cmake --fresh --preset "$1" >&2 || exit 1
  fi
  cmake --build --preset "$1" "${@:2}" >&2 || exit 1
  ninja -C "build/$1" -t cleandead >/dev/null # what files that have moved or gone left behind
}
