# Read by the scripts at the root: gets what a build needs and builds a preset.

packages=(g++ cmake ninja-build pkg-config libopenni-dev openni-utils libgtest-dev libgmock-dev libbenchmark-dev
  libflann-dev default-jdk-headless libopenni-java)

install_packages() {
  local missing=() package
  for package in "${packages[@]}"; do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  local root=()
  if [ "$(id -u)" -ne 0 ]; then
    if ! { command -v sudo >/dev/null && sudo true; }; then
      echo "Packages are missing. Let root install them, then try again:"
      echo "apt-get update && apt-get install --no-install-recommends ${missing[*]}"
      return 1
    fi >&2
    root=(sudo)
  fi
  echo "Installing ${missing[*]}"
  "${root[@]}" apt-get update -qq
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# Reads a build's output. A terminal gets the progress on one line; elsewhere it is said once that there is work.
show_progress() {
  local line said=
  while IFS= read -r line; do
    [[ $line == \[*\]\ Building* ]] || continue
    if [ -t 1 ]; then
      printf '\r\e[KBuilding %s' "${line%% *}"
    elif [ -z "$said" ]; then
      echo "Building"
      said=yes
    fi
  done
  if [ -t 1 ]; then printf '\r\e[K'; fi
}

# build PRESET [TARGET...]: says nothing but how far it is and what is wrong. Needs pipefail.
build() {
  local preset=$1 folder=build/$1 source fresh=() log
  shift
  # An installation as root leaves its manifest.
  if ! mkdir -p "$folder" 2>/dev/null ||
    [ -n "$(find "$folder" ! -writable ! -name install_manifest.txt -print -quit)" ]; then
    echo "$PWD/build belongs to another user, at least in part. Remove it as root, or use a clone of your own." >&2
    return 1
  fi
  # CMake refuses to go on with the build of a clone that has moved.
  source=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null || true)
  [ "$source" -ef . ] || fresh=(--fresh)
  log=$(mktemp)
  if ! { cmake "${fresh[@]}" --preset "$preset" && cmake --build --preset "$preset" ${1:+--target "$@"}; } 2>&1 |
    tee "$log" | show_progress; then
    cat "$log"
    rm "$log"
    return 1
  fi
  rm "$log"
}
